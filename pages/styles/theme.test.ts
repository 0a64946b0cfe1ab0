/*
 * Reads both themes from the stylesheet's text and computes the contrast of each listed pair of
 * text and background, failing with the pairs that fall short. Blue is laid over teal, so a
 * variable that it leaves out is tested with teal's value.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

/** The variables of one theme; blue changes some of the default's. */
const styles = readFileSync(new URL('theme.css', import.meta.url), 'utf8')
/**
 * Depends on the layout of the CSS: one space before the brace, and the closing brace at the start
 * of its line.
 */
const block = (selector: string) => styles.split(`${selector} {`)[1]!.split('\n}')[0]!
const read = (text: string) =>
  Object.fromEntries([...text.matchAll(/--app-([\w-]+): (.+);/g)].map(([, name, value]) => [name!, value!]))
const teal = read(block(':root'))
const blue = { ...teal, ...read(block(":root[data-ui-theme='blue']")) }

/** How bright a colour is to the eye, from 0 to 1. */
function brightness(colour: string) {
  // Skips the `#` and takes two digits each: `#ff8000` gives 255, 128 and 0.
  const [red, green, blue] = [1, 3, 5].map((at) => {
    const part = parseInt(colour.slice(at, at + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
function contrast(one: string, other: string) {
  const [dark, light] = [brightness(one), brightness(other)].sort((a, b) => a - b) as [number, number]
  // Runs from 1 for equal colours to 21 for black on white.
  return (light + 0.05) / (dark + 0.05)
}

const TEXT = 4.5
const BOLD = 3
const inks = ['ink', 'ink-2', 'ink-3', 'primary-strong', 'success', 'warning', 'danger', 'info']
const grounds = ['surface', 'ground', 'line-soft', 'nav', 'primary-faint', 'primary-soft']

it.each([
  ['teal', teal],
  ['blue', blue],
])('%s has no text that is too pale to read', (_, theme) => {
  const pairs = [
    ...inks.flatMap((ink) => grounds.map((ground) => [ink, ground, theme[ink], theme[ground], TEXT])),
    ...['primary-color', 'primary-strong', 'danger'].map((ground) => [
      'white',
      ground,
      '#ffffff',
      theme[ground],
      TEXT,
    ]),
    ...[0, 1, 2, 3, 4].flatMap((at) =>
      theme[`avatar-${at}`]!.match(/#\w{6}/g)!.map((end) => [
        'initials',
        end,
        theme['avatar-ink'],
        end,
        BOLD,
      ]),
    ),
  ] as [string, string, string, string, number][]
  // The negated `>=` also keeps NaN, so a colour that can't be parsed is reported instead of
  // passing.
  const pale = pairs
    .map(([ink, ground, one, other, least]) => ({ ink, ground, has: contrast(one, other), least }))
    .filter(({ has, least }) => !(has >= least))
  expect(pale).toEqual([])
})
