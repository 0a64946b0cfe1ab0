/** The colours that an image can take, in each of the two themes. */
export const themes = {
  images_2: { primary: '#00796c', strong: '#005f55', soft: '#bfe5df', faint: '#e3f4f1' },
  images: { primary: '#2463d6', strong: '#1a4aa6', soft: '#c3d6f8', faint: '#e6eefc' },
} as const
export type ImageSet = keyof typeof themes

/** Colours that are the same in both themes. */
export const fixed = {
  ink: '#33413f',
  muted: '#7b8886',
  faded: '#a9b3b1',
  white: '#ffffff',
  red: '#d64545',
  orange: '#e07b1a',
  yellow: '#d9a100',
  green: '#2e9e5b',
  cyan: '#1593a5',
  sky: '#3b82d6',
  violet: '#7a5bd0',
  pink: '#cf4d8b',
} as const

type Colour = keyof typeof fixed | 'primary' | 'strong' | 'soft'
/** A plain colour, a white icon on a rounded tile of that colour, or that colour on a pale tile. */
export type Tint = Colour | `tile-${Colour}` | 'soft-primary'
/** The icon's name in the set, and its tint. */
export type Icon = readonly [icon: string, tint: Tint]
export type IconTable = Readonly<Record<string, Icon>>

export const colourOf = (tint: string, set: ImageSet): string =>
  ({ ...fixed, ...themes[set] })[tint as Colour] ?? fixed.ink
