import { dictionary } from '../../ground/dictionaries.ts'
import { PROBATION } from '../../people/directory.ts'
import { addDays, addMonths, daysBetween, isDay } from '../dates.ts'
import type { Employee, EmployeeChanges } from './employees.ts'
import { IdDocument } from './id-documents.ts'
import { toldBy } from './resident-id.ts'

interface Probation {
  probation_type: number
  /** Its first day, and the one on which it is over. */
  entry_time: string
  until: string
}

/** When a probation is over that begins on another day: so much later as it begins, if it is reckoned in months. */
export function probationUntil(first: string, { probation_type, entry_time: before, until }: Probation) {
  const months = dictionary('试用时间').findIndex(({ id }) => id === probation_type)
  const end = (day: string) => addDays(addMonths(`${day.slice(0, 7)}-01`, months), Number(day.slice(8)) - 1)
  const isReckoned = months > 0 && isDay(before) && isDay(until)
  return isReckoned ? addDays(end(first), daysBetween(end(before), until)) : until
}

type Contact = Pick<Employee, 'urgent_contact' | 'urgent_contact_number'>
/** A name that was misspelt, or another number, makes nobody else of him. */
const isSomebodyElse = (now: Contact, before: Contact) =>
  before.urgent_contact !== '' &&
  now.urgent_contact !== before.urgent_contact &&
  (now.urgent_contact_number !== before.urgent_contact_number ||
    ![...before.urgent_contact].some((character) => now.urgent_contact.includes(character)))

/**
 * What followed from a fact follows it when that was wrong. Whatever somebody has said otherwise stays, be it earlier or with
 * the change.
 */
export function withConsequences(changes: EmployeeChanges, before: Employee): EmployeeChanges {
  const now = { ...before, ...changes }
  const follows: EmployeeChanges = {}
  /** Forms also send what nobody has touched in them. */
  function follow<N extends keyof EmployeeChanges & keyof Employee>(
    name: N,
    from: Employee[N] | undefined,
    to: EmployeeChanges[N],
  ) {
    if (from !== to && now[name] === before[name] && before[name] === from) follows[name] = to
  }

  const card = now.id_card_type === IdDocument.resident ? toldBy(now.id_card) : undefined
  const former = before.id_card_type === IdDocument.resident ? toldBy(before.id_card) : undefined
  if (card) {
    follow('birth', before.birth && former?.birth, card.birth)
    follow('sex', before.sex && former?.sex, card.sex)
  }

  const { entry_time: first } = now
  follow('company_age_start_time', before.entry_time, first)
  if (first !== before.entry_time && now.employee_status === PROBATION && !changes.to_formal_time)
    follows.to_formal_time = probationUntil(first, { ...before, until: before.to_formal_time })

  if (isSomebodyElse(now, before)) follow('urgent_relation', before.urgent_relation, '')
  return { ...changes, ...follows }
}
