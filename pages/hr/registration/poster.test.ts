/*
 * Runs each case through keepMode and codeText: a department's rules, the mode chosen before, the
 * mode that should remain, and the text of the code for it.
 */
import { expect, it, vi } from 'vitest'
import { codeText, keepMode, modesIn } from './poster.ts'

// poster.ts imports this for showPoster, which no case calls.
vi.mock('@/kit/dialogs/overlay.ts')

it.each([
  [{}, undefined, undefined, 'u&noFace=1'],
  [{ alipay_auth: 1, shujubao_auth: 1 }, undefined, 'alipay_auth', 'u&alipay_auth=1'],
  [{ alipay_auth: 0, shujubao_auth: '1' }, undefined, 'shujubao_auth', 'u&shujubao_auth=1'],
  [{ alipay_auth: 1, shujubao_auth: 1 }, 'mr', 'mr', 'u&mr=1'],
  // Another department lacks what was chosen for the one before.
  [{ shujubao_auth: 1 }, 'alipay_auth', 'shujubao_auth', 'u&shujubao_auth=1'],
  [{ alipay_auth: 0, shujubao_auth: 0 }, 'alipay_auth', undefined, 'u&noFace=1'],
] as const)('%o after %s', (rules, before, mode, text) => {
  expect(keepMode(rules, before)).toBe(mode)
  expect(codeText('u', mode)).toBe(text)
  // Whatever remains must be offered by these rules, or be no mode.
  expect(mode === undefined || modesIn(rules).includes(mode)).toBe(true)
})
