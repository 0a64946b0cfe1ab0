import { type InferOutput, object, type ObjectEntries, type ObjectSchema } from 'valibot'
import { type Member, readInput } from '../frame.ts'

/** A way to change somebody's file: what it may be given, and what it does. */
export interface FileChange {
  fields: ObjectEntries
  run(me: Member, staff_id: number, given: object): void
}

export function fileChange<E extends ObjectEntries>(
  fields: E,
  run: (me: Member, staff_id: number, given: InferOutput<ObjectSchema<E, undefined>>) => void,
): FileChange {
  const schema = object(fields)
  return { fields, run: (me, staff_id, given) => run(me, staff_id, readInput(schema, given)) }
}
