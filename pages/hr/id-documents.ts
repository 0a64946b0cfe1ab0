/** Kinds of identity documents, by the numbers that files keep. */
export const ID_DOCUMENTS = {
  1: '居民身份证',
  2: '港澳居民居住证',
  3: '台湾居民居住证',
  4: '护照',
  5: '其他',
}

/** What there is to choose from. Who registers has another number for what isn't named. */
export const idDocuments = (other = 5) =>
  Object.entries(ID_DOCUMENTS).map(([type, label]) => ({ value: type === '5' ? other : Number(type), label }))
