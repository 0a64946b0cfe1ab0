/*
 * Serves the routes that show how far journals are written, asks those who are missing, and makes
 * a workbook of what was written. A route first gets its template, by `one` or by `own`, which
 * refuses whoever isn't the owner, and then hands it to `statistics` together with the caller,
 * whose rights narrow the result there. The export reads the journals in several passes and builds
 * the file in a function that it gives to `files.made`.
 */
import { refuse } from '../frame.ts'
import { bitByBit } from '../ground/bit-by-bit.ts'
import { monthDay } from '../ground/days.ts'
import { type SheetColumn, sheetOf, writeBook } from '../ground/workbooks.ts'
import type { House } from '../house.ts'
import { num, orNum, orText } from '../input.ts'
import type { Dues } from './dues.ts'
import { textOf } from './fields.ts'
import { BASE, type Journal, type Journals, Role } from './journals.ts'
import type { JournalReminders } from './reminders.ts'
import type { Statistics } from './statistics.ts'
import type { Templates } from './templates.ts'

/**
 * A text of ten characters is a bare day, so '2024-05-31' becomes '2024-05-31 23:59:59' and takes
 * in the whole day. Other lengths, the empty text too, pass as they are.
 */
const lastMoment = (time: string) => (time.length === 10 ? `${time} 23:59:59` : time)

/** Who is late, and who isn't; and all that was written, as a workbook. */
export function statisticsCalls(
  { service, people, files }: House,
  {
    templates,
    journals,
    statistics,
    dues,
    reminders,
  }: {
    templates: Templates
    journals: Journals
    statistics: Statistics
    dues: Dues
    reminders: JournalReminders
  },
) {
  const { get, post } = service
  const one = { journal_setting_id: num }

  get(`${BASE}/statistics`, { type: num }, (me, { type }) => {
    const staff = people.staff(me.staff_id)!
    if (type === 2) return templates.managed(me).map((one) => statistics.card(me, one))
    if (type === 3)
      return templates
        .readBy(me, journals.templatesOf(me, Role.recipient))
        .map((one) => statistics.card(me, one))
    // Whoever is exempt from a template doesn't get its card here, though he could write on it.
    // Default ones stay whatever `mustWrite` says. The `true` makes the card count his own record
    // instead of the newest stretch.
    return templates
      .writable(me)
      .filter((found) => found.is_default || templates.mustWrite(found, staff))
      .map((found) => statistics.card(me, found, true))
  })
  get(`${BASE}/getJournalReceiveTimeList`, { ...one, end_time: orText() }, (me, { journal_setting_id: id }) =>
    statistics.cycles(me, templates.one(me, id)),
  )
  const cycle = { ...one, end_time: orText() }
  // The end is first looked for as the exact end of a stretch; failing that, the first stretch
  // that began by then is taken.
  post(`${BASE}/statisticsByTimeCycleJournalId`, cycle, (me, { journal_setting_id: id, end_time }) =>
    statistics.people(me, templates.own(me, id), lastMoment(end_time)),
  )
  get(`${BASE}/journalCycleStaffList`, cycle, (me, { journal_setting_id: id, end_time }) =>
    statistics.people(me, templates.one(me, id), lastMoment(end_time)),
  )
  post(`${BASE}/sendFillNotification`, one, (me, { journal_setting_id: id }) => {
    const found = templates.own(me, id)
    if (found.status !== 1) refuse('该模板已停用')
    // A truthy answer ends the call. Otherwise `firstDay` decides which reason is given: a day
    // means that writing starts then, none that nobody is missing.
    if (reminders.askMissing(found, me.customer_id)) return
    const first = dues.firstDay(found)
    refuse(first ? `该日志从${monthDay(first)}起填写，届时再提醒` : '没有未提交的人，无需提醒')
  })
  post(
    `${BASE}/exportJournal`,
    { ...one, start_time: orText(), end_time: orText(), export_type: orNum() },
    (me, { journal_setting_id: id, start_time, end_time, export_type }) => {
      // With type 2 somebody who isn't the owner gets through; `readerOf` then gives his staff_id,
      // which limits the rows to what he received. For the owner it is undefined.
      const found = export_type === 2 ? templates.one(me, id) : templates.own(me, id)
      const reader = statistics.readerOf(me, found)
      // A function, because an iterator is used up by reading: the test for emptiness, the
      // collecting of fields and the sheet each start afresh.
      const rows = () => journals.writtenOn(id, { from: start_time, to: lastMoment(end_time) }, reader)
      if (rows().next().done) refuse('暂无可导出的日志')
      return files.made(me, async () => {
        // Today's form goes in first, so its fields lead the columns and keep their present names.
        // A key met only in older journals is added behind them.
        const fields = new Map(found.form.map(({ key, name }) => [key, name]))
        // What has been asked before stands behind what is asked now.
        await bitByBit(rows(), (some) => {
          for (const { key, name } of some.flatMap(({ form }) => form))
            if (!fields.has(key)) fields.set(key, name)
        })
        const columns: SheetColumn<Journal>[] = [
          { title: '提交人', value: ({ staff_id }) => people.staff(staff_id)?.real_name },
          { title: '部门', value: ({ staff_id }) => people.staff(staff_id)?.depart_name },
          { title: '提交时间', value: ({ release_time }) => release_time, width: 20 },
          ...[...fields].map(([wanted, title]) => ({
            title,
            // Answers are matched by key, not by title, so a renamed field stays in one column. A
            // journal without that field leaves the cell undefined.
            value: ({ form }: Journal) => {
              const answer = form.find(({ key }) => key === wanted)
              return answer && textOf(answer)
            },
            width: 30,
          })),
        ]
        return writeBook(found.name, [sheetOf({ name: found.name, columns, rows: rows() })])
      })
    },
  )
}
