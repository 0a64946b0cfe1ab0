const WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]

/** A resident identity number: region, date of birth, sequence and a check character that fits. */
export function isValidIdCardNumber(text: string) {
  if (!/^[1-9]\d{5}(18|19|20)\d{2}(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])\d{3}[\dX]$/i.test(text)) return false
  const sum = WEIGHTS.reduce((total, weight, at) => total + weight * Number(text[at]), 0)
  return '10X98765432'[sum % 11] === text[17]!.toUpperCase()
}

export const isValidMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** The mobile number that a text stands for, however it is written: 138 0000 0001, +86 138-0000-0001. */
export function mobileIn(text: string) {
  const digits = text
    .normalize('NFKC')
    .replace(/[\s\p{Pd}().]/gu, '')
    .replace(/^(?:\+|00)?86(?=1\d{10}$)/, '')
  return isValidMobile(digits) ? digits : undefined
}

/** Somebody's name as the service keeps it, however it is written: 王　伟, 阿依古丽 • 买买提, O’Brien. */
export const personName = (written: string) =>
  written
    .trim()
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/ ?(?:[·•‧・･∙⋅]|(?<=\p{sc=Han} ?)[.．]) ?/gu, '·')
    .replaceAll(/(?<=\p{sc=Han}) (?=\p{sc=Han})/gu, '')
    .replaceAll(/[’‘ʼ＇`´]/g, "'")
