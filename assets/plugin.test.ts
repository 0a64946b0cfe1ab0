/*
 * Checks the image plugin by drawing what `catalogue` lists, so a new row or picture is covered
 * without a new test.
 */
import { describe, expect, it } from 'vitest'
import { catalogue, draw } from './plugin.ts'

const all = Object.entries(catalogue()).flatMap(([folder, names]) =>
  names.map((name) => [folder, name] as const),
)

describe('images', () => {
  it('draws every name in both themes, without a colour left open', () => {
    for (const [folder, name] of all)
      for (const set of ['images', 'images_2'] as const) {
        const drawing = draw(set, folder, name.replace(/\.\w+$/, ''))
        expect(drawing, `${folder}/${name}`).toMatch(/^<svg [^]*<\/svg>\s*$/)
        // `drawPicture` leaves a placeholder it doesn't know as it stands, so a mistyped
        // `{primry}` would show up here.
        expect(drawing, `${folder}/${name}`).not.toMatch(/\{\w+\}/)
      }
  })

  it('lets moving pictures come to rest: a window that stays open all day must cost nothing', () => {
    for (const [folder, name] of all)
      expect(draw('images', folder, name.replace(/\.\w+$/, '')), `${folder}/${name}`).not.toMatch(
        /infinite|indefinite/,
      )
  })

  it('never has two names for one file, and keeps the names of moving pictures', () => {
    const files = all.map(([folder, name]) => `${folder}/${name.replace(/\.\w+$/, '')}`)
    // With 'a.png' and 'a.svg' in one folder the list has two entries and the set one, so the
    // lengths differ.
    expect(files).toHaveLength(new Set(files).size)
    expect(catalogue().message).toContain('1.gif')
  })
})
