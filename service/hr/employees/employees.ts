import { object, parse } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { event } from '../../ground/events.ts'
import { only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import { regionNames } from '../../ground/regions.ts'
import type { House } from '../../house.ts'
import { num } from '../../input.ts'
import { NoticeType } from '../../notices/kinds.ts'
import { LEFT, PROBATION, type Staff } from '../../people/directory.ts'
import { isMobile } from '../../people/profile.ts'
import { companyChanged } from '../../people/records.ts'
import { isDay } from '../../ground/days.ts'
import { type EmployeeFile, fileParts, schemasOf, storedFields } from './employee-fields.ts'
import { withConsequences } from './consequences.ts'
import { refuseFaults } from './faults.ts'
import { areOthers, asRegistered, documentNumber, IdDocument, type IdNumber } from './id-documents.ts'
import { toldBy } from './resident-id.ts'
import { openFileLog } from '../file/file-log.ts'
import { firstFile } from '../file/first-files.ts'
import { answersWith, type CustomFields } from '../registration/custom-fields.ts'
import { answerPeople } from './for-people.ts'
import { openNames } from './names.ts'

const blank = parse(object(storedFields), {})

/** Whether a field says anything; an empty list doesn't. */
export const isFilled = (value: unknown) => Boolean(value && String(value))

/** What was settled for one time in the company, and is over with it. */
const ENDED = {
  ...parse(object(schemasOf(fileParts.employment)), {}),
  job_id: 0,
  is_black: 0,
}

type Reader = Pick<Member, 'staff_id' | 'customer_id'>
interface FilePartKept {
  clear(me: Reader, whose: { staff_id: number }): void
}

/** What can be changed of an employee: his file, his place and state, and how he is called and reached. */
export type EmployeeChanges = Partial<
  EmployeeFile & {
    real_name: string
    mobile: string
    depart_id: number
    post_id: number
    employee_type: number
    employee_status: number
    entry_time: string
  }
>

/** The age from which people may retire; nothing where nobody has said whether it is a man or a woman. */
export const retirementAge = (sex: number) => ({ 1: 60, 2: 50 })[sex]

/** As files write it down: nothing that was only pasted along, one way to write a number, and the names of places. */
function asKept(changes: EmployeeChanges): EmployeeChanges {
  const told = Object.entries(changes).filter(([, value]) => value !== undefined)
  const kept = Object.fromEntries(
    told.map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]),
  ) as EmployeeChanges
  if (kept.id_card) kept.id_card = documentNumber(kept.id_card)
  if (kept.id_card_type === asRegistered(IdDocument.other)) kept.id_card_type = IdDocument.other
  for (const place of ['work_city', 'native_city', 'city'] as const) {
    const codes = kept[`${place}_ids`]
    if (codes) kept[`${place}_cns`] = regionNames(codes.map(Number))
  }
  return kept
}

/**
 * The employees of a company, as its personnel department knows them: one record for each, from his first day on.
 *
 *     const employee = employees.one(me, staff_id) // with all `employeeFields`, his names, codes and their titles
 *
 * Who types something about him is told what can't be right in it, and changes nothing then. What was decided before, or
 * follows from something else, is never refused:
 *
 *     employees.change(me, staff_id, { post_id, work_location }) // typed in a form, or in the row of a sheet
 *     employees.carryOut(me, staff_id, { depart_id }) // the day has come on which he moves; the log of his file says so
 *     employees.writeDown(me, staff_id, { contract_end_time }) // nobody has touched his file
 */
export function openEmployees(house: House, customFields: CustomFields) {
  const { service, people, notices, departures, standings, attendance, leaves } = house
  const { db, clock } = service
  const files = records(house, 'employee_files', {
    id: 'employee_file_id',
    fields: { staff_id: num, ...storedFields },
    by: [
      'staff_id',
      'code',
      'sex',
      'id_card',
      'education',
      'customer_contract_company_id',
      'to_formal_time',
      'dimission_time',
      'is_black',
      'is_retire',
      'retire_time',
      'contract_end_time',
      'birth',
    ],
    search: ['code'],
    employees: true,
    show: ({ is_retire, retire_time }) => ({
      // With a day, he has retired from that day on.
      is_retire: isDay(retire_time) ? Number(retire_time <= clock.today()) : is_retire,
    }),
  })
  service.steps('employees', [
    () =>
      people
        .everybody()
        .toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
        .forEach((staff, index) => files.add(staff, { ...blank, ...firstFile(house, staff, index + 1) })),
    // The roster counts everybody each time; so it needs to open no file for it.
    `CREATE INDEX employee_files_counted ON employee_files
       (customer_id, staff_id, birth, is_retire, to_formal_time, dimission_time, contract_end_time, retire_time)`,
    `DROP INDEX employee_files_counted;
     CREATE INDEX employee_files_counted ON employee_files (customer_id, staff_id, birth, is_retire, to_formal_time,
       dimission_time, contract_end_time, retire_time, sex)`,
    // Whoever was found not to have retired after all kept the day on which he had.
    `UPDATE employee_files SET data = json_set(data, '$.retire_time', '') WHERE is_retire <> 1 AND retire_time <> '' AND retire_time < date()`,
    // Of those who came after the records began, their files know the day. The plus lets the index find a file.
    `UPDATE staff SET entered = ifnull(
       (SELECT date(create_time) FROM employee_files f
        WHERE f.customer_id = staff.customer_id AND f.staff_id = +staff.staff_id
          AND date(create_time) > (SELECT date(min(create_time)) FROM employee_files)), '')
     WHERE entered = ''`,
    `UPDATE staff SET company_mobile = ifnull(
       (SELECT data ->> 'company_mobile' FROM employee_files f
        WHERE f.customer_id = staff.customer_id AND f.staff_id = +staff.staff_id), '')`,
    `UPDATE employee_files SET data = json_set(data, '$.id_card', upper(id_card)) WHERE id_card <> upper(id_card)`,
    `CREATE INDEX IF NOT EXISTS employee_files_numbered ON employee_files (customer_id, CAST(substr(code, 3) AS INTEGER))
       WHERE code GLOB 'ST[0-9]*'`,
  ])

  answerPeople(house, takeIn)
  people.isBarred = (staff_account_id, customer_id) => {
    const { mobile } = people.account(staff_account_id)!
    return blacklisted({ customer_id, staff_id: 0 }, { mobile, staff_account_id })
  }
  people.returns((staff, _, { status }) => {
    const [known] = files.all(staff, { staff_id: staff.staff_id })
    if (!known) return
    const { employee_file_id, formerly_regular: before, to_formal_time: day } = known
    const formerly_regular = isDay(day) && status !== PROBATION ? [...before, day] : before
    files.change(staff, { ...ENDED, formerly_regular, employee_file_id })
  })

  const log = openFileLog(house, customFields)
  const names = openNames(house, log)

  /** What else is kept of each employee. */
  const parts: FilePartKept[] = [
    log,
    // Where he attended is still to be read there.
    { clear: (me, { staff_id }) => attendance.groups.keepFormer(me, staff_id) },
    { clear: (me, { staff_id }) => standings.forget(me, staff_id) },
    { clear: (_, { staff_id }) => leaves.balances.forget(staff_id) },
  ]
  /** Records about employees that are a part of their files, and are gone with them. */
  const keeps = (...further: FilePartKept[]) => void parts.push(...further)

  const nextCode = ({ customer_id }: Reader) => {
    const last = db
      .prepare<[number], number>(
        `SELECT max(CAST(substr(code, 3) AS INTEGER)) FROM employee_files INDEXED BY employee_files_numbered
         WHERE customer_id = ? AND code GLOB 'ST[0-9]*'`,
      )
      .pluck()
      .get(customer_id)
    return `ST${String((last ?? 0) + 1).padStart(4, '0')}`
  }

  function begin(me: Reader, staff_id: number) {
    const { sex, birthday, activated } = people.account(people.staff(staff_id)!.staff_account_id)!
    // What he has said of himself; otherwise it is what somebody else once wrote down.
    const own = activated ? { sex, birth: isDay(birthday) ? birthday : '' } : {}
    files.add(me, { ...blank, ...own, staff_id, code: nextCode(me) })
  }
  /** People can also come by themselves, with an invitation or the company's code. */
  function takeIn(me: Reader) {
    const missing = db
      .prepare<[number, number], number>(
        `SELECT staff_id FROM staff WHERE customer_id = ? AND staff_status <> ${LEFT}
           AND staff_id NOT IN (
             SELECT staff_id FROM employee_files INDEXED BY employee_files_staff_id WHERE customer_id = ?)`,
      )
      .pluck()
      .all(me.customer_id, me.customer_id)
    for (const staff_id of missing) begin(me, staff_id)
  }

  function find(me: Reader, staff_id: number) {
    const known = files.all(me, { staff_id })[0]
    const staff = people.staff(staff_id)
    if (known || staff?.customer_id !== me.customer_id || staff.staff_status === LEFT) return known
    begin(me, staff_id)
    return files.all(me, { staff_id })[0]
  }
  const one = (me: Reader, staff_id: number) => find(me, staff_id) ?? refuse('员工不存在或已被删除')

  /** Whose files say so, for lists of other records; without a condition there is nothing to narrow. */
  function whose(
    { customer_id }: Reader,
    wanted: {
      [name in 'job_id' | 'customer_contract_company_id' | 'probation_type' | 'is_black']?: number | string
    },
  ) {
    const asked = Object.entries(wanted).flatMap(([name, value]) => (value ? [[name, String(value)]] : []))
    if (!asked.length) return ''
    const conditions = asked.map(([name]) => `AND ifnull(data ->> '${name}', 0) || '' = @${name}`).join(' ')
    return db
      .prepare<[object], number>(
        `SELECT staff_id FROM employee_files WHERE customer_id = @customer_id ${conditions}`,
      )
      .pluck()
      .all({ ...Object.fromEntries(asked), customer_id })
  }

  /** Somebody works here from now on, whichever way he came. `said` is what is known of him by that. */
  const comes = event<[me: Reader, staff_id: number, said: EmployeeChanges]>()
  people.walksIn(({ customer_id, staff_id }) => comes.tell({ customer_id, staff_id: 0 }, staff_id, {}))

  /** Somebody's birthday or first day is another one now. */
  const daysMove = event<[me: Reader, staff_id: number]>()
  /** He is to become a regular employee on another day, or did. */
  const formalDateMoves = event<[me: Reader, staff_id: number, day: string]>()

  /** Somebody has put right when or why he left. */
  const departureCorrected = event<[me: Reader, staff_id: number]>()

  /** As files keep it, with all that follows from it. */
  const withAll = (changes: EmployeeChanges, before: Employee) =>
    withConsequences(asKept(changes), before, clock.today())

  /** Somebody has typed it, and is told what can't be right in it. */
  function change(me: Reader, staff_id: number, typed: EmployeeChanges) {
    const before = one(me, staff_id)
    const changes = withAll(typed, before)
    const { mobile = before.mobile, entry_time = before.entry_time } = changes
    refuseFaults(changes, clock.today(), before)
    checkPlace(me, changes)
    checkCode(me, changes, staff_id)
    if (mobile !== before.mobile) names.checkMobile(staff_id, mobile)
    if (entry_time !== before.entry_time) checkFirstDay({ ...before, ...changes })
    carryOut(me, staff_id, typed)
  }
  function checkPlace({ customer_id }: Reader, { depart_id, post_id }: Partial<Staff>) {
    if (depart_id && people.department(depart_id)?.customer_id !== customer_id) refuse('部门不存在')
    if (post_id && !people.posts(customer_id).some((post) => post.post_id === post_id)) refuse('岗位不存在')
  }
  function checkCode(me: Reader, { code }: EmployeeChanges, staff_id = 0) {
    if (code && files.all(me, { code }).some((other) => other.staff_id !== staff_id))
      refuse(`工号${code}已被使用`)
  }
  /** He began after he had last left, and before all that his file says of this time. */
  function checkFirstDay({ staff_id, entry_time: first, to_formal_time, dimission_time }: Employee) {
    checkSinceLeft(lastStay(staff_id), first)
    for (const [what, day] of Object.entries({ 转正日期: to_formal_time, 离职日期: dimission_time }))
      if (isDay(day) && day < first) refuse(`入职日期晚于${what}${day}`)
  }
  /** Nobody begins anew before he has left. */
  const checkSinceLeft = (left: string | undefined, day: string) =>
    void (left && day < left && refuse(`入职日期早于上次的离职日期${left}`))
  const lastStay = (staff_id: number) =>
    departures
      .formerStays(people.staff(staff_id)!)
      .map(({ until }) => until)
      .toSorted()
      .at(-1)
  /** The same for who comes back, or has come back since. */
  function checkReturn(staff_id: number, day: string) {
    const staff = people.staff(staff_id)!
    checkSinceLeft(staff.staff_status === LEFT ? departures.dayOf(staff) : lastStay(staff_id), day)
  }

  /** What was decided about somebody comes true. The log of his file says so, and whoever keeps to his days hears of it. */
  const carryOut = (me: Reader, staff_id: number, decided: EmployeeChanges) =>
    noted(me, staff_id, () => writeDown(me, staff_id, decided))

  /** He is gone since the day that is told, or today. */
  const dismiss = (me: Reader, staff_id: number, { dimission_time, ...last }: EmployeeChanges) =>
    noted(me, staff_id, () => {
      // What ends with him goes by what his file says.
      writeDown(me, staff_id, { ...last, dimission_time: dimission_time || clock.today() })
      letGo(staff_id)
    })

  function noted(me: Reader, staff_id: number, done: () => void) {
    const before = one(me, staff_id)
    done()
    const now = one(me, staff_id)
    log.compare(me, before, now)
    if (now.to_formal_time && now.to_formal_time !== before.to_formal_time)
      formalDateMoves.tell(me, staff_id, now.to_formal_time)
    const isOther = (['dimission_time', 'dimission_reason'] as const).some(
      (name) => now[name] !== before[name],
    )
    if (isOther && before.employee_status === LEFT && now.employee_status === LEFT)
      departureCorrected.tell(me, staff_id)
  }

  /**
   * What follows from others, such as his contracts: nobody has touched his file. Of the company's own fields, those that
   * aren't answered stay as they are.
   */
  function writeDown(me: Reader, staff_id: number, facts: EmployeeChanges) {
    const before = one(me, staff_id)
    const { real_name, mobile, depart_id, post_id, employee_type, employee_status, entry_time, ...file } =
      withAll(facts, before)
    const given = (values: object) =>
      Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
    if (real_name) names.rename(me, staff_id, real_name)
    if (mobile && mobile !== before.mobile) names.callOn(staff_id, mobile)
    if (file.custom !== undefined) file.custom = answersWith(before.custom, file.custom)
    const place = given({
      depart_id,
      post_id,
      staff_type: employee_type,
      staff_status: employee_status,
      entry_date: entry_time,
    })
    if (Object.keys(place).length) people.changeStaff(staff_id, place)
    files.change(me, { employee_file_id: before.employee_file_id, ...given(file) })
    const dated = only(given(file), ['job_id', 'customer_contract_company_id', 'to_formal_time'])
    standings.note(people.staff(staff_id)!, before, dated)
    const { birth = before.birth } = file
    if (birth !== before.birth || (entry_time ?? before.entry_time) !== before.entry_time)
      daysMove.tell(me, staff_id)
  }

  /** His open windows hear of it. Where he goes on in another company, he reads why, also if none is open. */
  function letGo(staff_id: number) {
    const { staff_account_id, customer_id } = people.staff(staff_id)!
    const worksIn = () => people.account(staff_account_id)!.customer_id
    const before = worksIn()
    people.leave(staff_id)
    const next = worksIn()
    if (next === before) return
    service.push(staff_account_id, companyChanged(next))
    const nameOf = (id: number) => people.company(id)!.customer_name
    if (next)
      notices.send(people.staffOf(staff_account_id, next)!.staff_id, {
        notice_type: NoticeType.approval,
        title: `您已不在“${nameOf(customer_id)}”`,
        content: `现在为您打开的是“${nameOf(next)}”`,
        card: { infos: [{ field: '当前企业', value: nameOf(next) }] },
      })
  }

  /** Whose number it is. Once its holder has given it up, it is free for whoever has another name. */
  function holderOf({ real_name, mobile }: { real_name?: string; mobile: string }) {
    const holder = people.accountByMobile(mobile)
    return holder && holder.real_name !== real_name && people.isForgotten(holder) ? undefined : holder
  }

  /**
   * Refuses who can't begin here; gives his account if he has one. `before` is the number of somebody who is known to
   * have worked here, whatever he is called now.
   */
  function checkNew(me: Reader, newcomer: { real_name: string; mobile: string } & IdNumber, before = 0) {
    const { real_name, mobile } = newcomer
    if (!isMobile(mobile)) refuse('请输入正确的手机号')
    const own = before ? people.account(people.staff(before)!.staff_account_id) : undefined
    const found = holderOf(newcomer)
    const known = own ?? found
    const isHere = known && people.staffOf(known.staff_account_id, me.customer_id)
    if (isHere || names.isColleagues(me, mobile)) refuse('该手机号的员工已在花名册中')
    // Whoever has only signed in with a code has no name yet.
    const isOther =
      found?.real_name &&
      (own ? found.staff_account_id !== own.staff_account_id : found.real_name !== real_name)
    if (isOther) refuse('该手机号属于其他人，请核对姓名和手机号')
    if (blacklisted(me, { ...newcomer, staff_account_id: known?.staff_account_id }))
      refuse(`${real_name}在离职黑名单中，如需入职，请先解除黑名单`)
    return known
  }

  /** Whether somebody has left who is not to come back, whichever way he is known. */
  function blacklisted(
    me: Reader,
    somebody: { real_name?: string; mobile: string; staff_account_id?: number | undefined } & IdNumber,
  ) {
    const { real_name, mobile, id_card = '', staff_account_id = 0 } = somebody
    const card = documentNumber(id_card)
    return files.all(me, { is_black: 1 }).some(
      (one) =>
        // Who has another name and identity number only has his number now.
        (one.mobile === mobile && (one.real_name === real_name || !areOthers(one, somebody))) ||
        people.staff(one.staff_id)!.staff_account_id === staff_account_id ||
        (card !== '' && one.id_card === card),
    )
  }

  /** The number under which he worked here before. Who was deleted never did. */
  const formerOf = (staff_account_id: number, customer_id: number) =>
    db
      .prepare<[number, number], number>(
        `SELECT s.staff_id FROM staff s JOIN employee_files f ON f.customer_id = s.customer_id AND f.staff_id = +s.staff_id
         WHERE s.staff_account_id = ? AND s.customer_id = ?`,
      )
      .pluck()
      .get(staff_account_id, customer_id)

  /** The same by the mobile number of somebody who may be new. */
  function formerBy({ customer_id }: Reader, somebody: Parameters<typeof holderOf>[0]) {
    const holder = holderOf(somebody)
    return holder && formerOf(holder.staff_account_id, customer_id)
  }

  /**
   * Refuses whose identity number is a colleague's, or that of somebody who has left and isn't known to be he, or says that
   * his mobile number was somebody else's. What was decided before comes true all the same.
   */
  function checkDocument(me: Reader, newcomer: { real_name: string; mobile: string } & IdNumber, before = 0) {
    const id_card = documentNumber(newcomer.id_card ?? '')
    // Passports of two countries can have the same one.
    const isHe = ({ real_name, id_card_type }: Employee) =>
      real_name === newcomer.real_name || id_card_type === IdDocument.resident
    const those = id_card ? files.all(me, { id_card }).filter(isHe) : []
    if (those.some((one) => one.employee_status !== LEFT)) refuse('该证件号码的员工已在花名册中')
    const former = before ? undefined : formerBy(me, newcomer)
    if (former && areOthers(one(me, former), newcomer)) refuse('该手机号属于其他人，请核对姓名和手机号')
    if (those[0] && !before && !former) refuse(`${those[0].real_name}已离职，请在“离职管理”中办理重新入职`)
  }

  type Newcomer = EmployeeChanges & { real_name: string; mobile: string }
  /** Somebody writes down a new colleague, or one who comes back, and is told what can't be right. */
  function add(me: Reader, employee: Newcomer): number {
    const known = checkNew(me, employee)
    checkDocument(me, employee)
    const former = known && formerOf(known.staff_account_id, me.customer_id)
    const entry_time = employee.entry_time || clock.today()
    refuseFaults({ ...employee, entry_time }, clock.today())
    checkPlace(me, employee)
    checkCode(me, employee, former)
    if (former) checkReturn(former, entry_time)
    return takeOn(me, employee)
  }

  /**
   * He begins. He signs in with his mobile number and a code sent to it. What is known of his `document` tells who he is,
   * also where his file doesn't have it yet.
   */
  function takeOn(me: Reader, employee: Newcomer, before = 0, document: IdNumber = employee): number {
    const { real_name, mobile, id_card_type = IdDocument.resident, id_card = '' } = employee
    const known = checkNew(me, { ...document, real_name, mobile }, before)
    const card = id_card_type === IdDocument.resident ? toldBy(id_card) : undefined
    const sex = employee.sex || card?.sex
    const birth = employee.birth || card?.birth
    const forgotten = known ? undefined : people.accountByMobile(mobile)
    if (forgotten) people.cancelAccount(forgotten.staff_account_id)
    const staff_account_id =
      known?.staff_account_id ??
      people.addAccount({
        real_name,
        mobile,
        sex: sex === 1 || sex === 2 ? sex : 0,
        birthday: birth || '0000-00-00',
        activated: 0,
      })
    const isBack = formerOf(staff_account_id, me.customer_id) !== undefined
    const staff_id = people.join(staff_account_id, me.customer_id, employee.entry_time || clock.today())
    // What was known of him stays where nobody says anything else.
    const told = Object.entries({ ...employee, sex, birth }).filter(([, value]) => isFilled(value))
    writeDown(me, staff_id, Object.fromEntries(told))
    log.note(me, staff_id, isBack ? '办理了重新入职' : '新增了员工')
    comes.tell(me, staff_id, employee)
    return staff_id
  }

  /** Takes his file away with all that belongs to it; old messages and approvals still know his name. */
  function remove(me: Reader, staff_id: number) {
    const { employee_file_id } = one(me, staff_id)
    if (staff_id === me.staff_id) refuse('不能删除自己')
    if (people.staff(staff_id)!.role === 'owner') refuse('不能删除超级管理员')
    letGo(staff_id)
    files.remove(me, { employee_file_id: [employee_file_id] })
    forget(me, staff_id)
  }
  const forget = (me: Reader, staff_id: number) => parts.forEach((part) => part.clear(me, { staff_id }))
  /** Of those who were deleted earlier, only the first page of their files was. */
  const forgetDeleted = () =>
    service.steps('deleted employees', [
      () =>
        db
          .prepare<[], Reader>(
            `SELECT staff_id, customer_id FROM staff WHERE staff_status = ${LEFT}
               AND staff_id NOT IN (SELECT staff_id FROM employee_files)`,
          )
          .all()
          .forEach((staff) => forget(staff, staff.staff_id)),
      // Who was deleted before he had attended anywhere still did so ever after.
      `DELETE FROM attendance_members AS m WHERE attendance_group_id > 0
         AND from_date = (SELECT max(from_date) FROM attendance_members WHERE staff_id = m.staff_id)
         AND staff_id IN (SELECT staff_id FROM staff WHERE staff_status = ${LEFT}
           AND staff_id NOT IN (SELECT staff_id FROM employee_files))`,
    ])

  return {
    files,
    log,
    keeps,
    comes,
    daysMove,
    formalDateMoves,
    departureCorrected,
    takeIn,
    find,
    one,
    whose,
    change,
    carryOut,
    writeDown,
    dismiss,
    checkNew,
    checkDocument,
    formerBy,
    checkPlace,
    checkReturn,
    checkMobile: names.checkMobile,
    add,
    takeOn,
    remove,
    forgetDeleted,
  }
}
export type Employees = ReturnType<typeof openEmployees>
/** An employee with all that the company keeps of him. */
export type Employee = ReturnType<Employees['one']>
