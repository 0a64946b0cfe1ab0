import {
  type InferOutput,
  object,
  type ObjectEntries,
  type ObjectSchema,
  optional,
  record,
  string,
  unknown,
} from 'valibot'
import { type Member, readInput, refuse, type UploadedFile } from '../../frame.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { num } from '../../input.ts'

/** What a form sends. `began` is how its fields stood when nobody had touched them there. */
export type Sent = Record<string, unknown> & { began?: Record<string, unknown> }

/** A way to change somebody's file: what it may be given, and what it does. */
export interface FileChange {
  fields: ObjectEntries
  /** `now` is how all that stands by now, in the same names: it keeps what wasn't changed in the form. */
  run(me: Member, staff_id: number, given: Sent, files: UploadedFile[], now?: object): void
}

export function fileChange<E extends ObjectEntries>(
  fields: E,
  run: (
    me: Member,
    staff_id: number,
    given: InferOutput<ObjectSchema<E, undefined>>,
    files: UploadedFile[],
  ) => void,
): FileChange {
  const schema = object(fields)
  return {
    fields,
    run: (me, staff_id, given, files, now = {}) =>
      run(me, staff_id, readInput(schema, { ...given, ...untouched(given, now) }), files),
  }
}

/** What a form has left as it was, as it stands by now. */
export function untouched({ began = {}, ...given }: Sent, now: object) {
  const touched = changedIn(given, began)
  const rest = Object.keys(began).filter((name) => !touched.includes(name))
  return only(now, rest)
}

/** The fields of a call as they were sent, for the change that reads them. */
export const asSent = (...changes: FileChange[]) => ({
  ...Object.fromEntries(
    changes.flatMap(({ fields }) => Object.keys(fields).map((name) => [name, optional(unknown())])),
  ),
  began: optional(record(string(), unknown())),
})

/** All of them in one call, whose `method` says which is meant. */
export function changesByMethod(changes: Record<number, FileChange>) {
  return {
    // Fields of one name can mean different things, so each change reads its own.
    fields: { ...asSent(...Object.values(changes)), method: num },
    run(me: Member, id: number, given: Sent & { method: number }, files: UploadedFile[], now?: object) {
      const { run } = changes[given.method] ?? refuse('暂不支持修改该信息')
      run(me, id, given, files, now)
    },
  }
}
