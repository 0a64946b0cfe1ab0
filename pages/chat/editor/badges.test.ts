/*
 * Checks letter and colour together for known, unknown, missing and dotless file names.
 */
import { expect, it } from 'vitest'
import { fileBadgeColor, fileBadgeLetter } from './badges.ts'

// A bare `pdf` counts as its own extension.
it.each([
  ['合同.DOCX', 'W', '#2b579a'],
  ['a.tar.zip', 'Z', '#7b3294'],
  ['scan.tif', 'F', '#6c757d'],
  ['pdf', 'PDF', '#d83b01'],
  ['', '?', '#999999'],
])('marks %j with %s', (name, letter, colour) =>
  expect([fileBadgeLetter(name), fileBadgeColor(name)]).toEqual([letter, colour]),
)
