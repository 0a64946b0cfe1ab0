/*
 * Keeps the shifts of each company, with their types, and answers the calls that list, add, edit
 * and delete them. The current shifts are records, and `former_shifts` holds what a shift was
 * until before some day, so that past days can still be judged by it. A change or removal
 * therefore first notes how things stood, and then writes the former versions up to and including
 * today. `allOn` puts both together and gives the shift as it was on a day. The calls add names of
 * types, refuse to delete what is still in use, and tell the groups after an edit.
 */
import { object, optional, pipe, transform, unknown } from 'valibot'
import { type Member, readInput, refuse } from '../../frame.ts'
import { once } from '../../ground/once.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { datesBetween, dayAfter, dayBefore } from '../../ground/days.ts'
import { ids, json, must, num, numberOf, orNum, orText } from '../../input.ts'
import { minutesSince } from '../calendar.ts'
import { loosened } from './loosened.ts'
import { checkTimes, segments, segmentText, stretchOf, timeOfDay } from './shift.ts'

const WINDOWS = [
  'start_work_before',
  'start_work_after',
  'start_closing_before',
  'start_closing_after',
] as const

type Company = Pick<Member, 'staff_id' | 'customer_id'>

/** The shifts that a company works in. */
export function openShiftSettings(house: Pick<House, 'service' | 'people'>) {
  const { service, people } = house
  const { db, clock } = service
  const types = records(house, 'shift_types', {
    id: 'shift_type_id',
    fields: { name: must('请输入班次类型') },
  })

  const settings = records(house, 'shift_settings', {
    id: 'shift_setting_id',
    fields: {
      shift_name: must('请输入班次名称'),
      shift_color: orText('#C2C2C2'),
      shift_type: orText(),
      depart_id: orNum(),
      values: json(segments),
      show_clock_in_period: orNum(),
      open_rest_time: orNum(),
      rest_start_time: timeOfDay('12:00'),
      rest_end_time: timeOfDay('13:00'),
      /** Nobody means a whole day by emptying it. */
      shift_hours: pipe(optional(unknown(), 1), transform(numberOf)),
      relaxed_open: orNum(),
      clock_relax_once: orNum(1),
      clock_relax_on_h: orNum(),
      clock_relax_on_m: orNum(),
      clock_relax_off_h: orNum(),
      clock_relax_off_m: orNum(),
      more_setting: orNum(),
      minutes_seriously_late: orNum(30),
      minutes_of_serious_miners: orNum(120),
      /** The one that a company can't do without. */
      is_default: orNum(),
    },
    by: ['depart_id'],
    search: ['shift_name'],
    order: 'is_default DESC',
    check(shift, me) {
      checkTimes(shift)
      // The windows matter only once the switch is on, and then each segment needs all four.
      if (shift.show_clock_in_period && shift.values.some((one) => WINDOWS.some((window) => !one[window])))
        refuse('打卡时段开启后，打卡时段必选')
      // Asked the negative way round, so that hours which are no number fail too. Hours left out
      // have become 1 by now; empty ones have not, and are refused.
      if (!(shift.shift_hours >= 0.5 && shift.shift_hours <= 1)) refuse('请输入班次工时')
      const departments = people.departments(me.customer_id)
      // A company without departments has none to choose, so it isn't asked for one.
      if (departments.length && !departments.some(({ depart_id }) => depart_id === shift.depart_id))
        refuse('请选择所属组织')
    },
    show: (shift) => ({
      id: shift.shift_setting_id,
      values_cn: shift.values.map(segmentText),
      rest_time_range: shift.open_rest_time ? `${shift.rest_start_time}-${shift.rest_end_time}` : '',
      relaxed_data: {
        clock_relax_once: shift.clock_relax_once,
        clock_relax_on_h: shift.clock_relax_on_h,
        clock_relax_on_m: shift.clock_relax_on_m,
        clock_relax_off_h: shift.clock_relax_off_h,
        clock_relax_off_m: shift.clock_relax_off_m,
      },
    }),
  })

  type Shift = ReturnType<typeof settings.one>

  // Goes through the same fields as input from a form, which fills in what isn't given. The first
  // department stands unless `shift` brings its own.
  const make = (customer_id: number, shift: object) =>
    readInput(object(settings.fields), {
      depart_id: people.departments(customer_id)[0]?.depart_id,
      ...shift,
    })
  // An end at 24:00 becomes 00:00 of the next day: 16:00 to 24:00 is stored with closing time
  // 00:00 and closing type 2.
  const daily = (start: string, end: string) => [
    {
      work_time: start,
      closing_time: end === '24:00' ? '00:00' : end,
      closing_type: end === '24:00' ? 2 : 1,
    },
  ]
  service.steps('shift_settings', [
    () => {
      // They used to be a name with two times.
      const old = db
        .prepare<[], { id: number; customer_id: number; data: string }>(
          `SELECT id, customer_id, data FROM shift_settings WHERE data ->> 'start' IS NOT NULL`,
        )
        .all()
      // Rewritten in place, so a shift keeps its number, and whatever refers to it still finds it.
      for (const { id, customer_id, data } of old) {
        const { shift_name, start, end } = JSON.parse(data) as Record<'shift_name' | 'start' | 'end', string>
        const shift = make(customer_id, { shift_name, values: daily(start, end) })
        db.prepare('UPDATE shift_settings SET data = ? WHERE id = ?').run(JSON.stringify(shift), id)
      }
      for (const { customer_id } of people.companies()) {
        const add = (shift_name: string, start: string, end: string, more: object) =>
          settings.add(
            { customer_id, staff_id: 0 },
            make(customer_id, { shift_name, values: daily(start, end), ...more }),
          )
        // Once there were shifts of the old form, in whichever company, these three aren't added.
        // The default one is added for every company either way.
        if (!old.length) {
          add('晚班', '16:00', '24:00', { shift_color: '#1e90ff' })
          add('中班', '12:00', '20:00', { shift_color: '#ff8c00' })
          add('早班', '08:00', '16:00', { shift_color: '#00ced1' })
        }
        add('标准班', '09:00', '18:00', { open_rest_time: 1, is_default: 1 })
      }
      // People have long been working by them.
      db.prepare(`UPDATE shift_settings SET create_time = '2000-01-01 00:00:00'`).run()
    },
  ])

  // `until_date` is the first day on which the version no longer holds. A shift has one version at
  // most for each such day.
  service.steps('former_shifts', [
    `CREATE TABLE former_shifts (
       shift_setting_id INTEGER NOT NULL, until_date TEXT NOT NULL, data TEXT NOT NULL,
       PRIMARY KEY (shift_setting_id, until_date)) WITHOUT ROWID`,
  ])
  /** It was made today, and none of its times has come since: nobody has gone by it, so it can be put right at once. */
  function isUntried({ create_time, values }: Shift) {
    const today = clock.today()
    // Made at 10:00, a shift from 09:00 to 18:00 is untried until 18:00: its start had passed
    // before it was made, and its end is still to come. The texts compare in order of time, and
    // 18:00 without seconds sorts before 18:00:00, so at that very second it has been tried.
    const times = values.flatMap((one) => [one.work_time, one.closing_time])
    return (
      create_time >= today &&
      times.every((time) => `${today} ${time}` < create_time || `${today} ${time}` > clock.stamp())
    )
  }
  /** What a shift was until before a day, the first one first. */
  const former = (shift_setting_id: number) =>
    db
      .prepare<[number], { until_date: string; data: string }>(
        'SELECT until_date, data FROM former_shifts WHERE shift_setting_id = ? ORDER BY until_date',
      )
      .all(shift_setting_id)
      .map(({ until_date, data }) => ({ until_date, shift: JSON.parse(data) as Shift }))

  /** What each shift of a company was on a day. One that is gone stays what it was for whoever still has it. */
  function allOn(me: Company) {
    // The current shifts are read right here, not when somebody asks. Whoever wants to know what a
    // shift was before a change has to call this before making it.
    const now = new Map(settings.all(me).map((shift) => [shift.shift_setting_id, shift]))
    const then = once(former)
    return (shift_setting_id: number, date: string) => {
      // The versions come in order of their days, so the first that ends after the date is the
      // right one. With versions until 10 and until 12 March, 9 March gets the first, 10 and 11
      // March the second, and 12 March the current shift. For a removed shift, the last version
      // stands in from then on.
      const his = then(shift_setting_id)
      return (
        his.find(({ until_date }) => date < until_date)?.shift ??
        now.get(shift_setting_id) ??
        his.at(-1)?.shift
      )
    }
  }

  /** The day to which the hours of a shift belong that are worked now: a night may have begun the day before. */
  function presentDay({ values }: Shift) {
    const today = clock.today()
    // The end is in minutes from the midnight at which the shift's day begins. A night from 22:00
    // to 06:00 ends at 1800: at 05:00, 1740 minutes have gone by since yesterday began, so it
    // still belongs to yesterday; from 06:00 on it is today.
    const [, ends] = stretchOf(values.at(-1)!)
    return minutesSince(dayBefore(today), clock.stamp()) < ends ? dayBefore(today) : today
  }
  /**
   * Whoever was on time by the shift of his day stays so. Of what it becomes, its present day gets only what allows more;
   * `shiftOn` knows what it was until now.
   */
  function keep(shift_setting_id: number, shiftOn: ReturnType<typeof allOn>, next?: Shift) {
    const today = clock.today()
    const held = (day: string) => shiftOn(shift_setting_id, day)!
    // Yesterday's version decides, as that is the one which may still be going on.
    const first = presentDay(held(dayBefore(today)))
    // A second change on the same day meets the rows of the first. It may replace those that end
    // after the present day began, but the row that closes the days before stays as it was first
    // written.
    const write = (until_date: string, shift: Shift) =>
      db
        .prepare(
          `INSERT INTO former_shifts VALUES (?, ?, ?)
           ON CONFLICT DO UPDATE SET data = excluded.data WHERE until_date > ?`,
        )
        .run(shift_setting_id, until_date, JSON.stringify(shift), first)
    // Closes the days before the present one with the shift they had, untouched by the change.
    write(first, held(dayBefore(first)))
    // Runs for today, and for yesterday too while its night goes on. What was held for a day is
    // the start for the next change, so if 10 minutes of lateness become 90 and then none, the 90
    // stay until the day is over. Without `next`, the shift is held as it was.
    for (const day of datesBetween(first, today)) write(dayAfter(day), loosened(held(day), next ?? held(day)))
  }

  /** The number of a type by its name; a new name becomes a new type. */
  function typeOf(me: Member, given: string): string {
    const name = given.trim()
    // Forms may send back either the number or the name, so both are compared as text.
    const known = types.all(me).find((type) => name === String(type.shift_type_id) || name === type.name)
    // An empty name stays empty and makes no type.
    return name && String(known?.shift_type_id ?? types.add(me, { name }).shift_type_id)
  }

  return {
    ...settings,
    types,
    typeOf,
    isUntried,
    change(me: Company, shift: Parameters<typeof settings.change>[1]) {
      const { shift_setting_id: id } = shift
      // Has to come before the change, since `allOn` reads the shifts as they are now. For an
      // untried shift nothing is kept, so the change holds for today as well.
      const shiftOn = isUntried(settings.one(me, id)) ? undefined : allOn(me)
      settings.change(me, shift)
      if (shiftOn) keep(id, shiftOn, settings.one(me, id))
    },
    remove(me: Company, chosen: Parameters<typeof settings.remove>[1]) {
      const shiftOn = allOn(me)
      // Kept before they are removed, because `find` has to see them still. Numbers that the
      // company doesn't have are passed over.
      for (const id of chosen.shift_setting_id) if (settings.find(me, id)) keep(id, shiftOn)
      settings.remove(me, chosen)
    },
    allOn,
  }
}
export type ShiftSettings = ReturnType<typeof openShiftSettings>

/**
 * The keys are the closing types of a segment.
 */
const DAYS = { 1: '当日', 2: '次日' }

export function shiftSettingCalls({ service, people, attendance }: House) {
  const { shifts, groups, turns } = attendance
  const { get, post } = service.for('attendance_manage')
  const base = 'desktop/customer.customer_shift_setting'
  // Reads the types once for a whole list of shifts. A type that is no longer there shows as an
  // empty name.
  const named = (me: Member) => {
    const names = new Map(
      shifts.types.all(me).map(({ shift_type_id, name }) => [String(shift_type_id), name]),
    )
    return (shift: ReturnType<typeof shifts.one>) => ({
      ...shift,
      shift_type_cn: names.get(shift.shift_type) ?? '',
      is_in_use: Number(!shifts.isUntried(shift)),
    })
  }

  const list = get(
    `${base}/list`,
    { ...shifts.query, shift_name: orText(), depart_id: ids },
    (me, { shift_name: search_value, depart_id, ...query }) => {
      // A chosen department stands for those within it as well. Where this comes to none,
      // undefined is handed on instead of an empty list.
      const within = [...people.departmentsWithin(me.customer_id, depart_id)]
      const list = shifts.list(me, { ...query, search_value, depart_id: within.length ? within : undefined })
      return { ...list, data: list.data.map(named(me)) }
    },
  )
  const choices = get(`${base}/add`, {}, (me) => ({
    shift_type: Object.fromEntries(shifts.types.all(me).map((type) => [type.shift_type_id, type.name])),
    work_shift: DAYS,
  }))
  const edit = get(`${base}/edit`, { shift_setting_id: num }, (me, { shift_setting_id }) => ({
    info: named(me)(shifts.one(me, shift_setting_id)),
  }))
  // Whatever the form says, an added shift is not the default one.
  post(`${base}/add`, shifts.fields, (me, shift) =>
    shifts.add(me, { ...shift, shift_type: shifts.typeOf(me, shift.shift_type), is_default: 0 }),
  )
  // `is_default` is taken out of the input, so an edit doesn't hand one on. The number comes as
  // `id`, the name under which `show` gives it.
  post(`${base}/edit`, { ...shifts.fields, id: num }, (me, { id, is_default: _, ...shift }) => {
    shifts.change(me, { ...shift, shift_setting_id: id, shift_type: shifts.typeOf(me, shift.shift_type) })
    const everybody = people.colleagues(me.customer_id).map(({ staff_id }) => staff_id)
    // Told only after the change, and from today on: the rounds then mark today's phones to be
    // played once more by the new hours.
    groups.replanned.tell(everybody, service.clock.today())
  })
  post(`${base}/delete`, { shift_setting_id: num }, (me, { shift_setting_id }) => {
    if (shifts.one(me, shift_setting_id).is_default) refuse('默认班次不能删除')
    // First the groups that work by it as they are set now, then those that still do so today
    // although they have been changed for later.
    const [user] = groups.workingBy(me, shift_setting_id)
    if (user) refuse(`该班次正在被“${user.attendance_group_name}”使用，无法删除`)
    const [last] = groups.workingBy(me, shift_setting_id, service.clock.today())
    if (last) refuse(`“${last.attendance_group_name}”今天仍在使用该班次，请明天再删除`)
    const planned = turns.plannedWith(me, shift_setting_id)
    const [first] = planned
    if (first) {
      // Counts people, not days. Three people give 2 others, and the message ends in 等3人; one
      // person planned on several days gives 0, and only the name and the first date are shown.
      const others = new Set(planned.map(({ staff_id }) => staff_id)).size - 1
      const who = `${people.staff(first.staff_id)!.real_name}${first.date}${others ? `等${others + 1}人` : ''}`
      refuse(`${who}已排该班次，请先调整排班再删除`)
    }
    shifts.remove(me, { shift_setting_id: [shift_setting_id] })
  })

  /** What plans choose from. */
  service
    .for('attendance_open')
    .get('desktop/customer.CustomerShiftSetting/list', shifts.query, (me, query) => shifts.list(me, query))

  return { list, choices, edit }
}
