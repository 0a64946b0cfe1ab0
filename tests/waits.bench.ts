/*
 * Measures how long a trivial request can be held up while the service is busy with something
 * large. Two companies are set up, each with a service of its own, three months of journals and a
 * roster, and each hands back a function that measures one round. A round runs the works one after
 * another, then restarts the service after a time off, while a second thread keeps asking for the
 * health page. The works really change the data, so later works and rounds build on what earlier
 * ones left.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import Database from 'better-sqlite3'
import ExcelJS from 'exceljs'
import { people, type Phone, Service } from './client.ts'
import { inTurns } from './in-turns.ts'
import { planEverybody } from './rosters.bench.ts'

/** How long others wait for an answer while one person asks for much, in a large company beside a small one. */

const ROUNDS = 3
const rosters = 'desktop/customer.CustomerShiftRecord'
const excel = 'desktop/excel.Excel'
/** Who works here attends where most people do. */
const GOING = ['产品设计部', '人力资源部']

/** Who asks: everybody is planned in the group. */
interface Asking {
  personnel: Phone
  boss: Phone
  attendance_group_id: number
  /**
   * Year and month without a dash, such as 203005.
   */
  month: string
}
/**
 * The names become the names of the results, and the works run in the order written here.
 */
const works: Record<string, (asking: Asking) => Promise<unknown>> = {
  // An idle second, to compare the others with.
  nothing: () => pause(1000),
  'a month of attendance, exported': ({ personnel }) =>
    personnel.get('desktop/excel.CustomerExcel/exportMonthlyReport'),
  'the punches of a month': ({ personnel }) =>
    personnel.get('desktop/customer.CustomerAttendanceStatistics/clockDetailList'),
  "a group's roster of a month": ({ personnel, attendance_group_id, month }) =>
    personnel.get(`${rosters}/edit`, { attendance_group_id, month, page: 1, limit: 15 }),
  'everybody follows a cycle': async ({ personnel, attendance_group_id, month }) => {
    // The answer supplies both the people and the cycles; a group without any cycle makes this
    // work fail.
    const { rank_auto_list: cycles, customer_staff_infos: staff } = await personnel.get<{
      rank_auto_list: { shift_cycle_id: number }[]
      customer_staff_infos: { staff_id: number }[]
    }>(`${rosters}/edit`, { attendance_group_id, month, page: 1, limit: 15 })
    await personnel.post(`${rosters}/batchSetStaffCycleAutoShift`, {
      attendance_group_id,
      staff_ids: staff.map(({ staff_id }) => staff_id),
      shift_cycle_id: cycles[0]!.shift_cycle_id,
      start_date: personnel.service.day(),
    })
  },
  'a roster of a month, exported, changed and imported': async ({
    personnel,
    attendance_group_id,
    month,
  }) => {
    const group = { attendance_group_id, month }
    const { url } = await personnel.get<{ url: string }>(`${excel}/exportCustomerShiftRecord`, group)
    const book = new ExcelJS.Workbook()
    await book.xlsx.load(await (await fetch(url)).arrayBuffer())
    const [sheet] = book.worksheets
    const titles = sheet!.getRow(1).values as string[]
    // ExcelJS counts rows and columns from 1 and leaves index 0 of the values empty, so the index
    // found among the titles is already the column number. The last title that is a date gives the
    // last day of the roster.
    const last = sheet!.getColumn(titles.findLastIndex((title) => /^\d{4}-\d\d-\d\d$/.test(title)))
    const was = last.values[2]
    // The first person, in row 2, decides for everybody: 休 there empties the column, anything else
    // fills it with 休. Either way the import has a change to make, in later rounds too. Row 1
    // keeps its titles.
    last.eachCell((cell, row) => void (row > 1 && (cell.value = was === '休' ? '' : '休')))
    const form = workbook(await book.xlsx.writeBuffer())
    // The import needs the same group and month as the export, here as text since a form holds no
    // numbers.
    for (const [name, value] of Object.entries(group)) form.set(name, String(value))
    await personnel.post(`${excel}/importCustomerShiftRecord`, form)
  },
  'the roster, exported': ({ personnel }) =>
    personnel.post('desktop/hr.Staff/list', {
      is_export: 1,
      field: 'code,real_name,mobile,depart_ame,entry_time',
    }),
  'birthdays, exported': ({ personnel }) => personnel.post('desktop/hr.StaffCare/birthList'),
  'all contracts, exported and imported again': async ({ personnel }) => {
    const { url } = await personnel.get<{ url: string }>(`${excel}/exportSignedContractData`)
    await personnel.post(
      `${excel}/batchSignedContractDimission`,
      workbook(await (await fetch(url)).arrayBuffer()),
    )
  },
  '1,000 people moved': async ({ personnel }) => {
    const staff = 'desktop/hr.Staff'
    const { list } = await personnel.post<{ list: { data: { staff_id: number; depart_id: number }[] } }>(
      `${staff}/list`,
      { page_size: 1000 },
    )
    // If the first person listed is in 产品设计部, the whole list goes to 人力资源部; with the same person
    // first in the next round, it goes back. Moving people to where they already are would measure
    // little.
    const { depart_list: departments } = await personnel.get<{
      depart_list: { depart_id: number; depart_name: string }[]
    }>(`${staff}/dropDown`)
    // Elsewhere than the last time, and still in the group that is measured.
    const { depart_id } = departments.find(
      (one) => GOING.includes(one.depart_name) && one.depart_id !== list.data[0]!.depart_id,
    )!
    const staff_id = list.data.map((one) => one.staff_id)
    await personnel.post(`${staff}/batchUpdateDepart`, { staff_id, depart_id })
  },
  'who has written journals for three months': async ({ boss }) => {
    const journals = 'desktop/journal.Journal'
    const all = await boss.get<{ journal_setting_id: number }[]>(`${journals}/statistics`, { type: 2 })
    const { journal_setting_id } = all[0]!
    const days = await boss.get<{ submit: number }[]>(`${journals}/getJournalReceiveTimeList`, {
      journal_setting_id,
    })
    // Fewer than 30 days with journals would mean that the work had next to nothing to count and
    // its time said nothing.
    if (days.filter(({ submit }) => submit).length < 30) throw new Error('There are no journals to count')
  },
  "everybody's answers to a questionnaire": async ({ personnel }) => {
    const forms = 'desktop/questionnaire.Questionnaire'
    const { data } = await personnel.post<{ data: { questionnaire_list_id: number; status: number }[] }>(
      `${forms}/MyCreateList`,
    )
    const { questionnaire_list_id } = data.find(({ status }) => status === 1)!
    await personnel.get(`${forms}/answerStat`, { questionnaire_list_id, type: 'right' })
    // The statistics and the export count as one work, so the longest wait may come from either.
    await personnel.get(`${forms}/exportAnswer`, { questionnaire_list_id })
  },
}
/** What is made up for after the service was off: for how many days, and how long that takes at most. */
const absences = { 'after an hour off': [1 / 24, 5_000], 'after four weeks off': [28, 30_000] } as const

function workbook(content: BlobPart) {
  const form = new FormData()
  form.set('file', new Blob([content]), '表格.xlsx')
  return form
}

/**
 * Journals of everybody for three months, and everybody's answers to the questionnaire that some have answered. The days
 * for which journals were due are worked out when the service starts, as after its first update that knew them.
 */
async function fill(service: Service) {
  // The tables are changed behind the service's back, so it must be off until the database is
  // closed again.
  await service.stop()
  const db = new Database(join(service.folder, 'service.db'))
  // The templates become as old as the first journals added below.
  db.prepare('UPDATE journal_templates SET create_time = ?').run(`${service.day(-92)} 09:00:00`)
  // Both ends are included: from 92 days ago to yesterday makes 92 days. Each day is paired with
  // each person and each template of type 1 in that person's company, so 3,000 people with one
  // such template get 276,000 journals.
  db.prepare(
    `WITH RECURSIVE days (day) AS (SELECT ? UNION ALL SELECT date(day, '+1 day') FROM days WHERE day < ?)
     INSERT INTO journals (journal_setting_id, customer_id, staff_id, form, is_release, reservation_release_time,
       release_status, create_time, release_time)
     SELECT t.id, customer_id, staff_id, '[]', 1, '', 1, day || ' 18:00:00', day || ' 18:00:00'
     FROM days JOIN staff JOIN journal_templates t USING (customer_id) WHERE data ->> 'type' = 1`,
  ).run(service.day(-92), service.day(-1))
  // Without its row in schema_steps the step counts as not done, and the next start works the days
  // out again. One existing answer serves as the pattern for everybody in the company of its
  // questionnaire; with no answer to copy, none are added.
  db.exec(
    `DELETE FROM journal_cycles;
     DELETE FROM journal_writers;
     DELETE FROM schema_steps WHERE module = 'journal stretches';
     INSERT INTO questionnaire_answers (questionnaire_list_id, staff_id, answers, entry_time, submission_time)
     SELECT questionnaire_list_id, s.staff_id, answers, entry_time, submission_time
     FROM (SELECT * FROM questionnaire_answers LIMIT 1) JOIN questionnaires USING (questionnaire_list_id)
       JOIN staff s USING (customer_id)`,
  )
  db.close()
  await service.start()
}

/** Asks from a thread of its own: what this one does with workbooks keeps nobody waiting. */
const ASKER = `
const { parentPort, workerData } = require('node:worker_threads')
let isDone = false
parentPort.once('message', () => (isDone = true))
async function ask() {
  let longest = 0
  while (!isDone) {
    const start = performance.now()
    await (await fetch(workerData)).text()
    longest = Math.max(longest, performance.now() - start)
  }
  parentPort.postMessage(longest)
}
ask()`

/** The longest that a call took which needs nothing, in milliseconds. */
async function longestWait({ origin }: Service, work: () => Promise<unknown>) {
  // The script is plain text run as CommonJS, so it needs no file of its own and can use require.
  const asker = new Worker(ASKER, { eval: true, workerData: `${origin}/health` })
  await work()
  // The thread looks at its flag between two requests. One still under way is finished and
  // counted, so a wait that outlasts the work isn't lost.
  asker.postMessage('done')
  // The answer can't arrive before this listener is there, as both lines run without giving up the
  // thread in between.
  const [longest] = (await once(asker, 'message')) as [number]
  return longest
}

async function company(size: number) {
  const service = await Service.start('--people', String(size))
  await fill(service)
  const [personnel, boss] = await Promise.all(
    [people.personnel, people.boss].map((one) => service.phone(one)),
  )
  const attendance_group_id = await planEverybody(personnel!, 0)
  // Filling and planning are done once, outside the rounds; only what follows is repeated.
  return async () => {
    // Taken anew in each round from the service's own day: 2030-05-02 becomes 203005.
    const month = service.day().slice(0, 7).replace('-', '')
    const waits: Record<string, number> = {}
    for (const [name, work] of Object.entries(works))
      waits[`${name}, ms`] = await longestWait(service, () =>
        work({ personnel: personnel!, boss: boss!, attendance_group_id, month }),
      )
    // These come last since they restart the service. Asking begins once startAfter has returned
    // and goes on for the fixed time, whether or not the catching up takes that long.
    for (const [name, [days, ms]] of Object.entries(absences)) {
      await service.startAfter(days)
      waits[`${name}, ms`] = await longestWait(service, () => pause(ms))
    }
    return waits
  }
}

export default async function measure() {
  // The companies are set up one after the other, and both are ready before the first round
  // begins.
  return inTurns(ROUNDS, { '3,000 people': await company(3000), '50 people': await company(50) })
}
