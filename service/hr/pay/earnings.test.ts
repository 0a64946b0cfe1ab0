/*
 * Plays pay changes through whole companies and checks what people earn on later days. `open`
 * builds a company and returns helpers that act as personnel, as the head or as the employee;
 * `formFor` fills in a form as the window shows it, and `raise` and `ask` send it directly or for
 * approval. `paid` then moves the clock to a day and reads the pay in four places, which must
 * agree. Since the clock stays where it was put, the tests go through their days in ascending
 * order. The tests with a data folder alter the database between two openings to see what becomes
 * of stored records.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { openTestHouse } from '../../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
const SET = 'desktop/hr.Staff/confirmSalary'
const CHANGE = 'desktop/hr.StaffChangeSalary/handleChangeSalary'
/**
 * Ids of pay items: 基本工资, 绩效工资 and 餐补.
 */
const [BASIC, BONUS, MEALS] = [1, 3, 4]
/**
 * New amounts by item id, holding just those that somebody wrote. An amount of 0 is a written one
 * too.
 */
type Items = Record<number, number>

/** 萧逸辰, who is a regular employee, those who decide about his pay, and 叶知秋, who is to come. */
function open(house = openTestHouse({ control: true })) {
  const [personnel, head, xiao] = [house.as(5), house.as(25), house.as(27)]
  const { depart_id } = house.people.staff(xiao.staff_id)!
  // For steps that have to succeed: a refusal throws and names the path, instead of surfacing
  // later as a wrong amount. `raise` returns the whole reply, so that refusals can be checked.
  async function done(path: string, body: object = {}) {
    const reply = await personnel.post(path, body)
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data as Record<string, number>
  }

  /** What a form sends: all amounts that it shows, and which of them somebody wrote. */
  async function formFor(
    staff_id: number,
    written: Items,
    change_salary_date = house.service.clock.today(),
    template = 0,
  ) {
    const about = { staff_id, change_salary_date }
    const { data } = await personnel.post(call('GetStaffChangeSalaryInfo'), about)
    const { info, template_list } = data as {
      info: { pay_confirm_template_id: number; status_then: number }
      template_list: {
        pay_confirm_template_id: number
        template_item: { field_id: number; value1: number; value2: number }[]
      }[]
    }
    const chosen = template_list[template]!
    // The state on the day of the change decides which list takes the written amounts; the other
    // one goes back as it was shown.
    const asked = info.status_then === 52 ? 'value1' : 'value2'
    // `??` lets a written 0 win over the amount shown, while `||` turns an empty field into 0.
    // Items that the window doesn't show are not sent, even if they are in `written`.
    const list = (value: 'value1' | 'value2') =>
      JSON.stringify(
        chosen.template_item.map((item) => ({
          field_id: item.field_id,
          salary: (value === asked ? written[item.field_id] : undefined) ?? (item[value] || 0),
        })),
      )
    // `info` comes first so that the chosen template replaces the one it names. `written` lists
    // the ids, '1,4' for basic pay and meals and '' for none, since the lists alone don't tell a
    // written amount from one merely shown.
    return {
      ...info,
      pay_confirm_template_id: chosen.pay_confirm_template_id,
      probation_item: list('value1'),
      regular_item: list('value2'),
      written: Object.keys(written).join(),
      change_salary_reason: 151,
      change_salary_date,
    }
  }
  const raise = async (staff_id: number, written: Items, day?: string, template?: number) =>
    personnel.post(CHANGE, { ...(await formFor(staff_id, written, day, template)), staff_id })
  // The regular employee sends it, also when `applicant` is somebody else. Nothing is checked
  // here: the data of a refused request is null, which one test relies on.
  async function ask(written: Items, day?: string, applicant = xiao.staff_id) {
    const form = await formFor(applicant, written, day)
    const { data } = await xiao.post(call('sendChangeSalaryApprovalV2'), { ...form, applicant })
    return data as { staff_approval_id: number }
  }
  // Type 1 approves and 2 turns down.
  const decide = (asked: object, type = 1) => head.post(call('approvalAction'), { ...asked, type })
  // The request to take it back goes to the head under the same approval id, so it has no effect
  // before `decide`.
  const revoke = async (asked: object) => {
    await xiao.post(call('revoke'), { ...asked, remarks: '有误' })
    await decide(asked)
  }

  /** She is to earn 8,000 from the 20th on, and what comes after probation is open. */
  async function hire(more: object = {}, who = { real_name: '叶知秋', mobile: '13900000001' }) {
    const { staff_employee_id } = await done('desktop/hr.StaffEmployee/add', {
      ...{ ...who, expect_entry_date: '2026-03-20', depart_id },
    })
    // The employee record made above is needed first, as induction refers to its id. `more` is
    // spread last and so replaces any of the defaults, such as the salary on probation.
    await done('desktop/hr.StaffEmployee/induction', {
      ...{ staff_employee_id, depart_id, entry_time: '2026-03-20', salary_type: 1 },
      ...{ probation_type: 70, expect_to_formal_time: '2026-04-20', probation_salary: '8000', ...more },
    })
  }
  // Looked up at each call, because she isn't there when the company opens. The tests move the
  // clock to her entry day first; without her this throws.
  const yeZhiqiu = () => house.people.everybody().find(({ real_name }) => real_name === '叶知秋')!.staff_id
  // An empty `regular_salary` means that no sum was agreed on, so that what she was paid on
  // probation goes on.
  const regularise = (staff_id: number, to_formal_time = '2026-04-20', regular_salary = '') =>
    done('desktop/hr.StaffTurnRegular/handleInduction', {
      ...{ staff_id, depart_id, to_formal_time, regular_salary },
    })

  // Gives probation first and regular second, as text, with '' where nothing was agreed on. `paid`
  // picks by that position.
  async function wages(staff_id: number) {
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 4, staff_id })
    const { info } = data as { info: Record<'probation_salary' | 'regular_salary', string> }
    return [info.probation_salary, info.regular_salary]
  }
  /** What somebody earns on a day: in the window, in his file, in a contract, and on the pay slip of that month. */
  async function paid(staff_id: number, day: string) {
    // The clock isn't put back afterwards: whatever the test does next happens on this day.
    house.to(day)
    const get = async (path: string, query: object) => (await personnel.get(path, query)).data as never
    const { info: now } = (await get(CHANGE, { staff_id })) as {
      info: { employee_status: number } & Record<'probation_item' | 'regular_item', { salary: number }[]>
    }
    // The state on that day picks the list to add up and the matching entry of `wages`.
    const state = now.employee_status === 52 ? 'probation' : 'regular'
    const { info: contracts } = (await get('desktop/esign.ContractTemplate/getList', {})) as {
      info: { data: [{ template_id: string }] }
    }
    const [{ template_id }] = contracts.data
    const { keys } = (await get('desktop/esign.ContractTemplate/getFillKeys', { template_id, staff_id })) as {
      keys: { key: string; value: string }[]
    }
    // Text with two decimals, as the other three places give it, so one amount repeated four times
    // can be compared with the whole list.
    return [
      now[`${state}_item`].reduce((sum, { salary }) => sum + salary, 0).toFixed(2),
      (await wages(staff_id))[state === 'probation' ? 0 : 1],
      keys.find(({ key }) => key === 'pay')!.value,
      (await slip(staff_id, day.slice(0, 7)))!,
    ]
  }
  async function slip(staff_id: number, month: string) {
    // Has the slips of the month made before looking one up. The query yields undefined if the
    // employee got none, and `pluck` returns the bare sum instead of a row.
    await personnel.post('control/pay-slips', { month })
    return house.service.db
      .prepare<[number, string], string>(
        `SELECT p.data ->> 'salary_payable' FROM pay_slips p JOIN pay_sheets s ON s.id = p.data ->> 'staff_pay_sheet_id'
         WHERE p.staff_id = ? AND s.month = ?`,
      )
      .pluck()
      .get(staff_id, month)
  }
  return {
    ...{ house, personnel, xiao: xiao.staff_id, done, raise, ask, decide, revoke, hire, yeZhiqiu },
    ...{ regularise, wages, paid, slip },
  }
}
/**
 * Derived from `open`, so a helper added there is available to the cases without further typing.
 */
type Company = ReturnType<typeof open>

const ok = { code: 200 }
/** What happens, and what he earns on later days of different months. He begins with 9,100 + 2,100 + 2,000 + 500. */
const CASES: [string, (company: Company) => Promise<void>, Record<string, string>][] = [
  [
    'a raise from May, and one from April that was sent later',
    async ({ xiao, raise }) => {
      // The raise for April is entered second but starts first. April comes to 20,000 + 2,100 +
      // 2,000 + 500 = 24,600, and May adds 500 for meals. Had the May raise stored whole lists, it
      // would bring back the old basic pay of 9,100.
      expect(await raise(xiao, { [MEALS]: 1_000 }, '2026-05-01')).toMatchObject(ok)
      expect(await raise(xiao, { [BASIC]: 20_000 }, '2026-04-01')).toMatchObject(ok)
    },
    { '2026-03-31': '13700.00', '2026-04-01': '24600.00', '2026-05-01': '25100.00' },
  ],
  [
    'two requests of one day, granted one after the other',
    async ({ ask, decide }) => {
      // Both forms are filled in before either is granted, so the second still shows meals at 500.
      // Granting it must not undo the first: 20,000 + 2,100 + 2,000 + 1,000 = 25,100.
      const asked = [await ask({ [MEALS]: 1_000 }), await ask({ [BASIC]: 20_000 })]
      for (const one of asked) await decide(one)
    },
    { '2026-03-11': '25100.00' },
  ],
  [
    'a raise that is taken back after something else was changed',
    async ({ xiao, raise, ask, decide, revoke }) => {
      // Taking it back returns basic pay to 9,100 but keeps the meals raised since: 9,100 + 2,100
      // + 2,000 + 1,000 = 14,200.
      const asked = await ask({ [BASIC]: 20_000 })
      await decide(asked)
      await raise(xiao, { [MEALS]: 1_000 })
      await revoke(asked)
    },
    { '2026-03-11': '14200.00' },
  ],
  [
    'a raise by a template that lacks what he earns',
    async ({ xiao, raise }) => {
      // The second template has no bonus, yet the 2,000 he gets go on: 10,000 + 2,100 + 2,000 +
      // 500 = 14,600. The next raise sets them to 0, which `formFor` can send only if the window
      // lists an earned item that the template lacks.
      expect(await raise(xiao, { [BASIC]: 10_000 }, '2026-03-11', 1)).toMatchObject(ok)
      expect(await raise(xiao, { [BONUS]: 0 }, '2026-04-01', 1)).toMatchObject(ok)
    },
    { '2026-03-11': '14600.00', '2026-04-01': '12600.00' },
  ],
  [
    'a refused raise that is sent again after another one',
    async ({ house, xiao, raise, ask, decide }) => {
      const asked = await ask({ [BASIC]: 20_000 })
      await decide(asked, 2)
      await raise(xiao, { [MEALS]: 1_000 })
      const me = house.as(27)
      // The form offered for sending again stems from before the meals were raised. Only basic pay
      // was written in it, so meals stay at 1,000 and the sum is 25,100.
      const { data } = await me.get(call('getNewApproval'), asked)
      const { init_post } = data as { init_post: object }
      await decide((await me.post(call('sendChangeSalaryApprovalV2'), init_post)).data as object)
    },
    { '2026-03-11': '25100.00' },
  ],
  [
    'what he earns today again from June, though more is planned for April, and something else until then',
    async ({ xiao, raise }) => {
      await raise(xiao, { [BASIC]: 20_000 }, '2026-04-01')
      // 9,100 is what he earns today, but it is a change against the 20,000 due by June, so it has
      // to be accepted. The raise entered last applies from today and ends when April's begins.
      expect(await raise(xiao, { [BASIC]: 9_100 }, '2026-06-01')).toMatchObject(ok)
      expect(await raise(xiao, { [BASIC]: 10_000 })).toMatchObject(ok)
    },
    { '2026-03-11': '14600.00', '2026-04-01': '24600.00', '2026-06-01': '13700.00' },
  ],
]
it.each(CASES)('pays what each change has brought: %s', async (_, happens, expected) => {
  const company = open()
  await happens(company)
  // The days are written in ascending order and `Object.entries` keeps it, so the clock moves
  // forward.
  for (const [day, amount] of Object.entries(expected))
    expect(await company.paid(company.xiao, day), day).toEqual(Array(4).fill(amount))
})

it.each<[string, (company: Company, staff_id: number) => Promise<unknown>, july: string]>([
  [
    'a raise to less that waits for July',
    async ({ raise, regularise }, she) => {
      // The 9,000 were meant as more than the 8,000 on probation. They must not cut the 12,000
      // agreed on afterwards for June.
      await raise(she, { [BASIC]: 9_000 }, '2026-07-01')
      await regularise(she, '2026-06-01', '12000')
    },
    '12000.00',
  ],
  [
    'one that is granted only then',
    async ({ ask, decide, regularise }, she) => {
      // Asked for before she becomes regular and granted after: the approval goes through, but it
      // doesn't lower her pay either.
      const asked = await ask({ [BASIC]: 9_000 }, '2026-07-01', she)
      await regularise(she, '2026-06-01', '12000')
      expect(await decide(asked)).toMatchObject(ok)
    },
    '12000.00',
  ],
  [
    'a raise of something else',
    async ({ raise, regularise }, she) => {
      // The 12,000 are the whole pay, with the bonus of 1,000 in it, so June comes to 12,000. In
      // July the bonus grows by 500, which makes 12,500.
      await raise(she, { [BONUS]: 1_000 })
      await raise(she, { [BONUS]: 1_500 }, '2026-07-01')
      await regularise(she, '2026-06-01', '12000')
    },
    '12500.00',
  ],
  [
    'less on purpose',
    async ({ raise, regularise }, she) => {
      // The same kind of cut as in the first case, but entered once the 12,000 were known, so this
      // one counts.
      await regularise(she, '2026-06-01', '12000')
      await raise(she, { [BASIC]: 11_000 }, '2026-07-01')
    },
    '11000.00',
  ],
  [
    'the same sum, and the raise that had led to it is taken back',
    async ({ ask, decide, revoke, regularise }, she) => {
      // The raise had already brought her to 12,000. The sum agreed on for June has to stand by
      // itself, or revoking the raise would take it away.
      const asked = await ask({ [BASIC]: 12_000 }, '2026-05-01', she)
      await decide(asked)
      await regularise(she, '2026-06-01', '12000')
      await revoke(asked)
    },
    '12000.00',
  ],
  [
    'no sum, but more on probation by then',
    async ({ raise, regularise }, she) => {
      // With no sum given, June takes over the 12,000 paid since May, and the older plan of 9,000
      // for July doesn't reduce them.
      await raise(she, { [BASIC]: 9_000 }, '2026-07-01')
      await raise(she, { [BASIC]: 12_000 }, '2026-05-01')
      await regularise(she, '2026-06-01')
    },
    '12000.00',
  ],
])('pays a regular employee what was agreed on for her: %s', async (_, happens, july) => {
  const company = open()
  await company.hire({ expect_to_formal_time: '2026-06-01' })
  // Her entry day has to come before she can be looked up.
  company.house.to('2026-03-20')
  const she = company.yeZhiqiu()
  await happens(company, she)
  expect(await company.paid(she, '2026-06-01')).toEqual(Array(4).fill('12000.00'))
  expect(await company.paid(she, '2026-07-01')).toEqual(Array(4).fill(july))
})

it('pays a raise from the day on which somebody becomes regular, in whichever order both were entered', async () => {
  const day = '2026-04-01'
  // Each order gets a company of its own, so nothing carries over from the first pass.
  for (const isLater of [false, true]) {
    const { house, hire, yeZhiqiu, raise, regularise, done, paid } = open()
    await hire({ regular_salary: '10000', expect_to_formal_time: '2026-06-01' })
    house.to('2026-03-20')
    const staff_id = yeZhiqiu()
    const becomesRegular = () => regularise(staff_id, day)
    if (isLater) await becomesRegular()
    expect(await raise(staff_id, { [BASIC]: 13_000 }, day)).toMatchObject(ok)
    // Also takes the change to regular back and enters it again: the 13,000 of the same day must
    // survive that and still win over the 10,000 agreed on at hiring.
    if (!isLater) {
      await becomesRegular()
      await done('desktop/hr.StaffTurnRegular/revoke', { staff_id })
      await becomesRegular()
    }
    expect(await paid(staff_id, day)).toEqual(Array(4).fill('13000.00'))
  }
})

it('goes on with what was paid on probation where nothing else was agreed on, from the very day', async () => {
  const { house, hire, yeZhiqiu, regularise, raise, paid, wages } = open()
  await hire()
  house.to('2026-03-20')
  expect(await paid(yeZhiqiu(), '2026-03-20')).toEqual(Array(4).fill('8000.00'))
  // The second entry is empty because no regular pay was agreed on, yet from April 20th she gets
  // the same 8,000.
  expect(await wages(yeZhiqiu())).toEqual(['8000.00', ''])
  await regularise(yeZhiqiu())
  expect(await paid(yeZhiqiu(), '2026-04-20')).toEqual(Array(4).fill('8000.00'))
  house.to('2026-05-06')
  // The raise adds meals to pay that was carried over from probation: 8,000 + 500.
  await raise(yeZhiqiu(), { [MEALS]: 500 })
  expect(await paid(yeZhiqiu(), '2026-05-06')).toEqual(Array(4).fill('8500.00'))
})

it('pays as a regular employee from the day on which he becomes one, and never who is leaving', async () => {
  for (const isLeaving of [false, true]) {
    const { house, personnel, hire, yeZhiqiu, regularise, done, raise, slip } = open()
    await hire({ regular_salary: '10000', expect_to_formal_time: '2026-04-30' })
    house.to('2026-03-20')
    const staff_id = yeZhiqiu()
    if (isLeaving) {
      await done('desktop/hr.StaffDimission/handleDimission', {
        ...{ staff_id, expect_dimission_date: '2026-06-15', dimission_reason: 241 },
        ...{ apply_date: '2026-03-20', salary_settlement_date: '2026-06-15' },
      })
      // The window says so before anything is written.
      for (const reply of [
        await personnel.get(CHANGE, { staff_id }),
        await raise(staff_id, { [MEALS]: 500 }),
      ])
        expect(reply.msg).toBe('叶知秋正在离职，不能调整薪资')
    } else await regularise(staff_id, '2026-04-30')
    // Both slips are made afterwards, in May. April comes to the full 10,000 although she became
    // regular on its last day, so a month isn't split between two amounts; if she is leaving, it
    // stays at 8,000.
    house.to('2026-05-02')
    expect([await slip(staff_id, '2026-03'), await slip(staff_id, '2026-04')]).toEqual([
      '8000.00',
      isLeaving ? '8000.00' : '10000.00',
    ])
  }
})

it('pays what was agreed on also to whoever came with the code of the company before the day', async () => {
  const { house, personnel, hire, done, paid } = open()
  // Hired under the name of somebody who already has an account, with the 20th as the expected
  // first day. Joining by application on the 16th has to lead to the pay agreed on here.
  await hire({}, { real_name: '顾南星', mobile: '13800000007' })
  house.to('2026-03-16')
  const gu = house.as(7)
  const apply = { customer_id: 1001, real_name: '顾南星', apply_reason: '新同事' }
  await gu.post('desktop/staff.Company/nonStaffApplyJoin', apply)
  const { data } = await personnel.get('desktop/hr.NonStaffApply/list')
  const [application] = (data as { list: { data: object[] } }).list.data
  await done('desktop/hr.NonStaffApply/toExamine', { ...application, apply_status: 2 })
  // The 16th lies before the day that was agreed on, but the pay begins with the actual entry.
  for (const day of ['2026-03-16', '2026-03-20'])
    expect(await paid(gu.staff_id, day)).toEqual(Array(4).fill('8000.00'))
})

it('says so when a change would have no effect', async () => {
  const { personnel, house, xiao, raise, ask, hire, yeZhiqiu } = open()
  const { entry_date } = house.people.staff(xiao)!
  // A date before his entry is refused, and the message names the day from which one is possible.
  expect((await raise(xiao, { [BASIC]: 1 }, '2020-01-01')).msg).toBe(
    `生效日期早于萧逸辰的入职日期${entry_date}`,
  )
  await raise(xiao, { [BASIC]: 20_000 }, '2026-03-10')
  // Basic pay has changed on the 10th, so an amount from the 9th would be replaced after a day.
  // The check goes item by item, which is why meals may still change from the 9th.
  expect((await raise(xiao, { [BASIC]: 1 }, '2026-03-09')).msg).toBe(
    '基本工资自2026-03-10起已有调整，生效日期不能早于该日',
  )
  expect(await raise(xiao, { [MEALS]: 600 }, '2026-03-09')).toMatchObject(ok)
  // Nothing was written, or what he earns anyway: the same in personnel's window and in a request.
  for (const written of [{}, { [MEALS]: 600 }]) {
    expect((await raise(xiao, written)).msg).toBe('请填写调整后的金额')
    expect(await ask(written)).toBeNull()
  }

  // Hired without any amount, so that there is a first salary left to set.
  await hire({ probation_salary: '' })
  house.to('2026-03-20')
  const staff_id = yeZhiqiu()
  const { template_list } = (await personnel.get(SET, { staff_id })).data as { template_list: [object] }
  const nothing = JSON.stringify([{ field_id: BASIC, salary: 0 }])
  const empty = { ...template_list[0], staff_id, probation_item: nothing, regular_item: nothing, written: '' }
  expect((await personnel.post(SET, empty)).msg).toBe('请填写定薪金额')
  // The refused form must not have settled anything: the window for a first salary still opens.
  expect(await personnel.get(SET, { staff_id })).toMatchObject(ok)
})

it('gives no pay slip before the first day, nor to who is paid by the hour', async () => {
  const { house, personnel, xiao, done, hire, yeZhiqiu, slip } = open()
  await hire({ entry_time: '2026-04-30', expect_to_formal_time: '2026-07-30' })
  house.to('2026-04-30')
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id: xiao })).data as {
    info: object
  }
  // Sends the whole record back with just the kind of pay changed.
  await done('desktop/hr.Staff/modify', { ...info, method: 1, staff_id: xiao, salary_type: 3 })
  // She starts on April 30th: no slip for March, and a full one for April for its single day.
  expect([await slip(yeZhiqiu(), '2026-03'), await slip(yeZhiqiu(), '2026-04')]).toEqual([
    undefined,
    '8000.00',
  ])
  expect(await slip(xiao, '2026-05')).toBeUndefined()
})

/**
 * Lets two houses open the same data one after the other. It has to be called inside a running
 * test, since the cleanup is tied to that test, and it runs even if the test fails.
 */
function folder() {
  const data = mkdtempSync(join(tmpdir(), 'velqa-pay-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  return data
}

it('grants what was asked for when its amounts still stood among what the record shows', async () => {
  const data = folder()
  const before = open(openTestHouse({ data, control: true }))
  const asked = await before.ask({ [MEALS]: 1_000 }, '2026-04-01')
  const { db } = before.house.service
  // Puts the stored request into the older shape and forgets that the 'raises' steps ran, so the
  // next opening converts it. Both assignments read the row as it was before the update, so
  // `content -> 'raise'` still finds what the first one removes.
  db.exec(`UPDATE approvals SET content = json_remove(content, '$.raise', '$.is_hidden'),
      details = json_set(details, '$.written', content -> 'raise', '$.is_hidden', 0)
    WHERE staff_approval_id = ${asked.staff_approval_id};
    DELETE FROM schema_steps WHERE module = 'raises'`)
  // Closed before the second house opens the same folder.
  before.house.close()

  const { house, xiao, raise, decide, paid } = open(openTestHouse({ data, control: true }))
  const { details } = house.approvals.store.get(asked.staff_approval_id)!
  // What was moved into the details has to be gone from them again.
  expect(Object.keys(details)).toEqual(['employee_status', 'regular_after'])
  // What his form showed beside it isn't part of it.
  await raise(xiao, { [BASIC]: 10_000 })
  // The request was for meals alone. Its form showed basic pay at 9,100, but the 10,000 settled
  // since remain: 10,000 + 2,100 + 2,000 + 1,000 = 15,100.
  expect(await decide(asked)).toMatchObject(ok)
  expect(await paid(xiao, '2026-04-01')).toEqual(Array(4).fill('15100.00'))
  house.close()
})

it('goes on with what was stored when each change still held whole lists', async () => {
  const data = folder()
  const before = openTestHouse({ data })
  const staff_id = before.as(27).staff_id
  const { db } = before.service
  // Rebuilds the older table, drops what the employee has in the newer one, and marks just the
  // first 'salaries' step as seen, so that reopening takes the rows over.
  db.exec(`CREATE TABLE salaries (id INTEGER PRIMARY KEY, customer_id INTEGER, data TEXT);
    DELETE FROM salary_changes WHERE about = ${staff_id};
    UPDATE schema_steps SET seen = 1 WHERE module = 'salaries'`)
  const add = (change_salary_date: string, regular_item: object[], more: object = {}) =>
    db.prepare('INSERT INTO salaries (customer_id, data) VALUES (1001, ?)').run(
      JSON.stringify({
        ...{ staff_id, pay_confirm_template_id: 1, change_salary_date, change_salary_reason: 172 },
        ...{
          probation_item: [],
          regular_item,
          staff_approval_id: 0,
          staff_abnormal_record_id: 0,
          until: '',
          ...more,
        },
      }),
    )
  const item = (field_id: number, salary: number) => ({ field_id, salary })
  // Inserted first although it starts last, so the order of the rows says nothing about the dates.
  // Its list is complete: meals are missing from it and therefore end in April, which leaves
  // 11,000.
  add('2026-04-01', [item(BASIC, 11_000)])
  add('2022-09-19', [item(BASIC, 9_000), item(MEALS, 500)])
  // Same day as the row before, with no amount in it. It must not wipe out the 9,000 + 500.
  add('2022-09-19', [item(BASIC, 0)])
  // Ended on the day the next one began, so its bonus of 1 must not be added to the 9,500.
  add('2020-01-01', [item(BASIC, 1), item(BONUS, 1)], { until: '2022-09-19' })
  before.close()

  const { paid, raise, house } = open(openTestHouse({ data, control: true }))
  expect(await paid(staff_id, '2026-03-12')).toEqual(Array(4).fill('9500.00'))
  expect(await paid(staff_id, '2026-04-01')).toEqual(Array(4).fill('11000.00'))
  // The clock stands at April 1st after the last check, so meals come on top of the 11,000.
  await raise(staff_id, { [MEALS]: 600 })
  expect(await paid(staff_id, '2026-05-06')).toEqual(Array(4).fill('11600.00'))
  house.close()
})

it('grants no raise that something settled in the meantime would hide', async () => {
  const { house, xiao, raise, ask, decide } = open()
  // Acceptable when it is sent, as nothing later has been settled for basic pay.
  const asked = await ask({ [BASIC]: 9_500 }, '2026-03-12')
  house.to('2026-03-16')
  expect(await raise(xiao, { [BASIC]: 15_000 })).toMatchObject(ok)
  // The dates are checked again on approval: by now the 9,500 from the 12th would lie before the
  // change of the 16th.
  expect((await decide(asked)).msg).toBe('基本工资自2026-03-16起已有调整，生效日期不能早于该日')
})

it('pays somebody since his first day, also when that turns out to be an earlier one', async () => {
  const { house, personnel, hire, yeZhiqiu } = open()
  await hire()
  house.to('2026-03-20')
  const staff_id = yeZhiqiu()
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  // Each entry day is earlier than the one before, so the start of the pay has to follow more than
  // once.
  for (const entry_time of ['2026-03-16', '2026-03-12']) {
    const first = { ...info, staff_id, entry_time, method: 2 }
    expect(await personnel.post('desktop/hr.Staff/modify', first)).toMatchObject(ok)
  }
  // Asks for the pay on a day without moving the clock. She is on probation, so the amount stands
  // in `value1`.
  const basicOn = async (change_salary_date: string) => {
    const { data } = await personnel.post(call('GetStaffChangeSalaryInfo'), { staff_id, change_salary_date })
    return (data as { template_list: [{ template_item: [{ value1: number }] }] }).template_list[0]
      .template_item[0].value1
  }
  for (const day of ['2026-03-12', '2026-03-17', '2026-03-20']) expect(await basicOn(day)).toBe(8_000)
})
