/** One of the answers that a question offers. */
interface OfferedAnswer {
  /** Tells it from the others while it is written. */
  local: number
  name: string
  /** The service's own number, once it has one. */
  id?: number
}

/** A question as it is designed. Modules add what only their kinds have, and say how it is stored. */
export interface Question {
  /** Tells it from the others while the form is designed. */
  local: number
  type: number
  name: string
  tip: string
  required: boolean
  /** Only of kinds that offer answers. */
  choices: OfferedAnswer[]
  /** "其他" is offered, too. */
  other: boolean
}

/** A kind of question in the palette. */
export interface QuestionKind<Q extends Question> {
  type: number
  name: string
  about: string
  /** Address of its picture. */
  icon: string
  /** What has to be minded with its answers. */
  note?: string
  /** What a new one begins with, beside what all have. */
  begin?: Partial<Q>
  /** How many answers a new one offers. */
  offers?: number
}

let last = 0
const nextLocal = () => ++last

export const newChoice = (name = '', id?: number): OfferedAnswer => ({ local: nextLocal(), name, id })

/** A question of this kind; `own` says what is known of it already. */
export function newQuestion<Q extends Question>(kind: QuestionKind<Q>, own: Partial<Q> = {}): Q {
  const choices = Array.from({ length: kind.offers ?? 0 }, (_, at) => newChoice(`选项${at + 1}`))
  const begin = { type: kind.type, name: '', tip: '', required: false, choices, other: false }
  return { ...begin, ...structuredClone(kind.begin), ...own, local: nextLocal() } as unknown as Q
}

/** Questions that were designed in a window that has ended: there is nothing in this one from which they can't be told. */
export const taken = <Q extends Question>(questions: readonly Q[]) =>
  JSON.parse(JSON.stringify(questions), (key, value: unknown) =>
    key === 'local' ? nextLocal() : value,
  ) as Q[]

/** How many answers can be chosen. */
export const mostAnswers = ({ choices, other }: Question) => choices.length + Number(other)

/** 01, 02 … 10 */
export const numberOf = (at: number) => String(at + 1).padStart(2, '0')
