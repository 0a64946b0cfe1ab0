// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { newCardRule, sentCardRule } from '@/attendance/rules/card-rule.ts'
import { newMode } from '@/attendance/rules/overtime.ts'
import { newShift, sentShift } from '@/attendance/shift/shift.ts'
import * as attendance from '@/attendance/api.ts'
import * as balances from '@/attendance/balances/api.ts'
import * as groups from '@/attendance/groups/api.ts'
import * as approval from '@/approval/api.ts'
import * as approvalDetail from '@/approval/detail/api.ts'
import * as chat from '@/chat/api.ts'
import * as people from '@/core/api/people.ts'
import type { ServiceReply } from '@/core/http.ts'
import * as care from '@/hr/care/api.ts'
import * as changes from '@/hr/changes/api.ts'
import * as contracts from '@/hr/contracts/api.ts'
import * as entry from '@/hr/entry/api.ts'
import * as staffFile from '@/hr/file/api.ts'
import * as leaving from '@/hr/leaving/api.ts'
import * as pay from '@/hr/pay/api.ts'
import * as roster from '@/hr/roster/api.ts'
import * as signing from '@/hr/signing/api.ts'
import * as journal from '@/journal/api.ts'
import * as questionnaire from '@/questionnaire/api.ts'
import * as workbench from '@/workbench/api.ts'
import type { Reply } from '../service/reply.ts'
import { openTestHouse } from '../service/testing.ts'

/** The client's calls reach the service; with `isCut` their answers get lost. */
const house = openTestHouse()
/**
 * Shared by the stubbed `fetch` and the tests. `who` is the person in whose name the next calls
 * are made, and `last` keeps the service's answer even when the client doesn't get it.
 */
const line = { who: house.as(1), isCut: false, last: undefined as Reply | undefined }
// Only the transport is replaced: the client's own API functions run as they are, and their
// requests are handed to the service within this process.
vi.stubGlobal(
  'fetch',
  async (address: string, { method, body }: { method: string; body?: string | FormData }) => {
    const { pathname, searchParams } = new URL(address)
    const parts = body instanceof FormData ? [...body] : []
    // Files keep their field, name and type, but go on with the four bytes `%PDF` in place of
    // their content.
    const files = parts.flatMap(([field, file]) =>
      typeof file === 'string' ? [] : { field, name: file.name, type: file.type, bytes: Buffer.from('%PDF') },
    )
    // A form gives its text fields. Without one the query counts, so `?page=1&limit=10` becomes `{
    // page: '1', limit: '10' }`, with strings as values. A field that occurs twice keeps its last
    // value.
    const fields = parts.length ? parts.filter(([, value]) => typeof value === 'string') : searchParams
    const input = (typeof body === 'string' ? JSON.parse(body) : Object.fromEntries(fields)) as object
    // Anything but GET goes out as a post, also a call that names no method.
    const reply = await line.who[method === 'GET' ? 'get' : 'post'](pathname, input, files)
    line.last = reply
    // By now the service has done its work and `last` is set, so just the answer is lost. The
    // client sees the `TypeError` that `fetch` throws when a connection breaks.
    if (line.isCut) throw new TypeError('Failed to fetch')
    return new Response(JSON.stringify(reply))
  },
)

/** How many rows each table has. */
function rows() {
  const { db } = house.service
  // `answered_calls` is left out, so a row added there doesn't count as something made. `pluck`
  // returns the first column instead of row objects.
  const names = db
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'answered_calls'")
    .pluck()
    .all()
  // A table name can't be bound as a parameter in SQL, so it is put into the text in quotes. The
  // result maps names to counts, such as `{ a: 3, b: 0 }`, and two such results can be compared
  // directly.
  return Object.fromEntries(
    names.map((name) => [name, db.prepare<[], number>(`SELECT count(*) FROM "${name}"`).pluck().get()]),
  )
}

const staff = (ending: number) => house.people.staff(house.as(ending).staff_id)!
const id = (ending: number) => staff(ending).staff_id
/**
 * `join()` without an argument puts commas between the ids, so `accounts(4, 11)` gives both in one
 * string.
 */
const accounts = (...endings: number[]) => endings.map((one) => house.as(one).staff_account_id).join()
/**
 * The days rise, so a period from SOON to LATER never runs backwards.
 */
const [TODAY, SOON, LATER] = ['2026-03-11', '2026-03-20', '2026-04-19']

const trip = (day: string) => ({ start_time: `${day} 09:00`, end_time: `${day} 18:00`, remarks: '巡检' })
const hire = (mobile: string) => ({ real_name: '江晚晴', mobile, expect_entry_date: SOON }) as never
const newTemplate = () => ({
  ...{ name: '周报', sub_name: '每周一次', type: 2, end_time_type: 1, end_time_day: 5, end_time: '18:00' },
  ...{ form: JSON.stringify([{ key: '', name: '成果', type: 2 }]), journal_setting_id: '' },
  written_by_staff_id: `${id(3)},${id(5)}`,
})
/**
 * Asks as whoever `line.who` is at that moment and takes the first template listed, so there has
 * to be at least one.
 */
const template = async () => (await journal.fetchJournalList({})).data.list[0]!
const newJournal = async () => ({
  journal_setting_id: (await template()).journal_setting_id,
  ...{ recipient_staff_id: String(id(2)), form: '[]', is_release: 1, reservation_release_time: '' },
})
/** The question of a new questionnaire. */
async function question() {
  // The random number differs at each call, so two questionnaires made here never send the same
  // form, though everything else in it is equal.
  const form = { title: '满意度', describe: '', banner: '', call_number: crypto.randomUUID() }
  const { questionnaire_list_id } = (await questionnaire.saveQuestionnaireBasics(form)).data
  // The questionnaire exists by now, but its question is merely described. Callers that need it
  // saved pass it to `batchSetProblems`.
  return {
    ...{ questionnaire_list_id, questionnaire_problem_id: '', questionnaire_problem_name: '感受' },
    ...{ questionnaire_type: 3, questionnaire_problem_item: '', questionnaire_problem_sort: 1 },
  }
}

/**
 * With `never` as its parameter, functions that take quite different bodies all fit this type. The
 * price is that the filled-in value has to be cast before it is sent.
 */
type Send = (body: never) => Promise<ServiceReply<unknown>>
/** What a button makes: the call behind it, and what has been filled in when it is pressed. */
type Made = Record<string, [send: Send, fill: () => unknown]>

/**
 * These run as the person with ending 3. A `fill` may call the service to prepare something, such
 * as the request that is commented on, because rows are first counted after it.
 */
const byEmployee: Made = {
  'a to-do': [workbench.addAgencyMatters, () => ({ content: '买票', date: `${SOON} 09:00:00` })],
  'a phrase': [chat.reply_word_add, () => ({ content: '马上到' })],
  'a friend request': [people.add_friend, () => ({ friend_uid: accounts(6), apply_msg: '您好' })],
  'a group': [
    chat.getCreate,
    () => ({ name: '羽毛球', join_method: 1, top_status: 0, uids: accounts(4, 11), depart_ids: '' }),
  ],
  'a request': [approval.sendOutApproval, () => trip(SOON)],
  'a comment on a request': [
    approvalDetail.discussApproval,
    async () => ({
      ...{ content: '请尽快', filelist: '[]', file_new_list: '[]', addrs: '', lon_lat: '', is_promoter: 1 },
      ...(await approval.sendOutApproval(trip(LATER))).data,
    }),
  ],
  'a journal': [journal.submitJournal, newJournal],
  'a comment on a journal': [
    journal.discussJournal,
    async () => {
      // There must be a journal to comment on. Its id is then taken from the list of journals.
      await journal.submitJournal(await newJournal())
      const { list } = (await journal.findJournals({ page: 1, limit: 10, is_day_group: 0, type: 2 })).data
      return { journal_id: list[0]!.journal_id, content: '收到' }
    },
  ],
  'an answer': [
    (answer: object) =>
      questionnaire.submitQuestionnaireAnswer({ ...answer, submission_time: String(performance.now()) }),
    async () => {
      // Ending 5 makes and releases the questionnaire, and ending 3 answers it. `who` has to be
      // set back before the end, because the answer is sent in the name of whoever stands there.
      line.who = house.as(5)
      const asked = await question()
      const { questionnaire_list_id } = asked
      // The answer is built on the question as the service returned it, not on the one described
      // by `question`.
      const [problem] = (await questionnaire.batchSetProblems({ data: [asked] })).data
      await questionnaire.releaseQuestionnaire({ questionnaire_list_id, range: 2, staff_ids: String(id(3)) })
      line.who = house.as(3)
      // The time of submission isn't part of this: the function above adds it at each press, so
      // two presses differ in it and in nothing else.
      return {
        questionnaire_list_id,
        answer: JSON.stringify([{ ...problem, answer: '很好' }]),
        entry_time: '',
      }
    },
  ],
}

/**
 * These run as the person with ending 5. Ids that the service hands out, such as those of groups,
 * templates and companies, are asked for in `fill` and not written down here.
 */
const byPersonnel: Made = {
  'a shift': [
    attendance.addShift,
    () => {
      const { depart_id } = staff(3)
      // Starts from the client's own empty shift and passes through `sentShift`, so the body has
      // the shape that the client itself would send.
      return sentShift({ ...newShift(), shift_name: '夜班', shift_type: '值守', depart_id })
    },
  ],
  'an overtime rule': [
    attendance.addOvertimeRule,
    () => ({ overtime_name: '销售加班', suit_range: '', value: JSON.stringify([1, 2, 3].map(newMode)) }),
  ],
  'a rule for missed punches': [
    attendance.addCardReplacementRule,
    () => sentCardRule({ ...newCardRule(), card_replacement_name: '销售补卡' }),
  ],
  'an attendance group': [
    groups.addAttendanceGroup,
    async () => {
      // The new group takes over the settings of the first existing one. `members` and the name
      // are spread after `info`, so they replace what the old group had.
      const { attendance_group_id } = (await groups.fetchAttendanceGroupList({ type: 1 })).data.data[0]!
      const { info } = (await groups.fetchAttendanceGroupEditForm({ attendance_group_id })).data
      const members = { join_attendance_personnel: String(id(22)), attendance_head: String(id(2)) }
      return { ...info, ...members, attendance_group_name: '新组', effect_type: '' }
    },
  ],
  'a place to clock in': [
    groups.addClockInModeSetting,
    () => ({
      ...{ clock_in_name: '仓库', clock_in_city: '江州市', clock_in_address: '河口路1号' },
      ...{ clock_in_value: '120.5,31.2', clock_in_range: 300 },
    }),
  ],
  'a leave grant': [
    balances.addStaffVacationBalance,
    async () => ({
      ...{ balance_type: '1', issued_quantity: 1, reason: '加班', end_date: '', start_date: SOON },
      vacation_setting_id: (await balances.fetchOpenBalanceVacationList()).data[0]!.vacation_setting_id,
      staff_id: id(3),
    }),
  ],
  'a template of journals': [journal.addJournal, newTemplate],
  'a copy of a template': [
    journal.copyJournalTemplate,
    async () => ({ journal_setting_id: (await template()).journal_setting_id }),
  ],
  'a questionnaire': [
    questionnaire.saveQuestionnaireBasics,
    () => ({ title: '午餐', describe: '', banner: '' }),
  ],
  'the questions of a questionnaire': [
    questionnaire.batchSetProblems,
    async () => ({ data: [await question()] }),
  ],
  'a copy of a questionnaire': [
    questionnaire.copyQuestionnaire,
    async () => ({ questionnaire_list_id: (await question()).questionnaire_list_id }),
  ],
  'an employee': [
    roster.addStaff,
    () => ({
      ...{ real_name: '叶知秋', mobile: '13900000001', id_card: '320599200001010017', entry_time: TODAY },
      ...{ probation_type: 72, to_formal_time: LATER, employee_type: 45, employee_status: 52 },
      depart_id: staff(3).depart_id,
    }),
  ],
  'a duty': [staffFile.addStaffJobWork, () => ({ staff_id: id(3), duty: '前端' })],
  'a former job': [
    staffFile.addToStaff,
    () => ({ method: 5, staff_id: id(3), work_unit: '海风科技', start_date: '2018-01-01' }),
  ],
  'a certificate': [staffFile.addStaffContinueEducation, () => ({ staff_id: id(3), cert_name: '项目管理' })],
  'a punishment': [
    staffFile.addStaffRewardPunishment,
    () => ({ staff_id: id(3), category_type: 2, category_id: 4, time: TODAY, content: '迟到三次' }),
  ],
  'a contracting company': [entry.addContractCompany, () => ({ company_name: '远帆分公司' })],
  'a contract with a file': [
    staffFile.addStaffContract,
    async () => ({
      ...{ staff_id: id(3), contract_no: 'HT-9', contract_type: 101, contract_period: 112 },
      ...{ start_date: SOON, end_date: LATER, contract_signing_date: '' },
      customer_contract_company_id: (await staffFile.fetchStaffContractAddForm()).data
        .contract_company_list![0]!.customer_contract_company_id,
      contract_annex: [{ name: '合同.pdf', file: new File(['%PDF'], '合同.pdf') }],
    }),
  ],
  'a paper contract': [
    contracts.createContract,
    () => ({ staff_id: id(4), contract_type: 101, start_date: TODAY }),
  ],
  'a contract to be signed': [
    signing.fillKeys,
    async () => {
      const { template_id } = (await signing.fetchContractTemplateList({} as never)).data.info.data[0]!
      // `keys` is split off because it goes back in another form: as JSON text with a value for
      // each key. Keys a and b become `{"a":"甲","b":"甲"}`, while the rest is returned as it came.
      const { keys, ...known } = (await signing.fetchContractFillKeys({ template_id })).data
      return {
        ...{ ...known, template_id, staff_id: id(11) },
        ...{ contract_start_time: SOON, contract_end_time: LATER },
        keys: JSON.stringify(Object.fromEntries(keys.map(({ key }) => [key, '甲']))),
      }
    },
  ],
  'a candidate': [entry.addStaffEmployee, () => hire('13911112222')],
  'a first day': [
    entry.submitInduction,
    async () => ({
      ...((await entry.addStaffEmployee(hire('13911112223'))).data as object),
      ...{ entry_time: TODAY, depart_id: staff(3).depart_id, approval_status: 0 },
    }),
  ],
  'a transfer': [
    changes.handleAbnormal,
    () => ({
      ...{ staff_id: id(27), abnormal_type: 81, change_department: staff(3).depart_id },
      ...{ date: SOON, is_sync: 0, approval_status: 0 },
    }),
  ],
  'a resignation': [
    leaving.handleDimission,
    () => ({
      ...{ staff_id: id(26), expect_dimission_date: LATER, dimission_reason: 241 },
      ...{ apply_date: TODAY, salary_settlement_date: LATER },
    }),
  ],
  'a template of salaries': [
    pay.addConfirmTemplate,
    async () => {
      const { template_item_list } = (await pay.fetchAddConfirmTemplateForm()).data
      // All items on offer are marked as chosen and sent as one JSON string, not as a list.
      const template_item = JSON.stringify(template_item_list.map((one) => ({ ...one, check: 1 })))
      return { template_name: '实习薪资', template_item }
    },
  ],
  'a greeting': [
    care.sendCareMsg,
    async () => ({
      ...{ staff_ids: [id(11)], care_type: 1, send_type: 1, release_type: 1 },
      template_id: (await care.fetchTemplateContent({ care_type: 1, is_msg: 2 })).data![0]!.template_id,
    }),
  ],
}

/**
 * `at` is 0 for the employee's calls and 1 for those of personnel, which picks ending 3 or 5. The
 * first case is thus `{ what: 'a to-do', ending: 3, ... }`.
 */
const made = [byEmployee, byPersonnel].flatMap((all, at) =>
  Object.entries(all).map(([what, [send, fill]]) => ({ what, ending: [3, 5][at]!, send, fill })),
)
// All cases use the same house, so what earlier ones made is still there. Counts are therefore
// compared within one case and never with fixed numbers.
it.each(made)(
  'makes $what once, though its answer gets lost and the button is pressed again',
  async (one) => {
    line.who = house.as(one.ending)
    // Filled in once, and the same object is sent both times. Filling in again could prepare
    // further rows and make the second press a different one.
    const filled = (await one.fill()) as never
    // Counted after filling in, so that what was prepared isn't taken for the result of the press.
    const before = rows()
    line.isCut = true
    await expect(one.send(filled)).rejects.toThrow()
    line.isCut = false
    // The press failed for the client, but the service must have accepted it. Without this check a
    // refused call would look just like a lost answer.
    expect(line.last).toMatchObject({ code: 200 })
    const after = rows()
    // The first press has to have added or removed rows; otherwise a call that does nothing would
    // pass the last comparison.
    expect(after).not.toEqual(before)
    // The second press has to succeed as well: being told that the thing already exists would not
    // do.
    expect(await one.send(filled)).toMatchObject({ code: 200 })
    // Compared with the counts after the first press: if the service carried out the call again, a
    // table would have grown.
    expect(rows()).toEqual(after)
  },
)
