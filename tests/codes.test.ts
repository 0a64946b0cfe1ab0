// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import * as approvalKinds from '@/approval/kinds.ts'
import { LeaveUnit } from '@/approval/requests/leave.ts'
import { ShiftChangeKind } from '@/approval/requests/shift-change.ts'
import { ApprovalStatus } from '@/approval/status.ts'
import { DecidedBy, WAYS } from '@/approval/template/steps.ts'
import { ApprovedBy } from '@/approval/types.ts'
import * as adjust from '@/attendance/abnormal/adjust.ts'
import { BalanceType } from '@/attendance/balances/api.ts'
import * as plans from '@/attendance/groups/time/plans.ts'
import * as lines from '@/attendance/lines/day.ts'
import { Whom } from '@/attendance/results/scope.ts'
import { DayType } from '@/attendance/roster/month.ts'
import { ShiftDay } from '@/attendance/shift/shift.ts'
import { bulletinKinds as bulletins } from '@/bulletins/kinds.ts'
import { JoinState } from '@/chat/groups/qr-card.ts'
import { CardType } from '@/chat/types.ts'
import { MessageType } from '@/chat/types.ts'
import { personName as nameInPages } from '@/core/checks.ts'
import { LONGEST_TEXT } from '@/core/lengths.ts'
import { ClientNotice, NoticeType } from '@/core/socket-event.ts'
import { ContractStatus } from '@/hr/file/contract.ts'
import { ID_DOCUMENTS } from '@/hr/id-documents.ts'
import * as signing from '@/hr/signing/tasks.ts'
import * as cycles from '@/journal/cycle.ts'
import { JournalFieldType } from '@/journal/kinds.ts'
import { StaffStatus } from '@/kit/form/hr-options.ts'
import { noticeKinds as notices } from '@/notices/kinds.ts'
import * as questions from '@/questionnaire/kinds.ts'
import * as approvals from '../service/approval/codes.ts'
import * as approvalTemplates from '../service/approval/templates.ts'
import * as groupPlans from '../service/attendance/groups/groups-plans.ts'
import * as balances from '../service/attendance/leaves/balances.ts'
import * as leaves from '../service/attendance/leaves/kinds.ts'
import * as lineDays from '../service/attendance/lines/lines-day.ts'
import { Wage } from '../service/attendance/lines/lines.ts'
import * as requests from '../service/attendance/requests.ts'
import { Handling } from '../service/attendance/results/day.ts'
import { Clocking, PunchStatus } from '../service/attendance/results/slots.ts'
import { Scope } from '../service/attendance/results/whom.ts'
import { TODAY, TOMORROW } from '../service/attendance/shifts/shift.ts'
import { BULLETIN_KINDS } from '../service/bulletins/kinds.ts'
import * as groups from '../service/chat/groups.ts'
import * as messages from '../service/chat/messages.ts'
import { titlesOf } from '../service/ground/dictionaries.ts'
import { personName } from '../service/ground/person-name.ts'
import { ContractState } from '../service/hr/contracts/contract-days.ts'
import { Signing } from '../service/hr/signing/signing.ts'
import * as inputs from '../service/input.ts'
import * as journalCycles from '../service/journals/cycles.ts'
import * as journalFields from '../service/journals/fields.ts'
import * as noticeKinds from '../service/notices/kinds.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../service/people/directory.ts'
import * as records from '../service/people/records.ts'
import * as questionKinds from '../service/questionnaires/kinds.ts'

/** Pages and service may not reach into each other, so each writes down the codes that travel between them. */

const WRITTEN = ' 王　伟、阿依古丽 • 买买提‧江・热.合．曼、David　王、O’Brien、O‘Brien、J.R. Smith'

// Each row holds a title, what the pages have and what the service has. Where the service keeps
// single constants instead of an object, the row puts them together under the names that the pages
// use, as with TODAY and TOMORROW for `same` and `next`. Two rows compare more than codes:
// identity documents are held against the titles in the service's dictionary, and both functions
// for names have to turn WRITTEN, with its mixed spaces, dots and apostrophes, into the same
// result.
it.each([
  ['kinds of requests', approvalKinds.ApprovalType, approvals.ApprovalType],
  ['states of requests', ApprovalStatus, approvals.ApprovalStatus],
  ['how people come into a flow', ApprovedBy, approvals.Origin],
  ['units of leave', LeaveUnit, leaves.LeaveUnit],
  ['kinds of shift changes', ShiftChangeKind, requests.Change],
  ['days of a shift', ShiftDay, { same: TODAY, next: TOMORROW }],
  ['kinds of attendance groups', plans.AttendanceType, groupPlans.AttendanceType],
  ['kinds of shift cycles', plans.ShiftCycleType, groupPlans.ShiftCycleType],
  ['days of a roster', DayType, groupPlans.DayType],
  ['parts of a day at a line', lines.DayPart, lineDays.DayPart],
  ['wages at a line', lines.Wage, Wage],
  ['corrections of a day', adjust.Handling, Handling],
  ['coming and leaving', adjust.Clocking, Clocking],
  ['whom reports are about', Whom, Scope],
  ['changes of a balance', BalanceType, balances.BalanceType],
  [
    'states of employees',
    StaffStatus,
    { probation: PROBATION, regular: REGULAR, leaving: LEAVING, left: LEFT },
  ],
  ['states of contracts', ContractStatus, ContractState],
  ['kinds of identity documents', ID_DOCUMENTS, titlesOf('证件类型')],
  ['cards in a chat', CardType, messages.CardType],
  ['who is in a group', JoinState, groups.JoinState],
  ['how people are called', nameInPages(WRITTEN), personName(WRITTEN)],
  ['kinds of notices', NoticeType, noticeKinds.NoticeType],
  ['what only the client is told', ClientNotice, records.ClientNotice],
  ['cycles of journals', cycles.CycleType, journalCycles.CycleType],
  ['deadlines of journals', cycles.Deadline, journalCycles.Deadline],
  ['fields of journals', JournalFieldType, journalFields.JournalFieldType],
  ['kinds of questions', questions.QuestionType, questionKinds.QuestionType],
  ['states of questionnaires', questions.QuestionnaireStatus, questionKinds.QuestionnaireStatus],
])('%s have the same codes in pages and service', (_, pages, service) => {
  // Names and values both count, their order does not: a code that is added, renamed or renumbered
  // on one side alone fails its row.
  expect(pages).toEqual(service)
})

// Here one side may have codes that the other does without, so the order within a row matters: the
// fuller side comes first. That is the service in the first three rows and the pages for kinds of
// messages.
it.each([
  ['who decides a step', approvalTemplates.DecidedBy, DecidedBy],
  ['states of punches', PunchStatus, adjust.PunchStatus],
  ['states of a signing', Signing, signing.Signing],
  ['kinds of messages', MessageType, messages.MessageType],
])('%s: one side knows all codes of the other', (_, all, some) => {
  // Every code in `some` has to be in `all` under the same name and with the same value; extras in
  // `all` pass. With { a: 1, b: 2 } first and { a: 1 } second the row holds, but the other way
  // round it fails for want of b.
  expect(all).toMatchObject(some)
})

// The names are keyed by code, so a code that the service gains without a name in the pages fails
// here, and so does a name whose code is gone.
it.each([
  ['ways to decide', WAYS, approvals.Method],
  ['states of a signing', signing.STATES, Signing],
])('%s all have a name', (_, names, codes) => {
  // Object keys are strings, hence Number before comparing: keys '1' and '2' match the values 1
  // and 2. Sorting without a comparer goes by text, 10 before 2, which does no harm as both sides
  // are sorted alike. Two service names for one code would fail, since a key occurs only once.
  expect(Object.keys(names).map(Number).toSorted()).toEqual(Object.values(codes).toSorted())
})

it('asks for notices of a kind where the service lists them', () => {
  // The keys of the pages' table are the codes of the notices; the entry says which list to ask
  // for and, where needed, which remind_type.
  for (const [type, { list, remind_type = '' }] of Object.entries(notices)) {
    // The service gives a list either one code or a table of codes by remind_type. For a kind 7,
    // the list has to be 7 itself or hold 7 under that remind_type. Lists that LISTS does not have
    // are passed over.
    const listed = noticeKinds.LISTS[list]
    if (listed !== undefined)
      expect(typeof listed === 'number' ? listed : listed[remind_type]).toBe(Number(type))
  }
})

it('knows notices and institutions by the same fields', () => {
  // Only `field` is compared, so the service may keep more about each kind, and more kinds,
  // without failing this.
  expect(BULLETIN_KINDS).toMatchObject({
    notice: { field: bulletins.notice.field },
    institution: { field: bulletins.institution.field },
  })
})

// A lower limit in the pages would stop people early, a higher one would let them write more than
// the service takes.
it('lets people type as much as the service takes', () => expect(LONGEST_TEXT).toBe(inputs.LONGEST_TEXT))
