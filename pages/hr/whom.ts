import { namesOf } from './signing/before-sending.ts'

interface Person {
  real_name: string
}
/** A question about people whom somebody has chosen in a list, which it may cover. */
export const askAbout =
  (question: string) =>
  (people: readonly Person[] | Person): string =>
    `已选${namesOf([people].flat())}。${question}`
