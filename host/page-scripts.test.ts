// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { prepareCompanySwitch, readSetting, scriptOf } from './page-scripts.ts'

/** As the host runs them: by their text alone. */
const run = (script: string) => (0, eval)(script) as unknown

beforeEach(() => localStorage.clear())
// A reader left on globalThis would be asked instead of localStorage by later tests that read a
// setting.
afterEach(() => void Reflect.deleteProperty(globalThis, '__getAppSetting'))

describe('a setting', () => {
  // A stored false must not be mistaken for a missing value. 'D:/x' fails in JSON.parse and the
  // empty text counts as not stored, so both end at the default.
  it.each([
    ['a stored value', '"D:/文件"', 'D:/文件'],
    ['a stored false', 'false', false],
    ['no JSON', 'D:/x', 'other'],
    ['an empty text', '', 'other'],
  ])('%s of a page without a reader', (_case, stored, expected) => {
    localStorage.setItem('settings.x', stored)
    expect(run(scriptOf(readSetting, 'settings.x', 'other'))).toBe(expected)
  })

  it('comes from the reader of the page', () => {
    vi.stubGlobal('__getAppSetting', (key: string, other: unknown) => [key, other])
    // JSON has no undefined: scriptOf writes the word itself into the script, and the reader
    // receives a real undefined.
    expect(run(scriptOf(readSetting, 'settings.x', undefined))).toEqual(['settings.x', undefined])
    vi.spyOn(console, 'error').mockReturnValue()
    vi.stubGlobal('__getAppSetting', () => {
      throw new Error('locked')
    })
    // When the reader throws, the default comes back and localStorage is not tried.
    expect(run(scriptOf(readSetting, 'settings.x', 1))).toBe(1)
  })
})

// '#?x' leaves only '#' before the question mark, too short for a route, so the message page takes
// its place. The query before the hash must survive.
it.each([
  ['#/home/hr?id=1&x=?', '#/home/hr'],
  ['#/home/dashboard', '#/home/dashboard'],
  ['', '#/home/message'],
  ['#?x', '#/home/message'],
])('before a company switch %j becomes %j, behind its cover', (before, after) => {
  history.replaceState(null, '', `/index.html?api=a${before}`)
  run(scriptOf(prepareCompanySwitch))
  expect(location.href.split('/index.html')[1]).toBe(`?api=a${after}`)
  expect(sessionStorage.getItem('velqx_company_switch_loading')).toBe('1')
})
