import { type InferOutput, object, type ObjectEntries, type ObjectSchema } from 'valibot'
import { type Member, readInput, type UploadedFile } from '../frame.ts'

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
