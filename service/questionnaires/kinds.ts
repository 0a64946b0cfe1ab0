/** Where pages ask for all of it. */
export const BASE = 'desktop/questionnaire.Questionnaire'

/** The kinds of questions; the codes are on the wire. */
export const QuestionType = {
  single: 1,
  multiple: 2,
  text: 3,
  mobile: 4,
  idCard: 5,
  pictures: 6,
  region: 7,
  date: 8,
} as const

export const QuestionnaireStatus = { draft: 0, published: 1, paused: 2, ended: 3 } as const

/** Who can fill in: whoever has the link, or only who was asked. */
export const Range = { anybody: 1, company: 2 } as const

export const offersChoices = (type: number) => type === QuestionType.single || type === QuestionType.multiple
