/*
 * Lets the type check compare, without running anything, the replies that pages read with the
 * answers that the service's calls give. An entry of the exported tuple hands a page's function or
 * type and a service's call to Missing, which unwraps them with Read and Sent and has Lacking walk
 * both side by side. What comes out is a union of the field names that the answer lacks. None
 * accepts nothing but never, so a name left in that union is a type error at its entry, and the
 * error names the field. Since only types are imported, neither side is loaded through here.
 */
import type * as approval from '@/approval/api.ts'
import type * as decided from '@/approval/detail/api.ts'
import type * as counted from '@/approval/statistics/api.ts'
import type * as designed from '@/approval/template/api.ts'
import type { ApproverEntry } from '@/approval/types.ts'
import type * as abnormal from '@/attendance/abnormal/api.ts'
import type * as attendance from '@/attendance/api.ts'
import type * as balance from '@/attendance/balances/api.ts'
import type * as group from '@/attendance/groups/api.ts'
import type { ClockPlace } from '@/attendance/groups/group.ts'
import type { LegalHolidayDay } from '@/attendance/holidays/holidays.ts'
import type * as line from '@/attendance/lines/api.ts'
import type { LineRow } from '@/attendance/lines/day.ts'
import type * as turns from '@/attendance/roster/api.ts'
import type * as report from '@/attendance/statistics/api.ts'
import type * as chat from '@/chat/api.ts'
import type { ChatMessage, ChatSession } from '@/chat/types.ts'
import type * as account from '@/core/api/account.ts'
import type * as friend from '@/core/api/people.ts'
import type { HrLists } from '@/core/api/records.ts'
import type * as applicant from '@/hr/applicants/api.ts'
import type * as caring from '@/hr/care/api.ts'
import type { CareListEntry } from '@/hr/care/occasions.ts'
import type * as change from '@/hr/changes/api.ts'
import type * as contract from '@/hr/contracts/api.ts'
import type { contractOf } from '@/hr/file/contract.ts'
import type { Reward } from '@/hr/file/rewards.ts'
import type { Period } from '@/hr/file/work-history.ts'
import type { Hire, NewHire } from '@/hr/entry/hires.ts'
import type * as hire from '@/hr/entry/api.ts'
import type { Certificate, SelfEvaluation } from '@/hr/file/abilities.ts'
import type * as file from '@/hr/file/api.ts'
import type * as leave from '@/hr/leaving/api.ts'
import type * as salary from '@/hr/pay/api.ts'
import type * as registered from '@/hr/registration/api.ts'
import type * as regularise from '@/hr/regularising/api.ts'
import type * as staff from '@/hr/roster/api.ts'
import type * as self from '@/hr/self-service/api.ts'
import type * as sign from '@/hr/signing/api.ts'
import type { Option } from '@/kit/form/fields.ts'
import type * as journal from '@/journal/api.ts'
import type * as notice from '@/notices/api.ts'
import type { NoticeItem } from '@/notices/cards.ts'
import type * as slip from '@/notices/payslip/api.ts'
import type * as question from '@/questionnaire/api.ts'
import type * as desk from '@/workbench/api.ts'
import type { Approvals } from '../service/approval/approvals.ts'
import type { deciding } from '../service/approval/deciding.ts'
import type { drafts } from '../service/approval/drafts.ts'
import type { forms } from '../service/approval/forms.ts'
import type { approvalLists } from '../service/approval/lists.ts'
import type { approvalStatistics } from '../service/approval/statistics.ts'
import type { templates } from '../service/approval/templates.ts'
import type { Attendance } from '../service/attendance/attendance.ts'
import type { cardRuleCalls } from '../service/attendance/card-rules.ts'
import type { attendanceConfirmations } from '../service/attendance/confirmations.ts'
import type { attendanceGroupCalls } from '../service/attendance/groups/groups-calls.ts'
import type { clockPlaceCalls } from '../service/attendance/groups/groups-places.ts'
import type { holidaysIn } from '../service/attendance/holidays.ts'
import type { leaveBalanceCalls } from '../service/attendance/leaves/balance-calls.ts'
import type { Leaves } from '../service/attendance/leaves/leaves.ts'
import type { lineCalls } from '../service/attendance/lines/lines-calls.ts'
import type { overtimeRuleCalls } from '../service/attendance/overtime-rules.ts'
import type { attendanceRequests } from '../service/attendance/requests.ts'
import type { dayToCorrect } from '../service/attendance/results/anomalies-day.ts'
import type { anomalyCalls } from '../service/attendance/results/anomalies.ts'
import type { reportExports } from '../service/attendance/results/exports.ts'
import type { reportCalls } from '../service/attendance/results/reports.ts'
import type { rosterCalls } from '../service/attendance/roster/roster-calls.ts'
import type { shiftSettingCalls, ShiftSettings } from '../service/attendance/shifts/shift-settings.ts'
import type { Bulletins } from '../service/bulletins/bulletins.ts'
import type { addressBook } from '../service/chat/address-book.ts'
import type { Chats } from '../service/chat/chats.ts'
import type { groups } from '../service/chat/groups.ts'
import type { members } from '../service/chat/members.ts'
import type { phrases } from '../service/chat/phrases.ts'
import type { chatRecords } from '../service/chat/records.ts'
import type { contactRequests } from '../service/chat/requests.ts'
import type { stickers } from '../service/chat/stickers.ts'
import type { talking } from '../service/chat/talking.ts'
import type { Options } from '../service/ground/options.ts'
import type { applicants } from '../service/hr/applicants/applicants.ts'
import type { care } from '../service/hr/care/care.ts'
import type { moves } from '../service/hr/changes/moves.ts'
import type { regularising } from '../service/hr/changes/regularising.ts'
import type { consent } from '../service/hr/consent.ts'
import type { contractLists } from '../service/hr/contracts/contracts-lists.ts'
import type { Contracts } from '../service/hr/contracts/contracts.ts'
import type { PeopleKnown } from '../service/hr/employees/people-known.ts'
import type { entry } from '../service/hr/entry/entry.ts'
import type { Background } from '../service/hr/file/background.ts'
import type { filePrint } from '../service/hr/file/file-print.ts'
import type { staffFile } from '../service/hr/file/file.ts'
import type { rewards } from '../service/hr/file/rewards.ts'
import type { taxes } from '../service/hr/file/tax.ts'
import type { workHistory } from '../service/hr/file/work-history.ts'
import type { departed } from '../service/hr/leaving/departed.ts'
import type { handover } from '../service/hr/leaving/handover.ts'
import type { leavingLists } from '../service/hr/leaving/leaving-lists.ts'
import type { leaving } from '../service/hr/leaving/leaving.ts'
import type { Salaries } from '../service/hr/pay/salaries.ts'
import type { paySlips } from '../service/hr/pay/slips.ts'
import type { openSalaryTemplates } from '../service/hr/pay/templates.ts'
import type { RegistrationForm } from '../service/hr/registration/registration-form.ts'
import type { registration } from '../service/hr/registration/registration.ts'
import type { rosterImport } from '../service/hr/roster/roster-import.ts'
import type { roster } from '../service/hr/roster/roster.ts'
import type { signingList } from '../service/hr/signing/signing-list.ts'
import type { signingSends } from '../service/hr/signing/signing-sends.ts'
import type { ContractTemplates } from '../service/hr/signing/signing-templates.ts'
import type { readingCalls } from '../service/journals/reading.ts'
import type { Statistics } from '../service/journals/statistics.ts'
import type { templateCalls } from '../service/journals/template-calls.ts'
import type { Templates } from '../service/journals/templates.ts'
import type { writingCalls } from '../service/journals/writing.ts'
import type { Notices } from '../service/notices/notices.ts'
import type { companies } from '../service/people/companies.ts'
import type { invitations } from '../service/people/invitations.ts'
import type { phoneBook } from '../service/people/phone-book.ts'
import type { profile } from '../service/people/profile.ts'
import type { presentWork } from '../service/people/records.ts'
import type { signIn } from '../service/people/sign-in.ts'
import type { Submissions } from '../service/questionnaires/answers.ts'
import type { questionnaires } from '../service/questionnaires/index.ts'
import type { Files } from '../service/storage/files.ts'
import type { applications } from '../service/workbench/applications.ts'
import type { Todos } from '../service/workbench/todos.ts'

/**
 * Pages and service may not reach into each other, so each writes down the replies that travel between them. A line for
 * each reply that a page shows; who renames a field of it is told here by the type check.
 */

type None<Missing extends never> = Missing
/** The fields that a page reads and no answer brings, but for those that have another source. */
type Missing<Asked, Call, Elsewhere = never> = Exclude<Lacking<Sent<Call>, Read<Asked>>, Elsewhere>

/** What a page reads of the answer to a call. */
type Read<Asked> = Asked extends (...given: never[]) => Promise<{ data: infer Reply }> ? Reply : Asked
/** What a call answers, at once or when a file is made. */
type Sent<Call> = Call extends (...given: never[]) => infer Answer ? Sent<Awaited<Answer>> : Call

/** Goes through lists and records alike; trees have no end, so they are followed for a while. */
type Lacking<Sent, Read, Deep extends 1[] = []> = Deep['length'] extends 7
  ? never
  : unknown extends Read
    ? never
    : unknown extends Sent
      ? 'a type'
      : Read extends readonly (infer One)[]
        ? Lacking<Sent extends readonly (infer Other)[] ? Other : never, One, [1, ...Deep]>
        : Read extends object
          ? {
              /**
               * The fields that are read become entries, and the index behind the braces turns
               * these into a union. A field that the answer lacks yields its own name and isn't
               * followed further; one that it has yields what is lacking inside it; a plain value
               * yields never. With { id: number; user: { name: string; age: number } } read and {
               * id: number; user: { name: string } } sent, id gives never and user gives 'age', so
               * the whole is 'age'. Only the bare name comes out, not the path to it. Deep grows
               * by one here, as it does at a list.
               */
              [Name in Fields<Read>]: Name extends Names<Sent>
                ? Lacking<Field<Sent, Name>, NonNullable<Read[Name]>, [1, ...Deep]>
                : Name
            }[Fields<Read>]
          : never
/** Each form has lists of its own to choose from, and some types say that there may be more than they name. */
type Fields<Read> = Exclude<
  keyof { [Name in keyof Read as string extends Name ? never : number extends Name ? never : Name]: 1 },
  keyof HrLists
> &
  keyof Read
/**
 * The field names in an answer that may take several shapes. The condition holds for whatever is
 * given, but it makes the type go through the members of a union singly: { list: string[] } | {
 * reason: string } gives 'list' | 'reason', where a plain keyof gives never, as the two share no
 * name. So a field counts as brought when at least one shape has it, even as an optional one. For
 * never, which Lacking passes on when a list is read and the answer has none, there are no names,
 * and the fields of the list's entries are reported.
 */
type Names<Sent> = Sent extends unknown ? keyof Sent : never
/**
 * The type of one field, gathered from the shapes of the answer that have it. For 'list' in {
 * list: string[] } | { reason: string } the second shape gives never, which vanishes from a union,
 * and string[] is left; the plain Sent['list'] is not allowed there. null and undefined are
 * dropped, so a field that may be empty is followed like one that is filled. Lacking asks for a
 * name only after finding it in Names, so at least one shape has it. Where shapes give the field
 * different types, the result is their union, which the next round goes through in the same way.
 */
type Field<Sent, Name> = Sent extends unknown
  ? Name extends keyof Sent
    ? NonNullable<Sent[Name]>
    : never
  : never

/** What the client adds to records, and what only other services send. */
type OfForms = 'describe' | 'step' | 'steps' | 'vModel' | keyof Option
/**
 * Taken out of what the approval details lack in the answer of show. Exclude works on the bare
 * names that Lacking reports, so fullStructure is passed over wherever in the reply it is read,
 * not only at the top. The price of a name in such a list is silence: if the answer brought the
 * field and then lost it, no error would tell. Put a name here only while its source is something
 * other than that answer.
 */
type OfApprovals = 'fullStructure' | 'approval_msg'
/**
 * Needed because ChatSession is compared as a whole type and not through a page's function, so
 * what the client adds to a session is read like a field of the reply. Any of these names that the
 * answer of session lacks would otherwise stop the type check at that entry. A new field in
 * ChatSession therefore calls for a decision: either the service sends it, or its name is added
 * here.
 */
type OfSessions =
  'user_list' | 'desp' | 'isGroup' | 'admin_uid' | 'admin' | 'draft' | 'old_content' | 'pending_quote'
/**
 * Serves two entries, a single ChatMessage held against what recorder returns and the records that
 * found answers with. A name added for the sake of one is passed over in the other too. As names
 * are left out at whatever depth they are read, a message held within a message would need no list
 * of its own. OfTips is taken in here, so the entries don't name it separately.
 */
type OfMessages =
  'isMe' | 'members' | 'send_status_msg' | 'waiting' | 'unkept' | 'preview' | 'local_file_info' | OfTips
/**
 * Reaches the entries only by way of OfMessages. Exclude doesn't ask whether a name occurs in what
 * it is given: a name that isn't lacking changes nothing, and a misspelt one raises no error where
 * it stands. The sign of a misspelling is that the field it was meant for is still reported at the
 * entries for messages.
 */
type OfTips = 'rank' | 'itemType' | 'revoke_content' | 'revoke_call_uids' | 'revoke_exit_expire_time'
/**
 * Stands for the getStsToken entry alone, which is held against permit. The rest of that reply is
 * still compared, so naming these four fields is narrower than leaving the entry out. Names are
 * matched as whole strings: 'x-oss-date' passes over that field and no other, and a field called
 * date would still be reported if permit lacked it.
 */
type OfStorage = 'x-oss-date' | 'x-oss-credential' | 'x-oss-signature-version' | 'security_token'

/** What a module gives back of its calls. */
type Of<Module extends (...given: never[]) => unknown> = ReturnType<Module>

/**
 * An entry comes to never when nothing is lacking, and writing it out is what makes the compiler
 * test the bound of None. First stands what the page reads, a function whose data is taken or a
 * type as it is, then the call that answers. Calls that a function gives back are reached by
 * Of<typeof maker>['name'], those of a class by Class['name'], and a reply of another shape is
 * spelled out, as { list: ... } for feedbackReply. A third argument names the fields to pass over.
 * The tuple doesn't grow by itself: a new reply is compared only once it has an entry.
 */
export type Replies = [
  // Approvals
  None<Missing<typeof approval.fetchApprovalPublicSettingList, Of<typeof forms>['groups']>>,
  None<Missing<typeof approval.fetchInitiateApprovalForm, Of<typeof forms>['settings'], OfForms>>,
  None<Missing<ApproverEntry[], ReturnType<Approvals['planFor']>['copies'], OfForms>>,
  None<Missing<typeof approval.fetchMyApproval, Of<typeof approvalLists>['find']>>,
  None<Missing<typeof approval.fetchMyMonthCountApproval, Of<typeof approvalLists>['month']>>,
  None<Missing<typeof approval.fetchApprovalDraftList, Of<typeof drafts>['drafts']['all']>>,
  None<Missing<typeof approval.fetchAskForLeaveApprovalType, Leaves['offered']>>,
  None<Missing<typeof approval.fetchApprovalStaffInfo, PeopleKnown['known']>>,
  None<Missing<typeof approval.fetchChangeShiftInfo, Of<typeof attendanceRequests>['shiftsOf']>>,
  None<Missing<approval.NamedShift[], ShiftSettings['all']>>,
  None<Missing<typeof approval.fetchHrInitiateApprovalForm, Of<typeof consent>['described']>>,
  None<Missing<typeof approval.getStaffChangeSalaryInfo, Salaries['known']>>,
  None<Missing<typeof decided.fetchApprovalDetails, Of<typeof deciding>['show'], OfApprovals>>,
  None<Missing<typeof counted.mySenStats, Of<typeof approvalStatistics>['count']>>,
  None<Missing<typeof designed.fetchSelfApprovalForm, Of<typeof templates>['form'], OfForms>>,
  None<Missing<typeof designed.fetchSelfApprovalNodeList, Of<typeof templates>['nodes'], OfForms>>,

  // Attendance
  None<Missing<typeof attendance.fetchShiftList, Of<typeof shiftSettingCalls>['list']>>,
  None<Missing<typeof attendance.fetchShiftAddForm, Of<typeof shiftSettingCalls>['choices']>>,
  None<Missing<typeof attendance.fetchShiftEditForm, Of<typeof shiftSettingCalls>['edit']>>,
  None<Missing<typeof attendance.fetchOvertimeRuleList, Attendance['overtime']['list']>>,
  None<Missing<typeof attendance.fetchOvertimeRuleEditForm, Of<typeof overtimeRuleCalls>['edit']>>,
  None<Missing<typeof attendance.fetchCardReplacementRuleList, Of<typeof cardRuleCalls>['list']>>,
  None<Missing<typeof attendance.fetchCardReplacementRuleAddForm, Of<typeof cardRuleCalls>['choices']>>,
  None<Missing<typeof attendance.fetchCardReplacementRuleEditForm, Of<typeof cardRuleCalls>['edit']>>,
  None<Missing<LegalHolidayDay[], typeof holidaysIn>>,
  None<Missing<typeof group.fetchAttendanceGroupList, Of<typeof attendanceGroupCalls>['list']>>,
  None<Missing<typeof group.fetchAttendanceGroupEditForm, Of<typeof attendanceGroupCalls>['edit']>>,
  None<Missing<typeof group.fetchCycleStaffList, Of<typeof attendanceGroupCalls>['followers']>>,
  None<Missing<typeof group.fetchStaffNotAttendList, Of<typeof attendanceGroupCalls>['scopeRows']>>,
  None<Missing<group.OtherGroupMember[], Of<typeof attendanceGroupCalls>['whereabouts']>>,
  None<Missing<typeof group.fetchShiftSettingList, ShiftSettings['list']>>,
  None<Missing<{ data: ClockPlace[] }, Of<typeof clockPlaceCalls>['list']>>,
  None<Missing<typeof line.fetchShiftLineList, Of<typeof lineCalls>['painted']>>,
  None<Missing<{ data: LineRow[] }, Of<typeof lineCalls>['rows']>>,
  None<Missing<typeof turns.fetchShiftRecordEditForm, Of<typeof rosterCalls>['edit'], 'date'>>,
  None<Missing<typeof balance.fetchStaffVacationBalanceList, Of<typeof leaveBalanceCalls>['list']>>,
  None<Missing<typeof balance.fetchStaffVacationBalanceDetails, Of<typeof leaveBalanceCalls>['details']>>,
  None<Missing<typeof balance.fetchStaffVacationBalanceEditForm, Of<typeof leaveBalanceCalls>['edit']>>,
  None<Missing<typeof abnormal.fetchAttendanceAbnormalList, Of<typeof anomalyCalls>['list']>>,
  None<Missing<typeof abnormal.fetchStaffAttendanceGroupClasses, typeof dayToCorrect>>,
  None<Missing<typeof abnormal.exportAbnormalRecord, Of<typeof reportExports>['list']>>,
  None<Missing<typeof abnormal.fetchAbnormalExportProgress, Of<typeof reportExports>['progress'], 'url'>>,
  None<Missing<typeof report.fetchMonthlyReport, Of<typeof reportCalls>['month']>>,
  None<Missing<typeof report.fetchDayStatistics, Of<typeof reportCalls>['day']>>,
  None<Missing<typeof report.fetchClockInTimeStatistics, Of<typeof reportCalls>['clockIn']>>,
  None<Missing<typeof report.fetchStatisticsLineData, Of<typeof reportCalls>['hours']>>,
  None<Missing<typeof report.fetchClockDetailList, Of<typeof reportCalls>['details']>>,

  // Chats
  None<Missing<ChatSession, Chats['session'], OfSessions>>,
  None<Missing<ChatMessage, ReturnType<Chats['recorder']>, OfMessages>>,
  None<Missing<typeof chat.mit_chat_detail, Of<typeof talking>['detail']>>,
  None<Missing<typeof chat.getGroupMessageRecord, Of<typeof chatRecords>['found'], OfMessages>>,
  None<Missing<typeof chat.getGroupSetting, Of<typeof groups>['settings']>>,
  None<Missing<typeof chat.getGroupMemberList, Of<typeof groups>['memberList']>>,
  None<Missing<typeof chat.apply_flows_group, Of<typeof members>['applications'], 'des'>>,
  None<Missing<typeof chat.fetchEmojiGroups, Of<typeof stickers>['all']>>,
  None<Missing<typeof chat.reply_word_list, Of<typeof phrases>['list']>>,
  None<Missing<typeof friend.search_account, Of<typeof addressBook>['found']>>,
  None<Missing<typeof friend.get_user_info, Of<typeof addressBook>['user']>>,
  None<Missing<typeof friend.getFriendList, Of<typeof addressBook>['friendList']>>,
  None<Missing<typeof friend.get_group, Of<typeof addressBook>['groupList'], 'admin'>>,
  None<Missing<typeof friend.getFriendRequest, Of<typeof contactRequests>['ofFriends']>>,
  None<Missing<typeof friend.get_group_apply_flows, Of<typeof contactRequests>['intoGroups'], 'from_user'>>,
  None<Missing<typeof friend.get_friend_stats, Of<typeof addressBook>['friendCounts']>>,
  None<Missing<typeof friend.get_group_stats, Of<typeof addressBook>['groupCounts']>>,

  // People and their companies
  None<Missing<typeof account.passwordLogin, Of<typeof signIn>['begin']>>,
  None<Missing<typeof account.GetMyinfo, typeof presentWork>>,
  None<Missing<typeof account.my_get_info, Of<typeof profile>['state']>>,
  None<Missing<typeof account.GetMyCompany, Of<typeof companies>['joinable']>>,
  None<Missing<typeof account.SwitchCompany, Of<typeof companies>['workIn']>>,
  None<Missing<typeof account.getPhoneBook, typeof phoneBook>>,
  None<Missing<typeof account.fetchIconSettingList, Of<typeof applications>['list']>>,
  None<Missing<typeof account.getStsToken, Files['permit'], OfStorage>>,

  // Personnel
  None<Missing<Required<HrLists>, Options['dropDown']>>,
  None<Missing<typeof staff.queryStaffList, Of<typeof roster>['list']>>,
  None<Missing<typeof staff.fetchStaffAddForm, Of<typeof roster>['choices']>>,
  None<Missing<typeof staff.checkImportStaffInfo, Of<typeof rosterImport>['state']>>,
  None<Missing<typeof applicant.fetchNonStaffApplyList, Of<typeof applicants>['list']>>,
  None<Missing<Hire, Of<typeof entry>['row']>>,
  None<Missing<NewHire, Of<typeof entry>['formOf']>>,
  None<Missing<typeof hire.fetchStaffRecentlyList, Of<typeof entry>['recent']>>,
  None<Missing<typeof hire.fetchInductionForm, Of<typeof entry>['induction']>>,
  None<Missing<typeof hire.fetchInductionMatters, Of<typeof entry>['matters']>>,
  None<Missing<typeof registered.fetchRegistration, Of<typeof registration>['present']>>,
  None<Missing<typeof registered.fetchStaffEmployeeConfigEditForm, RegistrationForm['configuration']>>,
  None<Missing<typeof regularise.fetchTurnRegularList, Of<typeof regularising>['list']>>,
  None<Missing<typeof regularise.fetchHandleInductionForm, Of<typeof regularising>['handleInduction']>>,
  None<Missing<typeof change.fetchAbnormalRecordList, Of<typeof moves>['list']>>,
  None<Missing<typeof change.fetchHandleAbnormalForm, Of<typeof moves>['handleAbnormal']>>,
  None<Missing<typeof leave.fetchDimissionWaitList, Of<typeof leavingLists>['waitList']>>,
  None<Missing<typeof leave.fetchStaffDimissionList, Of<typeof leavingLists>['list']>>,
  None<Missing<typeof leave.fetchDimissionList, Of<typeof leavingLists>['dimissionList']>>,
  None<Missing<typeof leave.fetchHandleDimissionForm, Of<typeof leaving>['handleDimission']>>,
  None<Missing<typeof leave.fetchEditDimissionForm, Of<typeof leaving>['editDimission']>>,
  None<Missing<typeof leave.fetchConfirmDimissionForm, Of<typeof leaving>['confirmDimission'], 'contracts'>>,
  None<Missing<typeof leave.fetchGiveUpDimissionForm, Of<typeof leaving>['giveUpDimission']>>,
  None<Missing<typeof leave.fetchCancelDimissionForm, Of<typeof departed>['cancelDimission']>>,
  None<Missing<typeof leave.fetchBackToJobForm, Of<typeof departed>['backToJob']>>,
  None<Missing<typeof leave.fetchResignRisk, Of<typeof handover>['resignRisk']>>,
  None<Missing<typeof leave.fetchResignRiskDimission, Of<typeof handover>['resignRiskDimission']>>,
  None<Missing<typeof contract.queryStaffContractList, Of<typeof contractLists>['signed']>>,
  None<Missing<typeof contract.fetchContractSignLogList, Of<typeof contractLists>['signLog']>>,
  None<Missing<typeof contract.fetchUnsignedContractList, Of<typeof contractLists>['unsigned']>>,
  None<Missing<typeof contract.contractGeneralSituation, Of<typeof contractLists>['situation'], 'type'>>,
  None<Missing<Parameters<typeof contractOf>[0][], Contracts['of']>>,
  None<Missing<typeof sign.fetchContractTemplateList, ContractTemplates['list']>>,
  None<Missing<typeof sign.fetchContractFillKeys, ContractTemplates['toFill']>>,
  None<Missing<typeof sign.checkEsignStaffMobile, Of<typeof signingSends>['sheet']>>,
  None<Missing<typeof sign.checkRecipients, Of<typeof signingSends>['check']>>,
  None<Missing<typeof sign.fetchSendLogList, Of<typeof signingSends>['sendLog']>>,
  None<Missing<typeof sign.fetchErrorLogList, Of<typeof signingSends>['failed']>>,
  None<Missing<typeof sign.fetchDealSignList, Of<typeof signingList>['list']>>,
  None<Missing<CareListEntry[], ReturnType<Of<typeof care>['rows']>['data']>>,
  None<Missing<typeof caring.fetchBirthStatis, Of<typeof care>['counts']>>,
  None<Missing<typeof caring.fetchTemplateContent, Of<typeof care>['templates']['all']>>,
  None<Missing<typeof caring.fetchSendList, Of<typeof care>['sent']>>,
  None<Missing<salary.SalaryTemplate[], Of<typeof openSalaryTemplates>['all']>>,
  None<Missing<typeof salary.fetchEditConfirmTemplateForm, Of<typeof openSalaryTemplates>['edit']>>,
  None<Missing<typeof salary.fetchConfirmSalaryForm, Salaries['first']>>,
  None<Missing<typeof salary.fetchHandleChangeSalaryForm, Salaries['present']>>,
  None<Missing<typeof slip.getStaffMessages, Of<typeof paySlips>['owner']>>,
  None<Missing<typeof slip.payslipDetails, Of<typeof paySlips>['details']>>,
  None<Missing<typeof slip.staffPaySlipList, Of<typeof paySlips>['list']>>,
  None<Missing<typeof slip.feedbackReply, { list: ReturnType<Of<typeof paySlips>['questions']['all']> }>>,
  None<Missing<file.JobReply, Of<typeof staffFile>['info']>>,
  None<Missing<file.ContactReply, Of<typeof staffFile>['info']>>,
  None<Missing<file.PersonReply, Of<typeof staffFile>['info']>>,
  None<Missing<file.WagesReply, Of<typeof staffFile>['info']>>,
  None<Missing<typeof file.fetchArchivesPrintInfo, Of<typeof filePrint>>>,
  None<Missing<Reward[], Of<typeof rewards>['all']>>,
  None<Missing<Period[], Of<typeof workHistory>['all']>>,
  None<Missing<Certificate[], Background['certificates']['all']>>,
  None<Missing<SelfEvaluation, Background['evaluations']['one']>>,
  None<Missing<typeof file.fetchPaySubmittingPersonnelDropDown, Of<typeof taxes>['choices']>>,
  None<Missing<typeof self.getIdentifyingCode, Of<typeof invitations>['invitation']>>,
  None<Missing<typeof self.getOpeningStatistics, Of<typeof invitations>['opening']>>,

  // Journals, questionnaires, notices and what there is to do
  None<Missing<typeof journal.fetchJournalList, Of<typeof templateCalls>['listed']>>,
  None<Missing<typeof journal.fetchJournalDetail, Templates['one']>>,
  None<Missing<typeof journal.journalList, Of<typeof readingCalls>['list']>>,
  None<Missing<typeof journal.journalDetail, Of<typeof readingCalls>['detail']>>,
  None<Missing<typeof journal.fetchJournalDraft, Of<typeof writingCalls>['draft']>>,
  None<Missing<typeof journal.fetchJournalStatistics, ReturnType<Statistics['card']>[]>>,
  None<Missing<typeof journal.fetchJournalReceiveTimeList, Statistics['cycles']>>,
  None<Missing<typeof journal.fetchJournalCycleStaffList, Statistics['people']>>,
  None<Missing<typeof question.queryMyCreatedQuestionnaires, Of<typeof questionnaires>['listed']>>,
  None<Missing<typeof question.fetchQuestionnaireForEdit, Of<typeof questionnaires>['edit']>>,
  None<Missing<typeof question.fetchQuestionnaireShow, Submissions['show']>>,
  None<Missing<typeof question.fetchStatistics, Of<typeof questionnaires>['statistics']>>,
  None<Missing<typeof question.fetchAnswers, Of<typeof questionnaires>['statistics']>>,
  None<Missing<typeof question.fetchAnswersByProblem, { answer: Awaited<ReturnType<Submissions['to']>> }>>,
  None<Missing<NoticeItem, Notices['one']>>,
  None<Missing<typeof notice.attendanceConfirmDetail, Of<typeof attendanceConfirmations>['summary']>>,
  None<Missing<{ data: desk.CompanyNotice[] }, Bulletins['page']>>,
  None<Missing<typeof desk.fetchMessageIndexTop, Bulletins['latest']>>,
  None<Missing<desk.AgencyMatter[], Todos['store']['all']>>,
]
