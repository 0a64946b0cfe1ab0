import type { InferOutput, ObjectEntries, ObjectSchema } from 'valibot'
import type { Member } from '../frame.ts'
import type { Staff } from '../people/directory.ts'
import type { ApprovalType } from './codes.ts'
import type { Condition } from './kinds.ts'

/** What a filled-in form comes to. */
export interface Made {
  /** The values that choose the approvers, worked out here and never taken from the client. */
  condition?: Condition
  /** Field key, its usual name, and its value as people read it. */
  lines: [key: string, name: string, value: unknown][]
  /** Whom it is about, when that isn't the applicant. */
  staff_id?: number
}

type Input<E extends ObjectEntries> = InferOutput<ObjectSchema<E, undefined>>

/** A type of request: what its form sends, how that reads, and what it changes. */
export interface Request<E extends ObjectEntries = ObjectEntries> {
  type: ApprovalType
  /** The call that sends it. */
  call: string
  fields: E
  read(form: Input<E>, staff: Staff, me: Member): Made
  /** It has been sent; may still refuse. */
  sent?(id: number, form: Input<E>, staff: Staff): void
  approved?(id: number): void
  /** It was refused or revoked, also after it had been approved. */
  undone?(id: number): void
}

/** Forgets which fields a request has, so that all of them fit in one list; the call checks them. */
export const request = <E extends ObjectEntries>(one: Request<E>) => one as unknown as Request
