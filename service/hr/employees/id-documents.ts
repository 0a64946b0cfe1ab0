import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import type { Choices, EmployeeFile } from './employee-fields.ts'
import { isResidentId } from './resident-id.ts'

/** Kinds of identity documents that mean more than their name; the dictionary 证件类型 has all of them. */
export const IdDocument = { resident: 1, other: 5 } as const

/** Who registers has 0 for another document, which is also what stands there until he chooses; files have its own number. */
export const asRegistered = (type: number) => (type === IdDocument.other ? 0 : type)
export const registeredDocuments: Choices = dictionary('证件类型').map(({ id, title }) => [
  asRegistered(id),
  title,
])

/** A number as files keep it: people also write a small x at its end, and blanks around it. Papers print some within. */
export function documentNumber(written: string) {
  const number = written.trim().toUpperCase()
  const digits = number.replaceAll(/\s/g, '')
  return /^\d{15}(\d\d[\dX])?$/.test(digits) ? digits : number
}

export type IdNumber = Partial<Pick<EmployeeFile, 'id_card_type' | 'id_card'>>
/** That of a resident, in the short form that older ones have. Other documents get a new one when they are renewed. */
function residentNumber({ id_card_type = IdDocument.resident, id_card = '' }: IdNumber) {
  const number = documentNumber(id_card)
  const isOne = id_card_type === IdDocument.resident && isResidentId(number)
  return isOne ? number.replace(/^(\d{6})\d\d(\d{9}).$/, '$1$2') : ''
}
/** Whether their documents say that two are different people. */
export function areOthers(one: IdNumber, other: IdNumber) {
  const [number, another] = [residentNumber(one), residentNumber(other)]
  return number !== '' && another !== '' && number !== another
}

/** A kind as people read it, whoever has written it down. */
export const documentTitle = (type: number) => choiceTitle('证件类型', type || IdDocument.other)
