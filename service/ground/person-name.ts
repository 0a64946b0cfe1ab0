/**
 * Somebody's name as his identity card has it, however it is written: 王　伟, 阿依古丽 • 买买提, O’Brien. Blanks between
 * Chinese characters are no part of it; in a foreign name, such as David 王, they are.
 */
export const personName = (written: string) =>
  written
    .trim()
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/ ?(?:[·•‧・･∙⋅]|(?<=\p{sc=Han} ?)[.．]) ?/gu, '·')
    .replaceAll(/(?<=\p{sc=Han}) (?=\p{sc=Han})/gu, '')
    .replaceAll(/[’‘ʼ＇`´]/g, "'")
