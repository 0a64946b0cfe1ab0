/*
 * Moves a test clock by hand through March 2026 and checks who was in time with a journal, who is
 * missing, who gets reminded and what the exported sheet holds. One table of cases asks `cycleAt`
 * directly; the other tests go through the calls of a whole test house. `open` makes a template
 * and gives back helpers that share its id. Time has to be moved before a write or a reading,
 * since both are judged by the clock. The last test builds its house itself because it opens the
 * same data twice.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { readLines } from '../ground/workbooks.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'
import { cycleAt } from './cycles.ts'
import { openJournals, path, type Row } from './testing.ts'

/**
 * Without `end_time_type` the deadline lies on the same day, as `cycleFrom` moves it on for 2
 * alone. The empty `end_time_day` has no effect here, because `momentIn` reads it for weeks and
 * months but not for days.
 */
const DAILY = { type: 1, end_time_day: '', end_time: '18:00', is_multiple: 1, skip_weekend: 1 }
const TEN = { end_time: '10:00' }
/**
 * The start moves along with the deadline: with weekends left out, Friday's stretch runs from
 * Friday 10:00 to Monday 10:00.
 */
const NEXT_TEN = { end_time_type: 2, ...TEN }

/** The same house, with what its people read on card, drawer and sheet. */
async function open(rules: object = {}) {
  const journals = await openJournals({ ...DAILY, ...rules })
  const { house, head, chen, ask, journal_setting_id, template } = journals
  const id = { journal_setting_id }
  const names = (people: Row[]) => people.map(({ real_name }) => real_name).toSorted()
  const cardOf = async (who: TestPerson, type: number) =>
    (await ask<Row[]>(who, 'statistics', { type }, 'get')).find(
      (one) => one.journal_setting_id === journal_setting_id,
    )!
  const cycles = (who = head) => ask<Row[]>(who, 'getJournalReceiveTimeList', id, 'get')
  return {
    ...journals,
    /** A time of March 2026, when the 13th and the 20th are Fridays. */
    at(time: string) {
      // Without a zone the text is read as local time, so '13 16:00' is four in the afternoon
      // wherever the tests run. Jobs that fell due on the way run only through `catchUp`; setting
      // the clock alone would leave out releases and reminders.
      house.service.clock.set(Date.parse(`2026-03-${time.replace(' ', 'T')}`))
      house.jobs.catchUp()
    },
    // Sends the whole template again with the changes laid over it. The id comes last, so that
    // nothing before it can point the call at another template.
    change: (more: object) => ask(head, 'Edit', { ...template, ...more, ...id }),
    cycles,
    /** The day that is shown first, who wrote in time, and who is missing; card and drawer say the same. */
    async newest(who = head, type = 2) {
      // The list has the newest stretch first. Its `full_time` is what the drawer is asked by, so
      // card, list and drawer speak of one and the same stretch.
      const [[cycle], card] = [await cycles(who), await cardOf(who, type)]
      if (!cycle) return []
      const end_time = cycle.full_time
      const found = await ask<Record<'journal_list' | 'answer', Row[]>>(
        who,
        'journalCycleStaffList',
        { ...id, end_time },
        'get',
      )
      const [inTime, missing] = [names(found.journal_list), names(found.answer)]
      // Who wrote late is in neither list, so the two counts needn't add up to the number of
      // writers.
      expect([cycle.submit, cycle.answer]).toEqual([inTime.length, missing.length])
      expect([card.submit, card.fault]).toEqual([inTime.length, missing.length])
      return [cycle.time, inTime, missing]
    },
    /** The reminders that somebody got, 1 where he has written since. */
    asked: async (who: TestPerson) => (await journals.asked(who)).map(([, isWritten]) => isWritten),
    /** How often somebody was in time, how often he is missing, and whether nothing is left to do now. */
    async own(who = chen) {
      const { submit, fault, curr_cycle_fill } = await cardOf(who, 1)
      return [submit, fault, curr_cycle_fill]
    },
    /** The lines of the sheet of a stretch, or of everything. */
    async sheet(cycle?: Row) {
      // Without a stretch both ends are empty, and the export covers everything.
      const { start = '', end = '' } = (cycle?.full_range ?? {}) as { start?: string; end?: string }
      const made = await ask<{ path: string }>(head, 'exportJournal', {
        ...id,
        start_time: start,
        end_time: end,
      })
      const bytes = await house.files.read(made.path.replace('storage/', ''))
      // Keeps the name and the answers and drops the second to fourth columns, which these tests
      // don't compare.
      return (await readLines({ name: 'a.xlsx', type: '', bytes })).map(([name, , , ...answers]) => [
        name,
        ...answers,
      ])
    },
  }
}

// On Monday at 09:30 Monday's own stretch would begin at 18:00, which is still to come, so
// `cycleAt` steps back over the weekend to Friday's. With the deadline on the same day, Sunday
// leads back to Friday as well, though its deadline has passed.
it.each([
  ['Friday night', { end_time_type: 2 }, '13 19:00', '03-13 18:00', '03-16 18:00'],
  ['Sunday', { end_time_type: 2 }, '15 12:00', '03-13 18:00', '03-16 18:00'],
  ['Monday morning', { end_time_type: 2 }, '16 09:30', '03-13 18:00', '03-16 18:00'],
  ['Sunday, until the same day', { end_time_type: 1 }, '15 12:00', '03-13 00:00', '03-13 18:00'],
])('on %s it is still Friday’s where weekends are left out', (_, rules, time, ...ends) => {
  const { start, end } = cycleAt(`2026-03-${time}:00`, { ...DAILY, ...rules })
  expect([start, end]).toEqual(ends.map((one) => `2026-${one}:00`))
})

it('who is late is neither in time nor missing, and the sheet has what he wrote', async () => {
  const { at, write, chen, newest, own, cycles, sheet } = await open(TEN)
  at('12 10:30')
  // Only the 12th counts as missed: on the 11th the deadline had already been reached when the
  // template was made.
  expect(await own()).toEqual([0, 1, 0])
  await write(chen, '晚了半小时')
  expect(await newest()).toEqual(['3月12日', [], ['王子轩']])
  expect(await own()).toEqual([0, 0, 1])
  expect(await sheet((await cycles())[0])).toEqual([
    ['提交人', '成果'],
    ['陈思雨', '晚了半小时'],
  ])
})

it('whoever becomes a writer later, or is hired, has missed nothing before', async () => {
  const { at, change, template, house, cycles, own, head } = await open({ skip_weekend: 0 })
  const { people } = house
  const { customer_id } = people.staff(head.staff_id)!
  const parent_id = people.departments(customer_id)[0]!.depart_id
  const depart_id = people.addDepartment({ customer_id, parent_id, depart_name: '新部门' })
  at('19 09:00')
  const late = house.as(11)
  await change({
    written_by_staff_id: `${template.written_by_staff_id},${late.staff_id}`,
    written_by_depart_id_for_front_end: String(depart_id),
  })
  expect(await own(late)).toEqual([0, 0, 0])
  at('20 09:00')
  // He is hired on the 20th and isn't named as a writer himself; he becomes one through the new
  // department.
  const hired = people.join(house.as(41).staff_account_id, customer_id, '2026-03-20')
  people.changeStaff(hired, { depart_id })
  at('21 09:00')
  // The 19th and the 20th are missed, as both deadlines have passed. The 21st is open until 18:00
  // and isn't held against anybody yet, though the list below already counts who has still to
  // write.
  expect(await own(late)).toEqual([0, 2, 0])
  expect((await cycles()).slice(0, 4).map(({ time, answer }) => [time, answer])).toEqual([
    ['3月21日', 4],
    ['3月20日', 4],
    ['3月19日', 3],
    ['3月18日', 2],
  ])
})

it('asks those who are missing in the list, and nobody on a free day', async () => {
  const { at, write, chen, wang, head, ask, asked, newest, journal_setting_id, change } = await open()
  const button = () => ask(head, 'sendFillNotification', { journal_setting_id })
  at('13 16:00')
  await write(chen, '到点发送', { is_release: 0, reservation_release_time: '2026-03-13 17:30' })
  // A journal that waits for its release isn't in time yet, but its writer no longer counts as
  // missing and isn't asked.
  expect(await newest()).toEqual(['3月13日', [], ['王子轩']])
  await button()
  expect([await asked(chen), await asked(wang)]).toEqual([[], [0]])
  at('14 11:00')
  expect(await newest()).toEqual(['3月13日', ['陈思雨'], ['王子轩']])
  await button()
  expect([await asked(chen), await asked(wang)]).toEqual([[], [0, 0]])

  await change({ is_remind: 1, remind_time: '09:00', ...NEXT_TEN })
  at('15 12:00')
  expect(await asked(wang)).toEqual([0, 0])
  // Saturday at 11:00 is past 09:00 and lies on a free day, so `nextReminder` goes on to Monday at
  // 09:00. That gives wang one more reminder, not one for each day of the weekend.
  at('16 09:15')
  expect(await asked(wang)).toEqual([0, 0, 0])
})

it.each([
  ['is back on Monday', '16 08:00', [0], [0, 0]],
  ['is back on Monday evening', '16 17:45', [0, 0], [0, 0]],
  ['never stops', '14 17:05', [0], [0, 0]],
])(
  'asks once for each day, where weekends are left out and the service %s',
  async (_, back, then, evening) => {
    const { at, wang, asked, change } = await open()
    at('13 08:00')
    await change({ is_remind: 1, remind_time: '17:00' })
    at('13 17:00')
    // One jump of the clock stands for the time the service was away. If it comes back on Monday
    // at 17:45, Monday's reminder is made up for at once and must not come a second time at 17:50.
    at(back)
    expect(await asked(wang)).toEqual(then)
    at('16 17:50')
    expect(await asked(wang)).toEqual(evening)
  },
)

it('counts for the week in which it was written, also if it is sent in the next', async () => {
  const { at, write, chen, cycles, own } = await open({ type: 2, end_time_day: 5, skip_weekend: 0 })
  at('13 17:00')
  await write(chen, '周一早上发', { is_release: 0, reservation_release_time: '2026-03-16 09:00' })
  at('16 08:00')
  // Friday's deadline has passed and the journal isn't out yet, still the week isn't counted as
  // missed.
  expect(await own()).toEqual([0, 0, 0])
  at('16 10:00')
  expect(await cycles()).toMatchObject([
    { submit: 0, answer: 2 },
    { time: '3月9日-3月13日', submit: 1, answer: 1 },
  ])
  expect(await own()).toEqual([1, 0, 0])
})

it('is Friday’s until Monday at ten; what somebody owes is what he writes first', async () => {
  const { at, write, chen, wang, newest, change, own } = await open(NEXT_TEN)
  at('14 11:00')
  // On Saturday Friday's stretch is still open, and both have yet to write.
  expect(await newest()).toEqual(['3月13日', [], ['王子轩', '陈思雨'].toSorted()])
  at('16 09:30')
  await write(chen, '周五的')
  expect(await newest()).toEqual(['3月13日', ['陈思雨'], ['王子轩']])
  at('16 10:00')
  // The end itself belongs to the next stretch: at 10:00 sharp Monday's begins.
  expect((await newest())[0]).toBe('3月16日')

  await change({ end_time_type: 1, end_time: '18:00' })
  at('20 17:00')
  await write(chen, '准时')
  // Wang's journal on Saturday goes to Friday, which he still owed, and is late there. Chen has
  // Friday behind him, so what he writes on the same Saturday opens a stretch of its own, for
  // which nobody is missing.
  at('21 11:00')
  await write(wang, '补周五的')
  expect(await newest()).toEqual(['3月20日', ['陈思雨'], []])
  await write(chen, '周六加班')
  expect(await newest()).toEqual(['3月21日', ['陈思雨'], []])
  at('22 11:00')
  expect((await own())[2]).toBe(1)
})

it('new rules hold from now on', async () => {
  const { at, write, chen, wang, change, cycles, own, newest } = await open()
  at('12 17:00')
  await Promise.all([chen, wang].map((one) => write(one, '五点')))
  at('16 17:00')
  // Whoever was promised six o'clock has it today.
  await change({ end_time: '16:00', skip_weekend: 0 })
  // It is 17:00, past the new deadline of 16:00, yet in time: the stretch that was running keeps
  // its 18:00.
  await write(chen, '还来得及')
  expect(await newest()).toEqual(['3月16日', ['陈思雨'], ['王子轩']])
  // The 14th and 15th don't appear although weekends count now, because the change doesn't reach
  // back.
  expect((await cycles()).map(({ time, submit, answer }) => [time, submit, answer])).toEqual([
    ['3月16日', 1, 1],
    ['3月13日', 0, 2],
    ['3月12日', 2, 0],
    ['3月11日', 0, 2],
  ])
  expect(await own()).toEqual([2, 2, 1])
  at('17 16:30')
  expect((await cycles())[0]).toMatchObject({ full_time: '2026-03-17 16:00:00', answer: 2 })

  // By the week from now on, of which the days before are no part.
  await change({ type: 2, end_time_day: 5 })
  // The 17th is in both: its daily stretch had ended at 16:00, before the change at 16:30, and the
  // week begins with the day of the change instead of Monday the 16th.
  expect((await cycles()).slice(0, 2)).toMatchObject([
    { time: '3月17日-3月20日', submit: 0, answer: 2 },
    { time: '3月17日', answer: 2 },
  ])
})

it('is due only when people can write it', async () => {
  const { at, ask, head, chen, wang, write, noticesOf, asked, newest, own, cycles, journal_setting_id } =
    await open(TEN)
  // It was made at ten.
  expect([await newest(), await own(), await cycles()]).toEqual([[], [0, 0, 0], []])
  await write(chen, '也可以写')
  // A journal written when nothing is due brings its day into the list, but leaves nobody missing
  // for it.
  expect(await newest()).toEqual(['3月11日', ['陈思雨'], []])
  const notDue = await head.post(path('sendFillNotification'), { journal_setting_id })
  expect(notDue.msg).toBe('该日志从3月12日起填写，届时再提醒')

  // Status 2 stops the template, 1 puts it back to use.
  const set = (status: number) => ask(head, 'setSetting', { journal_setting_id, is_top: 0, status })
  at('12 09:00')
  await write(chen, '停用之前')
  await ask(head, 'sendFillNotification', { journal_setting_id })
  await set(2)
  expect(await noticesOf(wang)).toMatchObject([{ type: 2, status: 0, closed: '模板已停用' }])
  expect(await head.post(path('sendFillNotification'), { journal_setting_id })).toMatchObject({
    msg: '该模板已停用',
  })
  await set(1)
  // Put back before the deadline, the day goes on as it was, and wang's closed reminder counts
  // again.
  expect(await newest()).toEqual(['3月12日', ['陈思雨'], ['王子轩']])
  expect(await asked(wang)).toEqual([0])
  await set(2)
  at('20 09:00')
  await set(1)
  // No stretches arise for the 13th to the 19th, while the template was stopped. Nor does wang owe
  // the 12th, for it was stopped before that day's deadline at 10:00.
  expect((await cycles()).map(({ time, answer }) => [time, answer])).toEqual([
    ['3月20日', 2],
    ['3月12日', 0],
    ['3月11日', 0],
  ])
})

it('reminds nobody of what nobody has to write, and does not claim that all have written', async () => {
  const { house, ask } = await open()
  const boss = house.as(1)
  const [daily] = await ask<Row[]>(boss, 'statistics', { type: 2 }, 'get')
  expect(daily).toMatchObject({ name: '工作日报', submit: 0, fault: 0 })
  const { journal_setting_id } = daily!
  expect(await boss.post(path('sendFillNotification'), { journal_setting_id })).toMatchObject({
    msg: '没有未提交的人，无需提醒',
  })
})

it('asks again for what was taken back', async () => {
  const { at, ask, head, chen, write, asked, newest, own, journal_setting_id } = await open()
  await ask(head, 'sendFillNotification', { journal_setting_id })
  const { journal_id } = (await write(chen, '写错了')).data as Row
  expect(await asked(chen)).toEqual([1])
  at('11 19:00')
  expect(await newest()).toEqual(['3月11日', ['陈思雨'], ['王子轩']])
  // The deadline has passed by now, so taking the journal back turns chen from in time to missing,
  // and his reminder is open again.
  await ask(chen, 'journalDelete', { journal_id })
  expect(await asked(chen)).toEqual([0])
  expect([await newest(), await own()]).toEqual([
    ['3月11日', [], ['王子轩', '陈思雨'].toSorted()],
    [0, 1, 0],
  ])
})

it('shows its recipients what came to them, and who is missing', async () => {
  const { change, house, head, chen, wang, write, newest } = await open()
  const reader = house.as(5)
  await write(chen, '只给林晓峰')
  await change({ recipient_staff_id: `${head.staff_id},${reader.staff_id}` })
  // Chen's journal went to head alone. The reader doesn't see it among what came in time, but chen
  // isn't shown as missing either, since he did write.
  expect(await newest(reader, 3)).toEqual(['3月11日', [], ['王子轩']])
  await write(wang, '两位都收到', { recipient_staff_id: `${head.staff_id},${reader.staff_id}` })
  expect(await newest(reader, 3)).toEqual(['3月11日', ['王子轩'], []])
})

it('tells open windows when the next day begins', async () => {
  const { at, head, newest } = await open()
  await newest()
  at('12 00:00')
  // The push may arrive a little after the clock has moved, so it is waited for.
  await expect
    .poll(() => head.pushed)
    .toContainEqual(expect.objectContaining({ of: expect.arrayContaining(['1001/journals']) as string[] }))
})

it('keeps what was written under a question that isn’t asked any more', async () => {
  const { change, chen, wang, write, sheet } = await open()
  await write(chen, '旧题的回答')
  await change({ form: JSON.stringify([{ key: 'new', name: '计划', type: 2 }]) })
  await write(wang, '', { form: [{ key: 'new', name: '计划', type: 2, value: '新题的回答' }] })
  // Both sides are sorted, header included, so the order of the lines isn't checked, while that of
  // the columns is.
  expect((await sheet()).toSorted()).toEqual(
    [
      ['提交人', '计划', '成果'],
      ['王子轩', '新题的回答'],
      ['陈思雨', '', '旧题的回答'],
    ].toSorted(),
  )
})

it('knows the past of an older state by its present rules, for nobody before his first day', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-journals-'))
  // Runs also when an expectation fails, so the directory doesn't stay behind.
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openTestHouse({ data })
  const { clock, db } = before.service
  const to = (time: string) => clock.set(Date.parse(`2026-03-${time}:00`))
  to('04T09:00')
  const { chen, wang, write, journal_setting_id } = await openJournals(DAILY, before)
  for (const time of ['05T17:00', '07T11:00', '09T20:00']) {
    to(time)
    await write(chen, time)
  }
  db.prepare("UPDATE staff SET entered = '2026-03-06' WHERE staff_id = ?").run(wang.staff_id)
  // Puts the data back to a state without stretches. The tables and the notes on which schema
  // steps have run must go together: if the notes stayed, opening the house again would not build
  // the stretches anew.
  db.exec(`DROP TABLE journal_cycles; DROP TABLE journal_writers; DROP INDEX journals_for; DROP INDEX journals_latest;
    ALTER TABLE journals DROP COLUMN cycle_id;
    UPDATE schema_steps SET seen = seen - 4 WHERE module = 'journals';
    DELETE FROM schema_steps WHERE module = 'journal stretches'`)
  before.close()

  const house = openTestHouse({ data })
  const query = { journal_setting_id }
  const cycles = (await house.as(2).get(path('getJournalReceiveTimeList'), query)).data as Row[]
  // Chen wrote on the 5th in time, on Saturday the 7th of his own accord and on the 9th at 20:00,
  // which is late; so the 9th shows nobody in time and only wang missing. Wang's first day is the
  // 6th, which is why the 4th and 5th don't count him. Sunday the 8th is left out.
  expect(cycles.map(({ time, submit, answer }) => [time, submit, answer])).toEqual([
    ['3月11日', 0, 2],
    ['3月10日', 0, 2],
    ['3月9日', 0, 1],
    ['3月7日', 1, 0],
    ['3月6日', 0, 2],
    ['3月5日', 1, 0],
    ['3月4日', 0, 1],
  ])
  house.close()
})
