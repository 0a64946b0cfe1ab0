/*
 * Checks how a roster cell turns codes, flags, numbers and days into text.
 */
import { expect, it } from 'vitest'
import { rosterText } from './columns.ts'

/**
 * The id is a number while a row may hold '6'; bred has no list at all.
 */
const names = { marriage: [{ id: 6, name: '已婚' }], bred: undefined }
it.each([
  ['marriage', '6', '已婚'],
  ['marriage', 0, ''],
  ['marriage', 9, ''],
  ['bred', 11, ''],
  ['si_ling', 1, '1'],
  ['working_years', 2, '2'],
  ['si_ling', 0, '0'],
  ['custom', 1, '已'],
  ['custom', '2', '未'],
  ['birth', '0000-00-00', ''],
  ['school', '东湖大学', '东湖大学'],
])('shows %s %s as "%s"', (field, value, text) => expect(rosterText(field, value, names)).toBe(text))
