/*
 * Tests the masking on plain arguments and the renewal against a fake store and a fake service.
 * Both fakes are shared objects that a test changes before it calls the filter, and the clock is
 * fake so that a week can pass at once.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ForbiddenWordFilter as filter, maskWords, parseWordsString } from './forbidden-words.ts'

const DAY = 86_400_000
/**
 * The mock factories run before the rest of this module, so what they use has to be hoisted with
 * them.
 */
const store = vi.hoisted(() => ({ open: true, words: new Set<string>(), config: new Map<string, string>() }))
const service = vi.hoisted(() => ({ reply: { code: 200, msg: '', data: { words: '' } as object | null } }))

vi.mock('../api.ts', () => ({ getDirtyWords: async () => service.reply }))
vi.mock('@/localdb/client.ts', () => ({
  sqliteApi: {
    getAllForbiddenWords: async () => [...store.words].sort(),
    saveForbiddenWordsBatch: async (words: string[]) => {
      // Words are stored in lower case, which the comparison during a renewal relies on.
      if (store.open) words.forEach((word) => store.words.add(word.toLowerCase()))
      return { success: store.open }
    },
    // The comma makes this true whenever the store is open, even for a word that wasn't there, and
    // false when it is closed.
    deleteForbiddenWord: async (word: string) => store.open && (store.words.delete(word), true),
    getConfig: async (key: string) => store.config.get(key) ?? null,
    setConfig: async (key: string, value: string) => store.open && (store.config.set(key, value), true),
  },
}))

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-11') })
  // The fields are replaced inside the same object, because the mocks hold on to that object.
  Object.assign(store, { open: true, words: new Set(), config: new Map() })
})

// In the first row 'ab' is masked first, which leaves '**cd', so 'abc' is no longer found. The
// third row shows that words are plain text and not patterns: 'a.b' doesn't touch 'axb'.
test.each([
  ['abcd', ['ab', 'abc'], '**cd', ['ab']],
  ['aaa', ['aa'], '**a', ['aa']],
  ['a.b axb (', ['(', 'a.b'], '*** axb *', ['(', 'a.b']],
  ['QQ qq', ['qq'], 'QQ **', ['qq']],
  ['clean', [], 'clean', []],
])('"%s" with %j reads "%s"', (text, words, safeText, violations) =>
  expect(maskWords(text, words)).toEqual({ hasViolation: violations.length > 0, violations, safeText }),
)

test('the words of the service come as one text', () => {
  expect(parseWordsString(' a , ,b ')).toEqual(['a', 'b'])
  expect(parseWordsString(null)).toEqual([])
})

describe('the renewal', () => {
  const answer = (words: string) => (service.reply = { code: 200, msg: '', data: { words } })

  test('is due at first, then once a week, and follows the service', async () => {
    store.words = new Set(['old', 'qq'])
    answer('QQ,new')
    expect(await filter.shouldUpdate()).toBe(true)
    expect(await filter.updateFromServer()).toMatchObject({ success: true, added: 1, removed: 1 })
    // 'QQ' counts as the stored 'qq' and isn't added again; 'old' is no longer listed and goes.
    expect([...store.words]).toEqual(['qq', 'new'])
    // The default '1.0.0' is read as 1 and counted up.
    expect(store.config.get('version')).toBe('2')

    vi.advanceTimersByTime(6 * DAY)
    expect(await filter.shouldUpdate()).toBe(false)
    // The seventh day makes the difference exactly the interval, which already counts as due.
    vi.advanceTimersByTime(DAY)
    expect(await filter.shouldUpdate()).toBe(true)
  })

  test.each([
    ['without a store', () => (answer('a'), (store.open = false))],
    ['without words', () => answer(',,')],
    ['refused', () => (service.reply = { code: 422, msg: '', data: null })],
  ])('%s fails and stays due', async (_name, prepare) => {
    prepare()
    // None of these cases gets as far as writing the time of renewal, so that time stays 0.
    expect(await filter.smartUpdate()).toBe(false)
    expect(await filter.shouldUpdate()).toBe(true)
  })
})
