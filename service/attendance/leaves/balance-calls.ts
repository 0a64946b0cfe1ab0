/*
 * Serves the calls on leave balances: a filtered list of colleagues with what each has left, the
 * entries behind one balance, and the adding and editing of such entries. Requests are narrowed to
 * the member's own company through his customer_id, then to a colleague and a kind of leave, while
 * the reckoning itself is left to `balances`. Hours are the common measure: typed quantities are
 * multiplied into hours before they are stored, and hours are turned into units or words for
 * display. Lists can be shown page by page or written to a workbook, with one set of columns
 * feeding the workbook in each case.
 */
import { pipe, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { audienceOf } from '../../ground/audience.ts'
import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import { paged, paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import { type SheetColumn, writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { must, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import { HOURS_A_DAY, rounded } from '../calendar.ts'
import { BALANCE_TYPES, BalanceType, MOST } from './balances.ts'
import { HOURS_IN, hoursInWords, inUnit, type LeaveKind, unitName } from './kinds.ts'

/**
 * Both bounds are accepted, while zero, negative numbers and NaN fail the comparison and are
 * refused. The direction of an entry therefore comes from its balance_type and not from a sign.
 */
const quantity = pipe(
  orNum(),
  transform((value) => (value >= 0.1 && value <= MOST ? value : refuse('请输入正确的数量'))),
)

/** What everybody has left of his leave, what it is made of, and how people change it. */
export function leaveBalanceCalls({ service, people, leaves, files }: House) {
  const { balances } = leaves
  const { get, post } = service.for('holiday_balance')
  const lists = 'desktop/hr.staff_vacation_balance'
  const single = 'desktop/hr.StaffVacationBalance'

  // An unknown id and a colleague of another company get the same refusal, so the answer does not
  // tell which of the two it was. Calls that take a staff_id from outside, or read it from an
  // entry, pass through here.
  const colleague = (me: Member, staff_id: number): Staff => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('员工不存在或已被删除')
  }
  const kindOf = (me: Member, vacation_setting_id: number) =>
    leaves.kind(me.customer_id, vacation_setting_id) ?? refuse('假期类型不存在或已被删除')
  // Curried, so that fixing the kind gives a function of staff that fits directly as a column's
  // value.
  const left = (kind: LeaveKind) => (staff: Staff) => inUnit(kind, balances.left(staff, kind))

  const list = get(
    `${lists}/list`,
    { ...paging, depart_id: orNum(), employee_status: orNum(), real_name: orText(), is_export: orNum() },
    (me, { depart_id, employee_status, real_name, is_export, ...page }) => {
      // Both sides are compared in lower case, and part of a name is enough. An empty name matches
      // everybody, since each string includes the empty one.
      const name = personName(real_name).toLowerCase()
      // Without a department `all` becomes 1 and the whole company is taken; with depart_id 12 it
      // is 0 and `departs` decides.
      const found = audienceOf(people, me.customer_id, {
        all: Number(!depart_id),
        departs: [depart_id],
        staff: [],
      }).filter(
        (staff) =>
          (!employee_status || staff.staff_status === employee_status) &&
          staff.real_name.toLowerCase().includes(name),
      )
      // The header, the cells of the page and the workbook all come from this array, so a column
      // added here appears in each of them at the same place.
      const columns: SheetColumn<Staff>[] = [
        { title: '姓名', value: (staff) => staff.real_name },
        { title: '部门', value: (staff) => staff.depart_name },
        ...leaves.withBalance(me.customer_id).map((kind) => ({
          title: `${kind.vacation_name}余额（${unitName(kind)}）`,
          value: left(kind),
        })),
        { title: '入职时间', value: (staff) => staff.entry_date },
        { title: '员工状态', value: (staff) => choiceTitle('员工状态', staff.staff_status) },
      ]
      // Exported before paging, so the workbook holds everyone who passed the filters and not just
      // the page on screen.
      if (is_export) return files.made(me, () => writeSheet('假期余额', columns, found))
      const { data, ...list } = paged(found, page)
      return {
        header: columns.map(({ title }) => title),
        employee_status_list: dictionary('员工状态').filter(({ id }) => id !== LEFT),
        list: {
          ...list,
          data: data.map((staff) => ({
            staff_id: staff.staff_id,
            values: columns.map(({ value }) => String(value(staff))),
          })),
        },
      }
    },
  )

  get('desktop/customer.CustomerVacationSetting/openBalanceVacationList', {}, (me) =>
    leaves
      .withBalance(me.customer_id)
      .map(({ vacation_setting_id, vacation_name }) => ({ vacation_setting_id, vacation_name })),
  )
  get('desktop/customer.CustomerVacationSetting/customerVacationSetting', {}, (me) =>
    Object.fromEntries(
      leaves.kinds(me.customer_id).map((kind) => [kind.vacation_setting_id, kind.vacation_name]),
    ),
  )

  type Entry = NonNullable<ReturnType<typeof balances.entry>>
  // Turns a stored entry into what the screen and the workbook show. Both branches return the same
  // keys, which lets one set of columns serve additions and deductions alike.
  function present(kind: LeaveKind, entry: Entry) {
    const { vacation_balance_id, balance_type, hours, end_date, reason, can_edit } = entry
    const common = {
      ...{ vacation_balance_id, balance_type, end_date, reason, can_edit },
      issuing_time: entry.issuing_time.slice(0, 16),
      issued_by_cn: people.staff(entry.issued_by)?.real_name ?? '系统',
      issued_quantity_cn: hoursInWords(kind, hours),
    }
    // A deduction has no remainder to use up or let expire, so it leaves before the dates are
    // looked at and gets status 0 with blank texts.
    if (balance_type === BalanceType.deduction)
      return { ...common, expired: '', reduce: '', surplus_cn: '-', status: 0, status_cn: '' }
    const today = service.clock.today()
    // The last day still counts: an entry ending on 2024-05-31 is valid on that day and over on
    // 2024-06-01. An empty end_date means that it does not expire.
    const isOver = end_date !== '' && end_date < today
    // Expiry is tested first, so an entry that is over shows as such whatever its start date. An
    // empty start_date sorts before today and counts as begun.
    const [status, status_cn] = isOver
      ? [2, '已过期']
      : entry.start_date > today
        ? [3, '未生效']
        : [1, '有效']
    return {
      ...common,
      expired: hoursInWords(kind, entry.expired),
      reduce: hoursInWords(kind, entry.used),
      surplus_cn: hoursInWords(kind, entry.left),
      status,
      status_cn,
    }
  }
  type Row = ReturnType<typeof present>
  const columns: SheetColumn<Row>[] = [
    { title: '发放时间', value: (row) => row.issuing_time, width: 20 },
    { title: '发放人', value: (row) => row.issued_by_cn },
    {
      title: '发放数量',
      // The minus is put in here from the balance_type; issued_quantity_cn itself carries no sign
      // for a deduction.
      value: (row) => `${row.balance_type === BalanceType.deduction ? '-' : ''}${row.issued_quantity_cn}`,
    },
    { title: '已过期', value: (row) => row.expired },
    { title: '已使用', value: (row) => row.reduce },
    { title: '剩余', value: (row) => row.surplus_cn },
    { title: '有效期至', value: (row) => row.end_date },
    { title: '状态', value: (row) => row.status_cn },
    { title: '理由', value: (row) => row.reason, width: 40 },
  ]

  const details = get(
    `${lists}/details`,
    { ...paging, staff_id: num, vacation_setting_id: num, is_export: orNum() },
    (me, { staff_id, vacation_setting_id, is_export, ...page }) => {
      const staff = colleague(me, staff_id)
      const kind = kindOf(me, vacation_setting_id)
      const surplus = hoursInWords(kind, balances.left(staff, kind))
      // Shared by the page and the export, so both show entries in the same form; just the paging
      // differs.
      const rows = (where: typeof page) => {
        const found = balances.entries(staff, kind, where)
        return { ...found, data: found.data.map((entry) => present(kind, entry)) }
      }
      if (is_export) {
        // One page of the largest safe size stands for all entries, which spares a second way of
        // reading them.
        const all = rows({ page: 1, page_size: Number.MAX_SAFE_INTEGER, limit: 0 }).data
        return files.made(me, () => writeSheet(`${staff.real_name}${kind.vacation_name}余额`, columns, all))
      }
      return {
        info: {
          real_name: staff.real_name,
          customer_cn: people.company(me.customer_id)!.customer_name,
          entry_time: staff.entry_date,
          surplus,
        },
        set_leave_balance: kind.set_leave_balance,
        rule: kind.vacation_balance_rules_cn,
        vacation_unit: kind.vacation_unit,
        /** Quantities are typed as one number, not as hours and minutes. */
        balance_unit: 1,
        workingHours: HOURS_A_DAY,
        list: rows(page),
      }
    },
  )

  const given = { issued_quantity: quantity, reason: must('请输入理由'), end_date: orDate }
  /** People type how many days, half days or hours, as the kind of leave is counted. */
  const hoursOf = ({ vacation_unit }: LeaveKind, issued_quantity: number) =>
    rounded(issued_quantity * HOURS_IN[vacation_unit])

  get(`${single}/add`, {}, () => ({ balance_type: BALANCE_TYPES }))
  post(
    `${single}/add`,
    { ...given, staff_id: num, vacation_setting_id: num, balance_type: num, start_date: orDate },
    (me, { staff_id, vacation_setting_id, issued_quantity, ...entry }) => {
      // `in` looks among the keys, so a number that is not one of the offered types is refused
      // before anything is looked up or written.
      if (!(entry.balance_type in BALANCE_TYPES)) refuse('请选择增加或减少')
      const kind = kindOf(me, vacation_setting_id)
      balances.add(me, colleague(me, staff_id), kind, { ...entry, hours: hoursOf(kind, issued_quantity) })
    },
  )

  // The entry is found by its id alone, so it is `colleague` that ties it to the member's company.
  // That check has to come before the news is marked and before anything is returned. Opening and
  // saving an entry both go through here.
  function known(me: Member, vacation_balance_id: number) {
    const entry =
      balances.entry(vacation_balance_id, ({ customer_id }) => leaves.withBalance(customer_id)) ??
      refuse('记录不存在或已被删除')
    const staff = colleague(me, entry.staff_id)
    service.news.read(me.customer_id, 'vacation_balances', staff.staff_id)
    return { entry, staff, kind: kindOf(me, entry.vacation_setting_id) }
  }
  const edit = get(`${single}/edit`, { vacation_balance_id: num }, (me, { vacation_balance_id }) => {
    const { entry } = known(me, vacation_balance_id)
    const { staff_id, vacation_setting_id, balance_type, hours, reason, start_date, end_date } = entry
    return {
      ...{ staff_id, vacation_setting_id, vacation_balance_id, balance_type, reason, start_date, end_date },
      /** In hours, whatever the kind of leave is counted in. */
      issued_quantity: hours,
    }
  })
  post(
    `${single}/edit`,
    { ...given, vacation_balance_id: num },
    (me, { vacation_balance_id, issued_quantity, ...change }) => {
      const { entry, staff, kind } = known(me, vacation_balance_id)
      // Staff and kind come from the stored entry, and the request has no field for them, for the
      // type or for the start date. An edit can thus touch the quantity, the reason and the end
      // date.
      balances.change(entry, staff, kind, { ...change, hours: hoursOf(kind, issued_quantity) })
    },
  )

  return { list, details, edit }
}
