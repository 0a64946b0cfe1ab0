/** The sign of a file in the input: a few letters on a colour, by what the file is. */
const signs: readonly [extensions: string, letter: string, colour: string][] = [
  ['doc docx', 'W', '#2b579a'],
  ['xls xlsx', 'X', '#1e7145'],
  ['ppt pptx', 'P', '#d24726'],
  ['pdf', 'PDF', '#d83b01'],
  ['txt', 'T', '#555555'],
  ['zip', 'Z', '#7b3294'],
  ['rar', 'R', '#7b3294'],
  ['jpg jpeg png gif bmp', 'IMG', '#2a83d4'],
  ['mp3', '♫', '#c23531'],
  ['mp4', '▶', '#c23531'],
  ['exe', 'E', '#6c757d'],
  ['html htm', 'H', '#e34f26'],
  ['js', 'JS', '#f7df1e'],
  ['ts', 'TS', '#3178c6'],
  ['css', 'C', '#1572b6'],
  ['scss', 'SC', '#cc6699'],
  ['json', 'J', '#006400'],
  ['md', 'MD', '#0366d6'],
]
/**
 * Shaped like a row of `signs`, so that letter and colour stand at 1 and 2 here too.
 */
const UNKNOWN = ['', 'F', '#6c757d'] as const
const NAMELESS = ['', '?', '#999999'] as const

/**
 * The last part behind a dot decides: `a.tar.zip` gives `zip`. A name without a dot is its own
 * extension, so `pdf` finds the PDF sign. Extensions are compared as whole words, hence `do`
 * doesn't match `doc`.
 */
function signOf(name: string | undefined) {
  if (!name) return NAMELESS
  const extension = name.split('.').at(-1)!.toLowerCase()
  return signs.find(([extensions]) => extensions.split(' ').includes(extension)) ?? UNKNOWN
}
export const fileBadgeLetter = (name: string | undefined) => signOf(name)[1]
export const fileBadgeColor = (name: string | undefined) => signOf(name)[2]
