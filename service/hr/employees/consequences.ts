import { dictionary } from '../../ground/dictionaries.ts'
import { PROBATION, REGULAR } from '../../people/directory.ts'
import { addDays, addMonths, daysBetween, isDay } from '../../ground/days.ts'
import type { Employee, EmployeeChanges } from './employees.ts'
import { IdDocument } from './id-documents.ts'
import { toldBy } from './resident-id.ts'

interface Probation {
  probation_type: number
  /** Its first day, and the one on which it is over. */
  entry_time: string
  until: string
}

/** The choice among its lengths that stands for none. */
export const NO_PROBATION = 69

/** When a probation is over that begins on another day: so much later as it begins, if it is reckoned in months. */
export function probationUntil(first: string, { probation_type, entry_time: before, until }: Probation) {
  if (!isDay(until)) return until
  const end = endOfProbation(before, probation_type)
  if (end) return addDays(endOfProbation(first, probation_type), daysBetween(end, until))
  // Who has none is a regular employee from his first day, whichever that is.
  return until === before || until < first ? first : until
}
/** Nothing where it has no end that can be reckoned. */
export function endOfProbation(first: string, probation_type: number) {
  const months = dictionary('试用时间').findIndex(({ id }) => id === probation_type)
  if (months <= 0 || !isDay(first)) return ''
  return addDays(addMonths(`${first.slice(0, 7)}-01`, months), Number(first.slice(8)) - 1)
}

/** A company's rules make people regular up to so many days before or after the end of their probation. */
const RULED = 2

/** What follows from his first day. */
function sinceFirstDay(first: string, before: Employee): EmployeeChanges {
  const { entry_time, company_age_start_time: since, to_formal_time: until, probation_type } = before
  const end = endOfProbation(entry_time, probation_type)
  const isRuled = end && isDay(until) && Math.abs(daysBetween(end, until)) <= RULED
  return {
    ...(since === entry_time && { company_age_start_time: first }),
    ...(before.first_working_time === entry_time && { first_working_time: first }),
    ...(before.employee_status === PROBATION &&
      isRuled && { to_formal_time: probationUntil(first, { ...before, until }) }),
  }
}

type Person = Pick<Employee, 'id_card_type' | 'id_card' | 'birth' | 'sex'>

/** What his identity number tells, where nobody knew better than the former one. */
export function toldByCard(now: Person, before: Person): Partial<Person> {
  const cardOf = ({ id_card_type, id_card }: Person) =>
    id_card_type === IdDocument.resident ? toldBy(id_card) : undefined
  const card = cardOf(now)
  const former = cardOf(before)
  if (!card || now.id_card === before.id_card) return {}
  // Forms also send what nobody has touched in them.
  const follows = (name: 'birth' | 'sex') =>
    now[name] === before[name] && (!before[name] || before[name] === former?.[name])
  return { ...(follows('birth') && { birth: card.birth }), ...(follows('sex') && { sex: card.sex }) }
}

/** Whether another is to be called when something happens. A name that was misspelt is still his. */
const isAnother = (now: Employee, before: Employee) =>
  before.urgent_contact !== '' &&
  now.urgent_contact !== before.urgent_contact &&
  (now.urgent_contact_number !== before.urgent_contact_number ||
    ![...before.urgent_contact].some((character) => now.urgent_contact.includes(character)))

/** Whoever turns out to have no probation is a regular employee from his first day, and doesn't become one later. */
function withoutProbation(now: Employee, before: Employee, today: string): EmployeeChanges {
  if (now.probation_type !== NO_PROBATION || before.probation_type === NO_PROBATION) return {}
  const { entry_time, to_formal_time: day, employee_status: status } = now
  return {
    ...(status === PROBATION && { employee_status: REGULAR }),
    ...((day < entry_time || day > today) && { to_formal_time: '' }),
  }
}

/** What followed from a fact follows it when that is put right, unless somebody says otherwise or has done so before. */
export function withConsequences(changes: EmployeeChanges, before: Employee, today: string): EmployeeChanges {
  const now = { ...before, ...changes }
  const { entry_time: first } = now
  const isSince = [now.to_formal_time, before.to_formal_time].every((day) => day === before.entry_time)
  return {
    ...(first !== before.entry_time && sinceFirstDay(first, before)),
    ...(isAnother(now, before) && { urgent_relation: '' }),
    ...changes,
    // Who was a regular employee from his first day is so from the other one, too.
    ...(isSince && { to_formal_time: first }),
    ...toldByCard(now, before),
    ...withoutProbation(now, before, today),
  }
}
