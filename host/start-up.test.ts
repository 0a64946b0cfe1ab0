import { mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { checkInstallFingerprint } from './diagnostics/fingerprint.ts'
import { appendSessionDebugLog, toBeijingTs } from './diagnostics/log.ts'
import { loadEnvironment, readBuildInfo } from './environment.ts'
import { folders } from './testing/runtime.ts'

vi.mock('../desktop/index.ts', () => import('./testing/runtime.ts'))

const folder = mkdtempSync(join(tmpdir(), 'velqa-start-'))
afterAll(() => rmSync(folder, { recursive: true }))

// Only the first equals sign splits a line, and the spaces around key and value go; quotes stay.
// An inherited empty value counts as unset, so EMPTY takes the file's value while KEPT does not.
it('reads the environment file; what the process inherited wins', () => {
  const lines = [
    '# note',
    '=nothing',
    'none',
    ' SERVER = https://a/?b=c d ',
    'KEPT=file',
    'EMPTY=file',
    'Q="x"',
  ]
  writeFileSync(join(folder, '.env.staging'), lines.join('\r\n'))
  const environment: NodeJS.ProcessEnv = { VELQA_ENV: 'staging', KEPT: 'process', EMPTY: '' }
  loadEnvironment(folder, environment)
  expect(environment).toEqual({
    VELQA_ENV: 'staging',
    SERVER: 'https://a/?b=c d',
    KEPT: 'process',
    EMPTY: 'file',
    Q: '"x"',
  })
})

it('does without build information', () => expect(readBuildInfo(folder)).toEqual({}))

describe('the install fingerprint', () => {
  const program = join(folder, 'client')
  const check = () => checkInstallFingerprint(join(folder, 'data'), program)
  // Writing the program again also renews its file times. Otherwise the times set by an earlier
  // case would remain, and setting them again would show no change.
  beforeEach(() => {
    rmSync(join(folder, 'data'), { recursive: true, force: true })
    writeFileSync(program, '')
  })

  it('tells a new installation once', () => {
    expect([check(), check()]).toEqual([false, false])
    utimesSync(program, 1, 1)
    expect([check(), check()]).toEqual([true, false])
  })

  it.each(['{broken', 'null', ''])('writes a damaged file (%j) anew', (damage) => {
    check()
    writeFileSync(join(folder, 'data/install_fingerprint.json'), damage)
    expect(check()).toBe(false)
    utimesSync(program, 1, 1)
    // This proves that the check before it left a usable record: with the damage still there,
    // nothing could be compared.
    expect(check()).toBe(true)
  })
})

describe('the diagnostic log', () => {
  it('writes Beijing time', () => {
    // Eight hours on from 23:30 UTC is 07:30 the next day; month 11 is December, so the year turns
    // too.
    expect(toBeijingTs(Date.UTC(2026, 11, 31, 23, 30, 5, 7))).toBe('2027-01-01 07:30:05.007')
  })

  it('adds a line that keeps its event name', () => {
    vi.spyOn(console, 'log').mockReturnValue()
    appendSessionDebugLog('logout', { event: 'x', reason: 'kicked', trayUnread: 9 })
    const line = readFileSync(join(folders.userData, 'logs/session-debug.log'), 'utf8').trim()
    const { ts, ...fields } = JSON.parse(line) as Record<string, unknown>
    expect(ts).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}$/)
    expect(Object.entries(fields).flat().join()).toBe(
      'event,logout,hasMain,false,hasLogin,false,appUserSessionActive,false,trayUnread,9,reason,kicked',
    )
  })
})
