/*
 * Lists whose birthday or anniversary comes next, counts them by week and month, and sends or
 * plans greetings for those days. The lists and counts start from bare pairs of person and day,
 * and a full employee file is opened only for rows that are shown or exported. Sending runs
 * through its checks first, then works out each person's day and hands over to `greet`. Greetings
 * still waiting are moved whenever a person's day changes, he comes in, or his departure is
 * undone.
 */
import dayjs from 'dayjs'
import { array, optional, picklist } from 'valibot'
import type { Input } from '../../approval/requests/request.ts'
import { type Member, refuse } from '../../frame.ts'
import { bitByBit } from '../../ground/bit-by-bit.ts'
import { DAY, PEOPLE } from '../../ground/news.ts'
import { paged, paging, type Paging } from '../../ground/pages.ts'
import { writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { ids, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { addDays, addMonths, daysBetween, isDay, lengthBetween, nextYearly } from '../../ground/days.ts'
import type { Employee, Employees } from '../employees/employees.ts'
import { Care, type Greetings, Release, SendType, Status } from './greetings.ts'
import type { PeopleKnown } from '../employees/people-known.ts'

const query = {
  ...paging,
  search_value: orText(),
  depart_id: ids,
  /** "week", "month", or within how many days. */
  expire_days: orText(),
  birth_month: orNum(),
}
type Query = Omit<Input<typeof query>, keyof Paging>
/**
 * Both ends belong to the span, and both are written YYYY-MM-DD, so comparing them as text gives
 * their order in time.
 */
type Span = [first: string, last: string]
/**
 * In days. It divides an anniversary just over from the next one, and limits how far back an
 * earlier greeting still counts as the same.
 */
const HALF_A_YEAR = 183

/** Of each kind of greeting: for what it is, where that day stands, and how it is written down. */
const OCCASIONS: Record<
  number,
  { name: string; missing: string; column: string; of(one: Employee): string }
> = {
  [Care.birthday]: { name: '生日', missing: '没有登记生日', column: 'f.birth', of: ({ birth }) => birth },
  [Care.anniversary]: {
    name: '入职周年',
    missing: '没有登记入职日期',
    column: 's.entry_date',
    of: ({ entry_time }) => entry_time,
  },
}

/** Whose birthday or anniversary comes when, and the greetings for it. */
export function care(
  house: House,
  {
    employees,
    known: { named },
    greetings: { templates, greetings, greet, move },
  }: { employees: Employees; known: PeopleKnown; greetings: Greetings },
) {
  const { service, people, departures, files } = house
  const { db, clock, news } = service
  const { get, post } = service.for('employee_care')
  const call = (name: string) => `desktop/hr.StaffCare/${name}`

  /** Everybody's day, without opening his file. */
  function days(me: Member, care_type: number) {
    employees.takeIn(me)
    for (const kind of ['employee_files', PEOPLE, DAY]) news.read(me.customer_id, kind)
    // A column cannot be a bound parameter, so it comes from the constant table above. Empty and
    // impossible dates are dropped here, so that the callers can pass each day straight to
    // `nextYearly`.
    return db
      .prepare<[number], { staff_id: number; day: string }>(
        `SELECT s.staff_id, ${OCCASIONS[care_type]!.column} AS day
         FROM employee_files f INDEXED BY employee_files_counted JOIN staff s USING (staff_id)
         WHERE f.customer_id = ? AND s.staff_status <> ${LEFT}`,
      )
      .all(me.customer_id)
      .filter(({ day }) => day && isDay(day))
  }
  // Takes the first return of the day from the start of the span on, which also works for past
  // spans and across New Year. For a birthday on 2 January and a span from 2026-12-28 to
  // 2027-01-03 it is 2027-01-02, which is inside.
  const isWithin = (day: string, [first, last]: Span) => nextYearly(day, first) <= last

  function spans() {
    const today = clock.today()
    const monday = addDays(today, -((dayjs(today).day() + 6) % 7))
    // `ahead` counts months from the present one. On 2026-03-11, -1 gives 2026-02-01 to
    // 2026-02-28: the end is the first day moved on by a month, less one day.
    const month = (ahead: number): Span => {
      const first = addMonths(`${today.slice(0, 8)}01`, ahead)
      return [first, addMonths(first, 1, -1)]
    }
    return {
      today: [today, today],
      cur_week: [monday, addDays(monday, 6)],
      cur_month: month(0),
      last_month: month(-1),
      next_month: month(1),
    } satisfies Record<string, Span>
  }
  function spanOf(expire_days: string): Span | undefined {
    const { today, cur_week, cur_month } = spans()
    if (expire_days === 'week') return cur_week
    if (expire_days === 'month') return cur_month
    // Empty text becomes 0, which means no limit at the end of this function. Words such as '很快'
    // become NaN and are refused.
    const ahead = Number(expire_days)
    if (!Number.isInteger(ahead) || ahead < 0 || ahead > 366) refuse('天数应为1至366的整数')
    return ahead ? [today[0], addDays(today[0], ahead)] : undefined
  }

  /** Whose day comes next stands first. */
  function coming(me: Member, care_type: number, query: Query) {
    const { search_value, depart_id, expire_days, birth_month } = query
    const span = spanOf(expire_days)
    // Without a search or department this is 0 and lets everybody through. A search that finds
    // nobody gives an empty set, which is truthy, so the list comes out empty and not full.
    const among =
      (search_value.trim() || depart_id.length) &&
      new Set(employees.files.all(me, { search_value, depart_id }).map(({ staff_id }) => staff_id))
    // The span may begin before today, but `next` is reckoned from today. On Wednesday 11 March, a
    // birthday on the 10th is in this week's list, yet stands last with its date in the coming
    // year.
    return days(me, care_type)
      .filter(({ staff_id }) => !among || among.has(staff_id))
      .filter(({ day }) => !span || isWithin(day, span))
      .filter(({ day }) => !birth_month || Number(day.slice(5, 7)) === birth_month)
      .map(({ staff_id, day }) => ({ staff_id, next: nextYearly(day, clock.today()) }))
      .toSorted((a, b) => a.next.localeCompare(b.next) || a.staff_id - b.staff_id)
  }
  function row(me: Member, { staff_id, next }: { staff_id: number; next: string }) {
    const employee = employees.one(me, staff_id)
    const { real_name, avatar, mobile, depart_name, post_name, birth, entry_time } = employee
    // The length of service may be set to start on another day than the entry; the anniversary
    // itself goes by `entry_time`.
    const since = employee.company_age_start_time || entry_time
    return {
      ...{ staff_id, real_name, avatar, mobile, depart_name, post_name, birth, entry_time },
      job_name: named.job(me, employee.job_id),
      company_age_start_time_name: lengthBetween(since, clock.today()),
      left_days: daysBetween(clock.today(), next),
    }
  }
  type Row = ReturnType<typeof row>
  const inWords = ({ left_days }: Row) => (left_days ? `${left_days}天` : '今天')
  const rows = (me: Member, care_type: number, { page, page_size, limit, ...query }: Query & Paging) => {
    // The cut to one page comes before `row`, so only the files of that page are opened.
    const found = paged(coming(me, care_type, query), { page, page_size, limit })
    return { ...found, data: found.data.map((one) => row(me, one)) }
  }
  function counts(me: Member, care_type: number) {
    // The days are read once and then measured against all five spans.
    const all = days(me, care_type)
    const within = (span: Span) => all.filter(({ day }) => isWithin(day, span)).length
    const counted = Object.entries(spans()).map(([name, span]) => [name, within(span)])
    return Object.fromEntries(counted) as Record<keyof ReturnType<typeof spans>, number>
  }

  get(call('birthList'), query, (me, query) => ({ list: rows(me, Care.birthday, query) }))
  get(call('entryList'), query, (me, query) => {
    const list = rows(me, Care.anniversary, query)
    return { list: { ...list, data: list.data.map((one) => ({ ...one, left_days: inWords(one) })) } }
  })
  get(call('birthStatis'), {}, (me) => counts(me, Care.birthday))
  get(call('entryStatis'), {}, (me) => counts(me, Care.anniversary))
  // The same path as the list, but by POST: it makes a workbook of everybody who matches, whatever
  // page was asked for.
  post(call('birthList'), query, (me, query) => {
    const all = coming(me, Care.birthday, query)
    const columns = [
      { title: '员工姓名', value: (one: Row) => one.real_name },
      { title: '手机号', value: (one: Row) => one.mobile },
      { title: '部门', value: (one: Row) => one.depart_name },
      { title: '岗位', value: (one: Row) => one.post_name },
      { title: '职务', value: (one: Row) => one.job_name },
      { title: '生日', value: (one: Row) => one.birth },
      { title: '距离生日还有', value: inWords },
    ]
    return files.made(me, async () =>
      writeSheet('员工生日', columns, await bitByBit(all, (one) => row(me, one))),
    )
  })

  get('desktop/hr.StaffCareTemplate/list', paging, templates.list)
  /** `is_msg` is 1 for an SMS and 2 for a page. */
  get(call('getTemplateContent'), { care_type: num, is_msg: num }, (me, { care_type, is_msg }) => {
    const { customer_name: sign_name } = people.company(me.customer_id)!
    // The two numberings are opposite: `is_msg` 1 is an SMS, whose `send_type` is 2. Other values
    // count as a page.
    const send_type = is_msg === 1 ? SendType.sms : SendType.page
    return templates.all(me, { care_type, send_type }).map((template) => ({ ...template, sign_name }))
  })

  /** A page is read in the client. */
  function checkReach(me: Member, staff_ids: number[]) {
    if (!staff_ids.length) refuse('请先选择员工')
    // Names are gathered from the whole choice first, so that one refusal tells of everybody who
    // cannot be reached.
    const names = staff_ids.flatMap((staff_id) => {
      const { real_name } = employees.one(me, staff_id)
      return people.staff(staff_id)!.activated ? [] : [real_name]
    })
    if (names.length) refuse(`${names.join('、')}还没有登录过客户端，收不到H5祝福，请改用短信`)
  }
  post(call('checkCanSendPlatform'), { staff_ids: ids }, (me, { staff_ids }) => checkReach(me, staff_ids))

  /** The day that the greeting is for, and which one it is; sent at once, it may also come after the day. */
  function occasion(me: Member, staff_id: number, care_type: number) {
    const employee = employees.one(me, staff_id)
    const { missing, of } = OCCASIONS[care_type]!
    if (employee.employee_status === LEFT) refuse(`${employee.real_name}已离职`)
    const day = of(employee)
    if (!isDay(day)) refuse(`${employee.real_name}${missing}`)
    const next = nextYearly(day, clock.today())
    const years = Number(next.slice(0, 4)) - Number(day.slice(0, 4))
    // On 2026-03-17, an entry on 2021-03-15 gives 2027-03-15 as `next`, with 6 years. That is 363
    // days off, so `nearest` is 5. A first anniversary stays 1, since there is none before it.
    const isJustOver = years > 1 && daysBetween(clock.today(), next) > HALF_A_YEAR
    return { next, years, nearest: years - Number(isJustOver), name: employee.real_name }
  }
  /** What was planned for his day follows it. */
  function follow(me: Pick<Member, 'staff_id' | 'customer_id'>, staff_id: number) {
    const employee = employees.one(me, staff_id)
    for (const planned of greetings.all(me, { staff_id, release_status: Status.waiting })) {
      const day = OCCASIONS[planned.care_type]!.of(employee)
      // If the day was taken out of the file, the plan stays at its old time.
      if (!isDay(day)) continue
      const next = nextYearly(day, clock.today())
      const years = Number(next.slice(0, 4)) - Number(day.slice(0, 4))
      // Only the date is new. The hour and minute are cut from the stored time: '2026-03-14 09:30'
      // gives '09:30'.
      const time = `${next} ${planned.release_time.slice(11, 16)}`
      move(me, planned.greeting_id, time, planned.care_type === Care.birthday ? 0 : years)
    }
  }
  employees.daysMove(follow)
  employees.comes(follow)
  // While he was thought to have left, his day may have passed.
  departures.undone((staff) => staff.staff_status !== LEFT && follow(staff, staff.staff_id))

  /** Nobody gets the same twice because two colleagues have thought of him, or one has forgotten that he did. */
  function checkFirst(me: Member, staff_ids: number[], care_type: number, send_type: number) {
    // Last year's greeting lies further back than this and does not stand in the way of this
    // year's. Plans for days to come are found too, as the search has no end.
    const since = addDays(clock.today(), -HALF_A_YEAR)
    const known = greetings.all(me, { staff_id: staff_ids, care_type, release_time: { from: since } })
    // A greeting by a colleague counts in either form, sent or waiting. One's own counts only
    // while it waits in the same form, so a greeting already sent may be repeated by its sender.
    // Those with `planned_by` 0, made when the service was set up, do not count.
    const before = known.filter(({ planned_by, release_status, ...one }) =>
      planned_by === me.staff_id
        ? release_status === Status.waiting && one.send_type === send_type
        : planned_by > 0,
    )
    const list = before.map(
      ({ real_name, planned_by, release_time }) =>
        `${real_name}（${people.staff(planned_by)!.real_name}，${release_time.slice(0, 16)}）`,
    )
    if (list.length) refuse(`以下员工的${OCCASIONS[care_type]!.name}祝福已发送或已安排：${list.join('、')}`)
  }
  post(
    call('sendCareMsg'),
    {
      staff_ids: ids,
      care_type: picklist([Care.birthday, Care.anniversary]),
      send_type: num,
      release_type: num,
      release_time: orText(),
      template_id: orNum(),
    },
    (me, { staff_ids, care_type, send_type, release_type, release_time, template_id }) => {
      // `checkReach` refuses an empty choice as well, but it is passed over for an SMS.
      if (!staff_ids.length) refuse('请先选择员工')
      if (send_type === SendType.page) checkReach(me, staff_ids)
      const isLater = release_type === Release.later
      // Two digits for the hour are required, so '9:30' is refused like '24:00'. The fixed width
      // is what lets the times be compared as text below.
      if (isLater && !/^([01]\d|2[0-3]):[0-5]\d$/.test(release_time)) refuse('请选择定时时间')
      const template =
        templates.all(me, { care_type, send_type }).find((one) => one.template_id === template_id) ??
        refuse('该模板已停用，请重新选择')
      // Runs before the loop, which would otherwise find the greetings that it has just made
      // itself.
      checkFirst(me, staff_ids, care_type, send_type)
      // The set keeps somebody who was chosen twice from being greeted twice.
      for (const staff_id of new Set(staff_ids)) {
        const { next, years, nearest, name } = occasion(me, staff_id, care_type)
        // It comes on the day itself.
        const time = isLater ? `${next} ${release_time}` : undefined
        // `next` is today at the earliest, so this can only be true for somebody whose day is
        // today.
        if (time && time <= clock.stamp())
          refuse(`今天是${name}的${OCCASIONS[care_type]!.name}，${release_time}已过，请选择更晚的时间`)
        // A birthday carries no number. A planned anniversary is the coming one, while one greeted
        // at once is the nearest, which may have just passed.
        greet(me, staff_id, care_type === Care.birthday ? 0 : isLater ? years : nearest, template, time)
      }
    },
  )

  const sent = get(
    call('sendList'),
    {
      ...paging,
      care_type: num,
      search_value: orText(),
      send_type: orNum(),
      release_time: optional(array(orDate), []),
    },
    (me, { send_type, release_time: [from, to], ...wanted }) => {
      const found = greetings.list(me, {
        ...wanted,
        send_type: send_type || '',
        release_time: { from, to },
      })
      // The code opens the greeting for whoever has it, so it is taken out of the log.
      const data = found.data.map(({ code: _, ...greeting }) => {
        // The greeted person may no longer be found among the employees; his row then stays, with
        // no birthday and the job number 0.
        const { birth = '', job_id = 0 } = employees.find(me, greeting.staff_id) ?? {}
        return { ...greeting, birth, job_name: named.job(me, job_id) }
      })
      return { list: { ...found, data } }
    },
  )

  return { rows, counts, templates, sent }
}
