import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import type { Choices } from './employee-fields.ts'

/** Kinds of identity documents that mean more than their name; the dictionary 证件类型 has all of them. */
export const IdDocument = { resident: 1, other: 5 } as const

/** Who registers has 0 for another document, which is also what stands there until he chooses; files have its own number. */
export const asRegistered = (type: number) => (type === IdDocument.other ? 0 : type)
export const registeredDocuments: Choices = dictionary('证件类型').map(({ id, title }) => [
  asRegistered(id),
  title,
])

/** A number as files keep it: people also write a small x at its end, and blanks around it. */
export const documentNumber = (written: string) => written.trim().toUpperCase()

/** A kind as people read it, whoever has written it down. */
export const documentTitle = (type: number) => choiceTitle('证件类型', type || IdDocument.other)
