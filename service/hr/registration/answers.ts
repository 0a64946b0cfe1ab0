import { refuse } from '../../frame.ts'
import { type Brought, only } from '../entry/candidate-fields.ts'
import { faultsIn } from './faults.ts'
import type { RegistrationForm } from './registration-form.ts'

export type Answers = Record<string, unknown>

/**
 * What somebody has filled in, as far as it is asked: fields of his own, and the lines of lists. A refusal says which field
 * it is about. `pictures` are those that are there, by their fields.
 */
export function readAnswers(
  parts: ReturnType<RegistrationForm['of']>,
  answers: Answers,
  { pictures, today }: { pictures: Record<string, string>; today: string },
) {
  const flat: Answers = {}
  const lines: [Brought, Answers][] = []
  for (const { part, list, fields } of parts) {
    const told = [answers[part] ?? (list ? [] : {})].flat() as Answers[]
    told.forEach((answer, line) => {
      const stop = (field: string, why: string) => refuse(why, 422, { part, line, field })
      const valueOf = ({ f, kind }: (typeof fields)[number]) => (kind === 'picture' ? pictures[f] : answer[f])
      const missing = fields.find((field) => field.r && String(valueOf(field) ?? '').trim() === '')
      if (missing) stop(missing.f, `请填写${missing.n}`)
      const taken = trimmed(only(answer, fields.map(({ f }) => f))) // prettier-ignore
      const [fault] = Object.entries(faultsIn(taken, today))
      if (fault) stop(...fault)
      if (list) lines.push([list, taken])
      else Object.assign(flat, taken)
    })
  }
  return { flat, lines }
}

const trimmed = (answers: Answers): Answers =>
  Object.fromEntries(
    Object.entries(answers).map(([f, value]) => [f, typeof value === 'string' ? value.trim() : value]),
  )
