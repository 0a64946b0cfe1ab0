/*
 * Turns loosely written versions into semver and compares them, so that different spellings of one
 * version count as equal.
 */
import coerce from 'semver/functions/coerce.js'
import compare from 'semver/functions/compare.js'
import valid from 'semver/functions/valid.js'

/** Whatever can't be read as a version counts as the very first one. */
export function normalizeVersion(version: unknown): string {
  if (typeof version !== 'string') return '0.0.0'
  // A strict reading comes first because it keeps prerelease tags; coerce would drop them. It
  // completes 1.2 to 1.2.0.
  return valid(version.trim().replace(/^[=v]+/, '')) ?? coerce(version)?.version ?? '0.0.0'
}

export const compareVersions = (left: unknown, right: unknown) =>
  compare(normalizeVersion(left), normalizeVersion(right))
export const isNewerVersion = (remote: unknown, current: unknown) => compareVersions(remote, current) > 0
export const isSameOrNewerVersion = (left: unknown, right: unknown) => compareVersions(left, right) >= 0
