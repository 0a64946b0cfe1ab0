import type { ServiceReply } from '@/core/http.ts'
import type { Field } from '../form/fields.ts'
import { showOver } from './overlay.ts'

export interface FieldsQuestion<R extends object, T> {
  title: string
  /** The name under which what is half written waits for its writer: it tells what is asked about from all else. */
  keep: string
  /** It waits also when the dialog is closed, until it is sent. */
  stays?: boolean
  /** A function where they depend on what is loaded. */
  fields: readonly Field<R>[] | (() => readonly Field<R>[])
  /** What must be known before it is filled in. */
  note?: string
  /** What the form begins with. */
  record?: Partial<R>
  /** That is only proposed, and stored nowhere. */
  isNew?: boolean
  /** Loads what the form begins with, and again when somebody else changes it meanwhile. */
  load?(): Promise<ServiceReply<Partial<R>>>
  send(values: R, began: R): Promise<ServiceReply<T>>
  /** "取消" leaves what was typed to the opener, who may begin with it the next time. */
  cancelled?(values: R): void
  /** What is said about success. */
  ok?: string
  /** The button that sends it. */
  button?: string | ((values: R) => string)
  /** Enter in a line of text goes on instead of sending it. */
  onlyByButton?: boolean
  columns?: number
  width?: number
}

/**
 * A form in a dialog: the reply of the service once it has taken it, or null when the person closes it. A refusal
 * leaves it open, with what was typed.
 *
 *     const added = await askFields({ title: '新增合同公司', keep: 'company.new', fields: [text('company_name', '公司名称', must)], send: addCompany })
 *     if (added) companies.reload()
 *
 *     askFields({ title: '编辑公司', keep: `company.${id}`, fields, load: () => fetchCompany({ id }), send: editCompany })
 */
export async function askFields<R extends object, T>(question: FieldsQuestion<R, T>) {
  let reply: ServiceReply<T> | null = null
  await showOver(() => import('./FieldsDialog.vue'), {
    question: question as unknown as FieldsQuestion<object, unknown>,
    onSent: (sent: ServiceReply<unknown>) => (reply = sent as ServiceReply<T>),
  })
  return reply as ServiceReply<T> | null
}
