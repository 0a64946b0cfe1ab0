/*
 * Puts a script named xdg-open first on the path and checks what openPath answers for the
 * different ways it ends.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { shell } from './shell.ts'

const folder = mkdtempSync(join(tmpdir(), 'velqa-open-'))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

it.runIf(process.platform === 'linux')('says when no program opens a file', async () => {
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const file = join(folder, 'a.docx')
  const ends = async (script: string) => {
    writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    return shell.openPath(file)
  }
  // The file isn't there yet, so the opener isn't started at all.
  expect(await ends('exit 0')).toContain('does not exist')
  writeFileSync(file, 'x')
  expect(await ends('exit 0')).toBe('')
  expect(await ends('exit 3')).toContain('(3)')
  // Still running after 1500 ms, it counts as having taken over.
  expect(await ends('exec sleep 5')).toBe('')
})
