/*
 * Runs the folder preparation and the lock against the real file system and real sockets, inside
 * one temporary folder that is removed at the end. The first tests each take a place of their own
 * within it, while the lock takes the folder itself.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { prepareDataFolder } from './data-folder.ts'
import { lock } from './instance.ts'

const folder = mkdtempSync(join(tmpdir(), 'velqa-instance-'))
afterAll(() => rmSync(folder, { recursive: true }))

it('closes the data folder to others', () => {
  const own = join(folder, 'new/data')
  prepareDataFolder(own)
  chmodSync(own, 0o755)
  // The folder exists by now with 0o755, so this call has to narrow an existing one.
  prepareDataFolder(own)
  expect(statSync(own).mode & 0o777).toBe(0o700)
})

it.each<[string, (place: string) => void, RegExp]>([
  ['everybody writes into', (place) => (mkdirSync(place), chmodSync(place, 0o1777)), /open to everybody/],
  ['is a file', (place) => writeFileSync(place, ''), /EEXIST/],
])('refuses a data folder that %s', (what, make, reason) => {
  const place = join(folder, what)
  make(place)
  expect(() => prepareDataFolder(place)).toThrow(reason)
})

it('gives a folder to one program, which hears of further starts and of nothing else', async () => {
  // Left behind by a hard end.
  writeFileSync(join(folder, 'instance.sock'), '')
  const heard = vi.fn()
  expect(lock(folder, heard)).toBe(true)
  // None gets past read(): the first three throw there, the last two fail its check of types.
  // Waiting for the close keeps them ahead of the real message.
  for (const text of ['', 'rubbish', 'null', '{}', '{"argv":"x","workingDirectory":1}'])
    await new Promise((resolve) =>
      connect(join(folder, 'instance.sock')).on('close', resolve).end(text).resume(),
    )
  expect(lock(folder, heard)).toBe(false)
  // tell() blocks this process until its helper is done, so the server can read the message only
  // afterwards.
  await expect
    .poll(() => heard.mock.calls)
    .toEqual([[{ argv: process.argv, workingDirectory: process.cwd() }]])
})
