/** Days, `YYYY-MM-DD` or the start of a time, as people read them. */

/** 2026年9月12日 */
export const dayInWords = (day: string) => `${Number(day.slice(0, 4))}年${monthDay(day)}`
/** 9月12日, where the year is plain. */
export const monthDay = (day: string) => `${Number(day.slice(5, 7))}月${Number(day.slice(8, 10))}日`
