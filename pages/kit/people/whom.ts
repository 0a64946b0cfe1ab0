interface Person {
  real_name: string
}
/** Names in a row, the first of many. */
export const namesOf = (people: readonly Person[]) => {
  const names = people.slice(0, 3).map(({ real_name }) => real_name)
  return names.join('、') + (people.length > names.length ? `等${people.length}人` : '')
}
/**
 * A question about people whom somebody has chosen in a list, which it may cover.
 *
 *     const remove = useAction(deleteStaff, { ask: askAbout('确定要删除员工吗？'), then: list.reload })
 */
export const askAbout =
  (question: string) =>
  (people: readonly Person[] | Person): string =>
    `已选${namesOf([people].flat())}。${question}`
