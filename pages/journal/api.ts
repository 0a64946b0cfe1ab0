import type { Id } from '@bridge'
import { callsOf } from '@/core/http.ts'
import { uploadTo } from '@/kit/files/upload.ts'

const { get, post } = callsOf('/desktop/journal.Journal')

/** A field of a template; in a journal it also holds what was written. */
export interface FormField {
  key: string
  name: string
  tip?: string
  type: number
  required?: number
  /** Most answers, and most files. */
  max?: number
  limit?: number
  item?: string[]
  index?: number
  value?: unknown
  values?: { depart_id?: Id; depart_name?: string; staff_id?: Id; real_name?: string }[]
}

/** When journals are due. */
export interface CycleRules {
  type: number
  end_time_type: number
  end_time: string
  end_time_day: number | string
  is_remind: number
  remind_time: string
  remind_time_day: number | string
  skip_weekend: number
  skip_festival: number
}
/** Who writes, who reads, and when. */
export interface Rules extends CycleRules {
  written_by_staff_id: string
  written_by_depart_id_for_front_end: string
  white_list_for_staff_id: string
  white_list_for_depart_id_for_front_end: string
  is_multiple: number
  is_modify: number
  is_notice: number
  icon: string
  recipient_staff_id: string
  cc_staff_id: string
}
export interface Template extends Rules {
  journal_setting_id: Id
  name: string
  sub_name: string
  form: FormField[]
}
/** In lists, fields are only named. */
export interface TemplateRow extends Omit<Template, 'form'> {
  form: string[]
  is_top: number
  status: number
  owner_staff_name: string
}

export interface Person {
  staff_id: number
  real_name: string
  avatar?: string
  is_read?: number
}
export interface Comment {
  journal_discuss_id: number
  staff_id: number
  staff_name: string
  avatar: string
  create_time: string
  content: string
  quote: { status: number } & Partial<Omit<Comment, 'quote'>>
}
export interface Journal {
  journal_id: number
  journal_setting_id: Id
  staff_id: number
  staff_name: string
  avatar: string
  recipient: Person[]
  recipient_cc: Person[]
  form: FormField[]
  praise: Person[]
  comment: Comment[]
  is_release: number
  release_status?: number
  reservation_release_time: string
  create_time: string
  is_modify: number
}
export interface JournalRow {
  id: number
  journal_id: number
  real_name: string
  avatar: string
  name: string
  is_read: number
  is_release: number
  release_status?: number
  release_time: string
}
export interface DayGroup {
  time: string
  list: JournalRow[]
}
interface Draft {
  form: FormField[] | string
  recipient_staff_list?: Person[]
  recipient_cc_staff_list?: Person[]
  update_time?: string
}

export const fetchJournalList = get<{ list: TemplateRow[]; count: number }>('list')
export const queryJournalList = post<{ list: TemplateRow[] }>('list')
export const fetchJournalCcMyTemplateList = get<{ list: TemplateRow[] }>('getJournalCcMyTemplateList')
export const fetchJournalDetail = get<Template>('detail')
export const addJournal = post('Add')
export const editJournal = post('Edit')
export const copyJournalTemplate = post('templateCopy')
export const deleteJournal = post('delete')
export const setJournalSetting = post('setSetting')
export const transferJournal = post('transfer')
export const fetchJournalIconList = () => get<string[]>('iconList')()

export const journalList = post<{ list: DayGroup[]; count: number; pages: number }>('journalList')
export const findJournals = post<{ list: JournalRow[] }>('journalList')
export const journalDetail = post<Journal>('journalDetail')
export const readJournal = get('read')
export const likeJournal = post('like')
export const discussJournal = post('discuss')
export const fetchJournalRelatedStaff = get<Person[]>('getJournalRelatedStaff')
export const journalDelete = post('journalDelete')
export const submitJournal = post('submit')
export const journalEdit = post('journalEdit')
export const saveJournalDraft = post('saveDraft')
export const fetchJournalDraft = get<Draft | null>('getDraft')

/** How a template stands: in the present stretch or, of one's own, in all of them. */
export interface StatCard extends Omit<Template, 'form'> {
  id: Id
  form: FormField[]
  owner_staff_name: string
  create_staff_name: string
  submit: number
  fault: number
  curr_cycle_fill: number
  is_default: number
}
export interface Cycle {
  type: number
  time: string
  full_time: string
  full_range?: { start: string; end: string }
  submit: number
  answer: number
}
export interface CyclePeople {
  journal_list: { journal_id: number; real_name: string; avatar: string; release_time: string }[]
  answer: { real_name: string; avatar: string }[]
}
export const fetchJournalStatistics = get<StatCard[]>('statistics')
export const fetchJournalReceiveTimeList = get<Cycle[]>('getJournalReceiveTimeList')
export const statisticsByTimeCycleJournalId = post<CyclePeople>('statisticsByTimeCycleJournalId')
export const fetchJournalCycleStaffList = get<CyclePeople>('journalCycleStaffList')
export const exportJournal = post<{ path: string }>('exportJournal')
export const sendFillNotification = post('sendFillNotification')

/** Where files of journals and questionnaires go. */
export const uploadQuestionnaireFile = uploadTo('/desktop/questionnaire.Questionnaire/Uploadfile')
