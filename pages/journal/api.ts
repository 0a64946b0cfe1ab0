/*
 * Binds the journal service's actions to typed functions and describes what goes in and comes out.
 * Templates carry the questions together with the rules of who writes, who reads and when; entries
 * carry the same kind of fields with their answers. The statistics types count journals by stretch
 * and list the people behind the counts. The reply types are only declared here and nothing checks
 * them at run time, so the pages convert numbers that may arrive as text.
 */
import type { Id } from '@bridge'
import { callsOf } from '@/core/http.ts'

const { get, post, create } = callsOf('/desktop/journal.Journal')

/** A field of a template; in a journal it also holds what was written. */
export interface JournalFormField {
  /**
   * Answers are found again by this key, so a field that gets a new one loses what was written
   * under the old.
   */
  key: string
  name: string
  tip?: string
  type: number
  required?: number
  /** Most answers, and most files. */
  max?: number
  limit?: number
  /**
   * The choices by name. For a field that offers choices, a last "其他" after at least one other
   * stands for the switch that allows a free answer, not for an ordinary choice.
   */
  item?: string[]
  /**
   * Counts from 1: writeField stores the field at position 0 with index 1.
   */
  index?: number
  value?: unknown
  /**
   * Ids with their names, beside the bare value: department 5 is stored as value '5' and as a
   * depart_id of 5 with its depart_name here, from which the name is read back.
   */
  values?: { depart_id?: Id; depart_name?: string; staff_id?: Id; real_name?: string }[]
}

/** When journals are due. */
export interface CycleRules {
  type: number
  /**
   * 1 ends in the same day, week or month, 2 in the next one.
   */
  end_time_type: number
  end_time: string
  /**
   * 1 to 7 from Monday for weekly journals, 1 to 31 for monthly ones; the wording of a daily
   * deadline ignores it.
   */
  end_time_day: number | string
  is_remind: number
  remind_time: string
  remind_time_day: number | string
  skip_weekend: number
  skip_festival: number
}
/** Who writes, who reads, and when. */
export interface JournalFillSettings extends CycleRules {
  written_by_staff_id: string
  written_by_depart_id_for_front_end: string
  white_list_for_staff_id: string
  white_list_for_depart_id_for_front_end: string
  is_multiple: number
  is_modify: number
  is_notice: number
  icon: string
  /**
   * Ids joined by commas, such as '7,8'; empty for nobody.
   */
  recipient_staff_id: string
  cc_staff_id: string
  /** Of the system: everybody may write on it. */
  is_default?: number
}
export interface JournalTemplate extends JournalFillSettings {
  journal_setting_id: Id
  name: string
  sub_name: string
  form: JournalFormField[]
}
/** In lists, fields are only named. */
export interface JournalTemplateRow extends Omit<JournalTemplate, 'form'> {
  form: string[]
  is_top: number
  status: number
  owner_staff_name: string
}

export interface JournalPerson {
  staff_id: number
  real_name: string
  avatar?: string
}
interface JournalReader extends JournalPerson {
  is_read: number
}
export interface JournalComment {
  journal_discuss_id: number
  staff_id: number
  staff_name: string
  avatar: string
  create_time: string
  content: string
  /**
   * Goes one level deep: a quoted comment has no quote of its own, and all but its status may be
   * absent.
   */
  quote: { status: number } & Partial<Omit<JournalComment, 'quote'>>
}
export interface JournalEntry {
  journal_id: number
  journal_setting_id: Id
  staff_id: number
  staff_name: string
  avatar: string
  recipient: JournalReader[]
  recipient_cc: JournalReader[]
  form: JournalFormField[]
  praise: JournalPerson[]
  comment: JournalComment[]
  is_release: number
  release_status?: number
  reservation_release_time: string
  create_time: string
  is_modify: number
}
export interface JournalListRow {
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
export interface JournalDayGroup {
  time: string
  list: JournalListRow[]
}
interface JournalDraft {
  /**
   * Either the fields themselves or the same list as JSON text, so a reader has to cope with both.
   */
  form: JournalFormField[] | string
  recipient_staff_list?: JournalPerson[]
  recipient_cc_staff_list?: JournalPerson[]
  update_time?: string
}

export const fetchJournalList = get<{ list: JournalTemplateRow[]; count: number }>('list')
export const queryJournalList = post<{ list: JournalTemplateRow[] }>('list')
export const fetchJournalCcMyTemplateList = get<{ list: JournalTemplateRow[] }>('getJournalCcMyTemplateList')
export const fetchJournalDetail = get<JournalTemplate>('detail')
export const addJournal = create('Add')
export const editJournal = post('Edit')
export const copyJournalTemplate = create('templateCopy')
export const deleteJournal = post('delete')
export const setJournalSetting = post('setSetting')
export const transferJournal = post('transfer')
export const fetchJournalIconList = () => get<string[]>('iconList')()

export const journalList = post<{ list: JournalDayGroup[]; count: number; pages: number }>('journalList')
/**
 * Calls the same action as journalList but expects plain rows instead of groups by day; the call
 * has to be one that the service answers in that shape.
 */
export const findJournals = post<{ list: JournalListRow[] }>('journalList')
export const journalDetail = post<JournalEntry>('journalDetail')
export const readJournal = get('read')
export const likeJournal = post('like')
export const discussJournal = create('discuss')
export const fetchJournalRelatedStaff = get<JournalPerson[]>('getJournalRelatedStaff')
export const journalDelete = post('journalDelete')
export const submitJournal = create('submit')
export const journalEdit = post('journalEdit')
export const saveJournalDraft = post('saveDraft')
export const fetchJournalDraft = get<JournalDraft | null>('getDraft')

/** How a template stands: in the present stretch or, of one's own, in all of them. */
export interface JournalStatCard extends Omit<JournalTemplate, 'form'> {
  id: Id
  form: JournalFormField[]
  owner_staff_name: string
  create_staff_name: string
  submit: number
  fault: number
  curr_cycle_fill: number
  is_default: number
}
export interface JournalStatCycle {
  type: number
  time: string
  full_time: string
  /**
   * Without it a stretch can't be recognised as the present one, and only its time is shown.
   */
  full_range?: { start: string; end: string }
  submit: number
  answer: number
}
export interface CyclePeople {
  journal_list: {
    journal_id: number
    staff_id: number
    real_name: string
    avatar: string
    release_time: string
  }[]
  answer: { staff_id: number; real_name: string; avatar: string }[]
}
export const fetchJournalStatistics = get<JournalStatCard[]>('statistics')
export const fetchJournalReceiveTimeList = get<JournalStatCycle[]>('getJournalReceiveTimeList')
export const statisticsByTimeCycleJournalId = post<CyclePeople>('statisticsByTimeCycleJournalId')
export const fetchJournalCycleStaffList = get<CyclePeople>('journalCycleStaffList')
export const exportJournal = post<{ path: string }>('exportJournal')
export const sendFillNotification = post('sendFillNotification')
