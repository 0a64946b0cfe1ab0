import { type InferOutput, object, type ObjectEntries, type ObjectSchema, optional, unknown } from 'valibot'
import { type Member, readInput, refuse, type UploadedFile } from '../../frame.ts'
import { num } from '../../input.ts'

/** A way to change somebody's file: what it may be given, and what it does. */
export interface FileChange {
  fields: ObjectEntries
  run(me: Member, staff_id: number, given: object, sent: UploadedFile[]): void
}

export function fileChange<E extends ObjectEntries>(
  fields: E,
  run: (
    me: Member,
    staff_id: number,
    given: InferOutput<ObjectSchema<E, undefined>>,
    sent: UploadedFile[],
  ) => void,
): FileChange {
  const schema = object(fields)
  return { fields, run: (me, staff_id, given, sent) => run(me, staff_id, readInput(schema, given), sent) }
}

/** All of them in one call, whose `method` says which is meant. */
export function changesByMethod(changes: Record<number, FileChange>) {
  // Fields of one name can mean different things, so each change reads its own.
  const names = Object.values(changes).flatMap(({ fields }) => Object.keys(fields))
  return {
    fields: { ...Object.fromEntries(names.map((name) => [name, optional(unknown())])), method: num },
    run(me: Member, id: number, given: { method: number }, sent: UploadedFile[]) {
      const { run } = changes[given.method] ?? refuse('暂不支持修改该信息')
      run(me, id, given, sent)
    },
  }
}
