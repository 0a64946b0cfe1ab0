import type { Id } from '@bridge'
import { defineComponent, h, useTemplateRef } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import type { CustomValues } from '@/kit/custom/definition.ts'
import type { Field } from '@/kit/form/fields.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import type { DurationQuery, SentApproval } from '../api.ts'
import type { ApprovalType } from '../kinds.ts'
import type { ApprovalFormSettings, ApproverEntry, ApproverStep } from '../types.ts'
import StandardRequestForm from './StandardRequestForm.vue'

/** What every request carries beside its own fields. */
export interface Attached {
  file: StoredFile[]
  file_img: StoredFile[]
  /** What the company has added to the form. */
  custom?: CustomValues
}
/** How long something takes, as the service counts it; empty until both ends are known. */
interface Duration {
  hour?: number
  day?: number
}

/** A form while it is filled in; `A` is what the service answers to it. */
export interface Filling<R extends object, A extends object = object> {
  record: R & Attached
  settings: ApprovalFormSettings
  /** Each is missing until it has arrived. */
  answers: Partial<A>
  duration: Duration
  /** What the company calls a field. */
  label(field: string, own: string): string
}

/** All that the page of a request form shows and lets the person change. */
export interface Workflow<R extends object, A extends object> extends Filling<R, A> {
  tab: 'form' | 'records'
  /** What the way consists of, where it is shown in steps. */
  steps: ApproverStep[]
  approvers: ApproverEntry[]
  /** Who gets a copy. */
  copies: ApproverEntry[]
  /** How many drafts of this kind there are. */
  drafts: number
  /** When the draft or request that the form was filled from was saved. */
  savedAt: string
  /** It has been loaded once. */
  ready: boolean
  loading: boolean
  /** What the person has asked for and waits for. */
  doing: '' | 'saving' | 'sending'
  /** Why there is nothing to fill in. */
  error: string
}

/** A question to the service that follows the fields: asked again whenever `of` gives something else. */
export interface Ask<F, Answer> {
  /** What is asked; nothing while there is nothing to ask. */
  of(filling: F): object | undefined
  ask(question: never): Promise<ServiceReply<Answer>>
  /** Puts what the service says into the record; it isn't what the person has written. */
  take?(answer: Answer, filling: F): void
}
type Approvers = Pick<ApprovalFormSettings, 'default_approver' | 'default_cc' | 'steps'>
interface Source<R extends object> {
  settings(): Promise<ServiceReply<ApprovalFormSettings>>
  approvers(condition: object): Promise<ServiceReply<Approvers>>
  /** The record from what a draft or an earlier request holds; a new one from nothing. */
  read(content: unknown, settings: ApprovalFormSettings): R
  /** What a draft holds. */
  draft(filling: Filling<R>): object
  /** How those who decide and get copies are sent. */
  people(steps: readonly ApproverStep[], people: readonly ApproverEntry[]): object
}

/**
 * A kind of request: its fields, and what its approvers depend on. Settings, drafts, approvers, attachments,
 * sending and the list of earlier requests are the same for all. A record with an `applicant` is about him.
 */
export interface RequestForm<R extends object, A extends object = object> {
  type: ApprovalType
  /** The company's own form, where `type` is 0. */
  template_id?: Id
  name: string
  /** What a new form holds. */
  defaults(): R
  /** Answers that every new form needs, such as what fields choose from. When others change them, they are asked for anew. */
  load?(): Promise<ServiceReply<Partial<A>>>
  /** The newest answer wins, and sending waits for it. */
  asks?: { [K in keyof A]?: Ask<Filling<R, A>, A[K]> }
  fields: readonly Field<R>[] | ((filling: Filling<R, A>) => readonly Field<R>[])
  /** Puts right what a draft or an earlier request brought along. */
  restore?(filling: Filling<R, A>): void
  /** The stretch whose length the service counts once both ends are known. */
  duration?(filling: Filling<R, A>): Omit<DurationQuery, 'type'>
  /** What the approvers depend on, where the company lets them depend on it; nothing while it isn't known. */
  flow?(filling: Filling<R, A>): object | undefined
  /** Whose leaders approve where the company has no flow of its own for this kind. */
  leaders?(filling: Filling<R, A>): { staff_id: Id } | { depart_id: Id } | undefined
  /** Asks the person before it is sent, where that may be a slip. */
  doubt?(filling: Filling<R, A>): string | undefined
  /** What is sent, if it isn't just the record. */
  payload?(filling: Filling<R, A>): object
  send(payload: object): Promise<ServiceReply<SentApproval>>
  /** Where settings and approvers come from and how it is stored, if not as with the standard kinds. */
  source?: Source<R>
}

/**
 * The page of a request form.
 *
 *     export const overtime = requestForm({
 *       type: ApprovalType.overtime,
 *       name: '加班',
 *       defaults: () => ({ start_time: '', end_time: '', remarks: '' }),
 *       fields: (filling) => [...stretch<Overtime>(filling, '加班'), notes('remarks', '加班事由')],
 *       duration: ({ record }) => endsOf(record),
 *       flow: byLength,
 *       send: senWorkovertimeApproval,
 *     })
 *
 * One that is about somebody else, and asks for what is known of him:
 *
 *     asks: { who: { of: ({ record }) => ({ staff_id: record.applicant }), ask: fetchApprovalStaffInfo } },
 *     fields: ({ answers }) => [shown('post', '岗位', { show: () => answers.who?.post_name ?? '' }), …],
 *     leaders: ({ record }) => ({ staff_id: record.applicant }),
 */
export const requestForm = <R extends object, A extends object = object>(form: RequestForm<R, A>) =>
  defineComponent({
    name: 'RequestForm',
    setup(_, { expose, slots }) {
      const page = useTemplateRef<{ refresh(byHand: boolean): unknown }>('page')
      expose({ refresh: (byHand: boolean) => page.value?.refresh(byHand) })
      return () =>
        h(StandardRequestForm, { ref: 'page', form: form as unknown as RequestForm<object> }, slots)
    },
  })
