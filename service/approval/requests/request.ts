import type { InferOutput, ObjectEntries, ObjectSchema } from 'valibot'
import type { Whereabouts } from '../../attendance/whereabouts.ts'
import type { Attendance } from '../../attendance/attendance.ts'
import type { Leaves } from '../../attendance/leaves/leaves.ts'
import type { TimeOff } from '../../attendance/leaves/time-off.ts'
import type { Member, UploadedFile } from '../../frame.ts'
import { ids, orNum, orText } from '../../input.ts'
import type { People, Staff } from '../../people/directory.ts'
import type { Standings } from '../../people/standings.ts'
import type { ApprovalType } from '../codes.ts'
import type { Condition } from '../kinds.ts'
import type { Approvals } from '../approvals.ts'

/** What requests are made with and have an effect on. */
export interface RequestMeans {
  people: People
  standings: Standings
  leaves: Leaves
  timeOff: TimeOff
  whereabouts: Whereabouts
  attendance: Attendance
  approvals: Pick<Approvals, 'store' | 'measureAnew'>
}

/** What a filled-in form comes to. */
export interface RequestContent {
  /** The values that choose the approvers, worked out here and never taken from the client. */
  condition?: Condition
  /** Field key, its usual name, and its value as people read it. */
  lines: [key: string, name: string, value: unknown][]
  /** How long it takes, where that counts. */
  hours?: number
  /** Whom it is about, when that isn't the applicant; only by name while he is still to come. */
  staff_id?: number
  newcomer?: string
  /** Whom it concerns as well: he gets a copy in any case, and hears when it is granted. */
  informed?: number[]
  /** What the record shows beside its lines, under the client's names. */
  details?: Record<string, unknown>
  /** Earlier approvals that belong to it. */
  related?: number[]
  /** What was worked out for those who agree, and is carried out just so: fields of the request's own, `inner` ones. */
  agreed?: Record<string, unknown>
}

/** What every form sends beside its own fields. */
export const approverFields = { approved_by: orText(), cc: ids }
/** The same for forms that may do without consent. */
export const consentFields = { ...approverFields, approval_status: orNum() }
export type Approvers = Input<typeof approverFields> & {
  /** Forms that show their steps name the people of each; `approved_by` is for the others. */
  steps?: number[][]
  /** Some forms bring their files along instead of uploading them before. */
  files?: UploadedFile[]
}

export type Input<E extends ObjectEntries> = InferOutput<ObjectSchema<E, undefined>>

/** A type of request: what its form sends, how that reads, and what it changes. */
export interface RequestType<E extends ObjectEntries = ObjectEntries> {
  type: ApprovalType
  /** The call by which its form sends it; without one only modules do. */
  call?: string
  fields: E
  /** Those of them that modules fill in, and nobody who sends the call. */
  inner?: readonly (keyof E)[]
  /** Lists and rules that the form needs beside the settings of every kind. */
  settings?(staff: Staff): Record<string, unknown>
  read(form: Input<E>, staff: Staff, me: Member): RequestContent
  /** The first day that it is for: whom it is about has to work here then, or nobody decides on it any more. */
  from?(form: Input<E>): string
  /** The department that it asks to take somebody in: whoever leads that agrees. */
  into?(form: Input<E>): number
  /** It has been sent; may still refuse. */
  sent?(id: number, form: Input<E>, staff: Staff): void
  approved?(id: number, form: Input<E>, staff: Staff): void
  /** It is to be taken back after it was approved; refuses what can't be undone any more. */
  revoking?(id: number, staff: Staff): void
  /** It was refused or revoked, also after it had been approved. */
  undone?(id: number, staff: Staff): void
}

/** Forgets which fields a request has, so that all of them fit in one list; the call checks them. */
export const requestType = <E extends ObjectEntries>(one: RequestType<E>) => one as unknown as RequestType
