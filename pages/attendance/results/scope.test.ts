/*
 * Checks that the scope's code alone decides which choices `sentScope` and `buildPersonnelRange`
 * use, though groups and people are both filled in.
 */
import { expect, it } from 'vitest'
import { buildPersonnelRange, type ResultScope, sentScope } from './scope.ts'

const picked: Omit<ResultScope, 'code'> = {
  groups: [
    { id: 1, name: '行政组' },
    { id: 2, name: '门店组' },
  ],
  people: [
    { type: 'depart', id: 10, name: '市场部' },
    { type: 'member', id: 20, name: '王芳' },
    { type: 'member', id: 21, name: '李强' },
  ],
}

it.each([
  ['', '', '', ''],
  ['1', '', '', '全公司'],
  ['2', '1,2', '', '行政组、门店组'],
  ['3', '20,21', '10', '市场部,王芳,李强'],
])('sends only what scope "%s" asks for', (code, ids, depart_ids, text) => {
  const query = { ...picked, code, search: '王' }
  // `search` has to pass through unchanged, while `groups` and `people` themselves must not be
  // sent.
  expect(sentScope(query)).toEqual({ code, ids, depart_ids, search: '王' })
  expect(buildPersonnelRange(query)).toBe(text)
})
