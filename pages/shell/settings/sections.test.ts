/*
 * Tests the helpers of the settings page: which section is being read, how the zoom steps, and
 * which notes belong to a version.
 */
import { expect, it } from 'vitest'
import { notesOf, sectionAt, stepScale } from './sections.ts'

/**
 * A section counts as read from 80 before its top: 300 gives 220, and 900 gives 820.
 */
const tops = [0, 300, 900]
it.each([
  [0, 0],
  [219, 0],
  [220, 1],
  [819, 1],
  [998, 2],
])('scrolled to %i, section %i is read', (scrollTop, at) => {
  expect(sectionAt(tops, { scrollTop, clientHeight: 600, scrollHeight: 1600 })).toBe(at)
})

// Steps of 10 between 80% and 100%, with "=" taken as "+". What can't be read counts as 100%.
it.each([
  ['100%', '+', '100%'],
  ['80%', '=', '90%'],
  ['100%', '-', '90%'],
  ['80%', '-', '80%'],
  ['nonsense', '-', '90%'],
])('from %s, "%s" leads to %s', (scale, key, next) => expect(stepScale(scale, key)).toBe(next))

// "v1.2.10" stands first in the log, so a search for the mere beginning "v1.2.1" would find the
// wrong notes.
it('finds what the change log says of a version, not of one whose number begins alike', () => {
  const log = '# 更新日志\n\n## v1.2.10\n新的\n\n## v1.2.1 (2025-01-02)\n- 修复\n\n## v1.2.0\n旧的'
  expect(notesOf(log, 'v1.2.1')).toBe('(2025-01-02)\n- 修复')
  expect(notesOf(log, '1.2.0')).toBe('旧的')
  expect(notesOf('1.0.0 第一个版本\n## v0.9', '1.0.0')).toBe('第一个版本')
  expect(notesOf(log, '3.0.0')).toBe('')
})
