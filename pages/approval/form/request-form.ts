import { defineComponent, h, useTemplateRef } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import type { Field } from '@/kit/form/fields.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import type { DurationQuery, Sent } from '../api.ts'
import type { ApprovalType } from '../kinds.ts'
import type { ApprovalFormSettings } from '../types.ts'
import StandardRequestForm from './StandardRequestForm.vue'

/** What every request carries beside its own fields. */
export interface Attached {
  file: StoredFile[]
  file_img: StoredFile[]
}
/** How long something takes, as the service counts it; empty until both ends are known. */
export interface Duration {
  hour?: number
  day?: number
}

/** A form while it is filled in. */
export interface Filling<R extends object, L extends object = object> {
  record: R & Attached
  settings: ApprovalFormSettings
  /** Empty until they have arrived. */
  lists: Partial<L>
  duration: Duration
  /** What the company calls a field. */
  label(field: string, own: string): string
}

/**
 * A kind of request: its fields, and what its approvers depend on. Settings, drafts, approvers, attachments,
 * sending and the list of earlier requests are the same for all.
 */
export interface RequestForm<R extends object, L extends object = object> {
  type: ApprovalType
  name: string
  /** What a new form holds. */
  defaults(): R
  /** What fields choose from; loaded anew before every fill. */
  load?(): Promise<L>
  fields: readonly Field<R>[] | ((filling: Filling<R, L>) => readonly Field<R>[])
  /** Puts right what a draft or an earlier request brought along. */
  restore?(filling: Filling<R, L>): void
  /** The stretch whose length the service counts; nothing while an end is missing. */
  duration?(filling: Filling<R, L>): Omit<DurationQuery, 'type'> | undefined
  /** What the approvers depend on, where the company lets them depend on it; nothing while it isn't known. */
  flow?(filling: Filling<R, L>): object | undefined
  /** What is sent, if it isn't just the record. */
  payload?(record: R): object
  send(payload: object): Promise<ServiceReply<Sent>>
}

/**
 * The page of a request form.
 *
 *     export const overtime = requestForm({
 *       type: ApprovalType.overtime,
 *       name: '加班',
 *       defaults: () => ({ start_time: '', end_time: '', remarks: '' }),
 *       fields: [dateTime('start_time', '开始时间'), dateTime('end_time', '结束时间'), notes('remarks', '加班事由')],
 *       duration: ({ record }) => stretchOf(record),
 *       flow: ({ duration }) => ({ time: duration.hour, day: duration.day }),
 *       send: senWorkovertimeApproval,
 *     })
 */
export const requestForm = <R extends object, L extends object = object>(form: RequestForm<R, L>) =>
  defineComponent({
    name: 'RequestForm',
    setup(_, { expose }) {
      const page = useTemplateRef<{ refresh(byHand: boolean): unknown }>('page')
      expose({ refresh: (byHand: boolean) => page.value?.refresh(byHand) })
      return () => h(StandardRequestForm, { ref: 'page', form: form as unknown as RequestForm<object> })
    },
  })
