import { reactive, ref, watch } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { confirm } from '@/core/message.ts'
import { useAction } from '../action.ts'
import { sayRestored } from '../half-written.ts'
import { useUnsaved } from '../unsaved.ts'
import { type Field, fieldText, isEmpty, valueOf, valuesOf } from './fields.ts'

/** What `useRecord` gives, or a part of it. */
export interface Loaded<T> {
  readonly data?: T
  readonly state: 'none' | 'loading' | 'ready' | 'refused' | 'failed'
  readonly error: string
  reload(): unknown
}

/**
 * A part of a record that was loaded together with others, for a section or a list of its own.
 *
 *     <RecordList :source="partOf(file, ({ info }) => info.staffWork)" … />
 */
export const partOf = <T, P>(whole: Loaded<T>, pick: (data: T) => P): Loaded<P> => ({
  get data() {
    return whole.data === undefined ? undefined : pick(whole.data)
  },
  get state() {
    return whole.state
  },
  get error() {
    return whole.error
  },
  reload: () => whole.reload(),
})

/** What somebody wrote, and what stood there when he began. */
export interface Written<R> {
  now: Partial<R>
  began: Partial<R>
}

/**
 * Keeps the values of a form up with their record: when somebody else changes that, what hasn't been touched in the form
 * follows, and what has stays as it was written.
 *
 *     const edits = keepUp(values)
 *     watch(() => record, () => edits.follow(valuesOf(fields, record)))
 */
export function keepUp<R extends object>(values: R) {
  const textOf = (key: string, of = values) => JSON.stringify(of[key as keyof R])
  const before = new Map(Object.keys(values).map((key) => [key, textOf(key)]))
  const changed = new Set<string>()
  const isTouched = (key: string) => textOf(key) !== before.get(key)
  /** Takes over what was changed in a copy beside the form, and nothing else; `began` is how the form was then. */
  function take(part: Partial<R>, began: Partial<R>) {
    for (const key of Object.keys(part)) {
      if (textOf(key, part as R) === textOf(key, began as R)) continue
      if (textOf(key) !== textOf(key, began as R)) changed.add(key)
      values[key as keyof R] = part[key as keyof R]!
    }
  }
  return {
    /** What is written now has been saved. */
    saved() {
      for (const key of before.keys()) before.set(key, textOf(key))
      changed.clear()
    },
    isDirty: () => [...before.keys()].some(isTouched),
    follow(now: R) {
      for (const key of Object.keys(now)) {
        if (textOf(key, now) === before.get(key)) continue
        if (isTouched(key)) changed.add(key)
        else values[key as keyof R] = now[key as keyof R]
        before.set(key, textOf(key, now))
      }
    },
    take,
    /** How it would stand if nobody had written here. */
    began: () =>
      Object.fromEntries(
        [...before].map(([key, text]) => [
          key,
          text === undefined ? undefined : (JSON.parse(text) as unknown),
        ]),
      ) as R,
    /** What has been written, over what was there; nothing where nothing was. */
    written(): Written<R> | undefined {
      const touched = [...before.keys()].filter(isTouched)
      const now = Object.fromEntries(touched.map((key) => [key, values[key as keyof R]]))
      const began = Object.fromEntries(
        touched.flatMap((key) => {
          const text = before.get(key)
          return text === undefined ? [] : [[key, JSON.parse(text)]]
        }),
      )
      return touched.length ? ({ now, began } as Written<R>) : undefined
    },
    /** Somebody else has changed it since the person began to. */
    isContested: (key: string) => changed.has(key) && isTouched(key),
  }
}

/**
 * `keepUp` for a form in which somebody writes: whoever takes it away asks first, and what is half written waits for him
 * under the name `what`, which tells the record from all others. It is there again after `begin`, once the form is.
 * What a new record begins with, such as today's date, is nobody's: it may be another one by then.
 */
export function useKeptUp<R extends object>(what: string, values: R, { stays = false, isNew = false } = {}) {
  const edits = keepUp(values)
  const unsaved = useUnsaved(`form.${what}`, edits.written, { outlasts: true, stays })
  return {
    ...edits,
    isContested: (key: string) => !isNew && edits.isContested(key),
    begin() {
      const left = unsaved.begin()
      if (!left) return
      edits.take(left.now, left.began)
      sayRestored()
    },
    saved() {
      edits.saved()
      unsaved.keep()
    },
  }
}

/** Asks who has changed the same fields as somebody else; `record` says what they hold now. */
export async function confirmOver<R extends object>(
  fields: readonly Field<R>[],
  record: R,
  isContested: (key: string) => boolean,
) {
  const theirs = fields
    .filter((field) => Object.keys(valuesOf([field])).some(isContested))
    .map((field) => {
      const name = field.label || field.title || field.placeholder
      return isEmpty(valueOf(field, record))
        ? `清空“${name}”`
        : `将“${name}”改为“${fieldText(field, record)}”`
    })
  return (
    !theirs.length ||
    confirm(`您填写期间，他人已${theirs.join('、')}。是否以您填写的内容为准？`, {
      ok: '保存',
      cancel: '返回',
    })
  )
}

/**
 * What a form holds of a record, and how it is sent. What was typed stays until the service has taken it, and the record
 * itself isn't touched. Where somebody else has changed meanwhile what was also changed here, it asks first.
 *
 *     const { values, sending, submit } = useEdits(() => record, () => fields, { keep: `shift.${id}`, send, ok: '保存成功' })
 *     const reply = await submit(() => form.value.validate())
 *
 * `send` also gets how the fields stood when nobody had touched them here: with that, the service keeps what others change
 * while the form is on its way.
 *
 * After `stop` it shows what was sent, whatever becomes of the record.
 */
export function useEdits<R extends object>(
  record: () => Partial<R> | undefined,
  fields: () => readonly Field<R>[],
  {
    keep,
    stays,
    isNew,
    send,
    ok,
  }: {
    /** The name under which what is half written waits for its writer. */
    keep: string
    /** Also when the form is closed. */
    stays?: boolean
    /** The record only says what is proposed for a new one. */
    isNew?: boolean
    send(values: R, began: R): Promise<ServiceReply<unknown>>
    ok?: string | ((reply: ServiceReply<unknown>) => string)
  },
) {
  const values = reactive(valuesOf(fields(), record())) as R
  const edits = useKeptUp(keep, values, { stays, isNew })
  edits.begin()
  const stop = watch(record, () => edits.follow(valuesOf(fields(), record())))

  const mayOverwrite = () => confirmOver(fields(), record() as R, edits.isContested)
  const sending = useAction(send, { ok })
  /** The reply of a success, else nothing. */
  async function submit(validate: () => Promise<boolean | undefined>) {
    if (sending.busy || !(await validate()) || !(await mayOverwrite())) return
    const reply = await sending.run(values, edits.began())
    if (reply) edits.saved()
    return reply
  }
  return { values, sending, submit, stop }
}

/** What is being edited, until another record takes the place of the one that was loaded. */
export function useEdited<T>(source: () => Loaded<unknown>) {
  const edited = ref<T>()
  watch(
    () => source().state === 'ready',
    (ready) => ready || (edited.value = undefined),
    { flush: 'sync' },
  )
  return edited
}
