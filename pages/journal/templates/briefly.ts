/** What a template asks for, in three lines at most. */
export const briefly = (titles: readonly string[]) =>
  titles.length > 2 ? [...titles.slice(0, 2), '其他事项'] : [...titles]
