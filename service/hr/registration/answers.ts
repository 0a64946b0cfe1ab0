import { refuse } from '../../frame.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { isWholePlace } from '../../ground/regions.ts'
import { faultsIn } from '../employees/faults.ts'
import type { Brought } from '../entry/candidate-fields.ts'
import type { RegistrationForm } from './registration-form.ts'

export type Answers = Record<string, unknown>
/** A line of a list. What he was shown has a number, and may have said something else. */
export interface ToldLine {
  list: Brought
  line: Answers
  id: number
  before: Answers
}

/** How far down he has to choose a place. */
const PLACES: [field: string, levels: number, says: string][] = [
  ['native_city_ids', 2, '请选择完整的籍贯'],
  ['city_ids', 3, '请选择完整的户籍城市'],
]

/** What can't be right in what he fills in, by field: also a place that he has chosen only in part. */
export function faultsFilledIn(answers: Answers, today: string) {
  const parts = PLACES.flatMap(([field, levels, says]) => {
    const codes = [answers[field] ?? []].flat().filter(Boolean).map(Number)
    return codes.length && !isWholePlace(codes, levels) ? [[field, says] as const] : []
  })
  return { ...faultsIn(answers, today), ...Object.fromEntries(parts) }
}

/**
 * What somebody has filled in, as far as it is asked: fields of his own, and the lines of lists. `wrote` are the names of
 * those that are other ones than they were when he `began`, and `shown` the numbers of the lines that stood there then.
 * All of it has to be right; a refusal says which field it is about. `pictures` are those that are there, by their fields.
 */
export function readAnswers(
  parts: ReturnType<RegistrationForm['of']>,
  answers: Answers,
  { began = {}, pictures, today }: { began?: Answers; pictures: Record<string, string>; today: string },
) {
  const flat: Answers = {}
  const wrote: string[] = []
  const lines: ToldLine[] = []
  const shown: number[] = []
  for (const { part, list, fields } of parts) {
    const linesOf = (given: Answers) => [given[part] ?? (list ? [] : {})].flat() as Answers[]
    const asked = (answer: Answers) => trimmed(only(answer, fields.map(({ f }) => f))) // prettier-ignore
    if (list) shown.push(...linesOf(began).flatMap(({ id }) => Number(id) || []))
    linesOf(answers).forEach((answer, line) => {
      const stop = (field: string, why: string) => refuse(why, 422, { part, line, field })
      const valueOf = ({ f, kind }: (typeof fields)[number]) => (kind === 'picture' ? pictures[f] : answer[f])
      const missing = fields.find((field) => field.r && String(valueOf(field) ?? '').trim() === '')
      if (missing) stop(missing.f, `请填写${missing.n}`)
      const taken = asked(answer)
      const [fault] = Object.entries(faultsFilledIn(taken, today))
      if (fault) stop(...fault)
      const id = Number(answer.id) || 0
      const before = asked(linesOf(began).find((one) => !list || (id && Number(one.id) === id)) ?? {})
      if (list) lines.push({ list, line: taken, id, before })
      else {
        Object.assign(flat, taken)
        wrote.push(...changedIn(taken, before))
      }
    })
  }
  return { flat, wrote, lines, shown }
}

const trimmed = (answers: Answers): Answers =>
  Object.fromEntries(
    Object.entries(answers).map(([f, value]) => [f, typeof value === 'string' ? value.trim() : value]),
  )
