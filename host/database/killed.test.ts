/*
 * Checks that confirmed writes survive a SIGKILL of the writing process. A bundled script runs in
 * a child Node process, saves pages of messages and prints the last id after each successful save.
 * The test reads those lines, kills the child at a chosen one, then reopens the folder and
 * compares the file with what was confirmed. All rounds share one folder, so a later writer goes
 * on from the highest id it finds there.
 */
import Database from 'better-sqlite3'
import { build } from 'esbuild'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, it } from 'vitest'
import { testService } from './testing.ts'

const PAGE = 50
const LAST = 'SELECT ifnull(max(id), 0) FROM chat_messages'

/** Saves one page of messages after the other, and says which message was confirmed last. */
const writer = `
  import { database as ask } from '@bridge'
  import { writeSync } from 'node:fs'
  import { testService } from './testing.ts'

  const { ask: send, switchUserDatabase } = testService(process.env.FOLDER)
  writeSync(1, '0\\n')
  switchUserDatabase({ staff_account_id: 1 })
  let id = (await send(ask.query, { sql: '${LAST}' })).data[0]['ifnull(max(id), 0)']
  for (let pages = 0; pages < 1000; pages++) {
    const page = Array.from({ length: ${PAGE} }, () => (
      { id: ++id, group_id: id % 7, uid: 5, time: id, data: { content: 'x'.repeat(id % 900) } }))
    if (!send(ask.saveMessages, page).success) process.exit(1)
    writeSync(1, id + '\\n')
  }`

it(
  'keeps all that was confirmed when the client is killed while it writes',
  { timeout: 60_000 },
  async () => {
    // The child reads plain JavaScript from stdin, so types and imports are resolved here;
    // better-sqlite3 stays outside, as a native addon can't be bundled.
    const { outputFiles } = await build({
      stdin: { contents: writer, resolveDir: import.meta.dirname, loader: 'ts' },
      bundle: true,
      write: false,
      platform: 'node',
      format: 'esm',
      external: ['better-sqlite3'],
    })
    const folder = mkdtempSync(join(tmpdir(), 'velqa-killed-'))

    // The first one dies while it creates the file, the others after ever more pages.
    for (let round = 0; round < 8; round++) {
      const child = spawn(process.execPath, ['--input-type=module'], {
        env: { ...process.env, FOLDER: folder },
        stdio: ['pipe', 'pipe', 'inherit'],
      })
      // Listens before the kill, since `once` would miss an exit that had already happened.
      const gone = once(child, 'exit')
      child.stdin.end(outputFiles[0]!.text)
      let confirmed = 0
      let lines = 0
      for await (const line of createInterface(child.stdout)) {
        confirmed = Number(line)
        if (lines++ === round * 4) child.kill('SIGKILL')
      }
      expect(await gone).toEqual([null, 'SIGKILL'])

      const { fileOf, switchUserDatabase, closeDatabase } = testService(folder)
      // In round 0 the child may die before the tables exist; opening through the service comes
      // first so that the count below finds them.
      switchUserDatabase({ staff_account_id: 1 })
      const db = new Database(fileOf(1))
      const [whole, count, last] = ['PRAGMA integrity_check', 'SELECT count(*) FROM chat_messages', LAST].map(
        (sql) => db.prepare(sql).pluck().get(),
      )
      db.close()
      closeDatabase()
      expect(whole).toBe('ok')
      // It can be greater: a page may be committed without its id being printed yet.
      expect(last).toBeGreaterThanOrEqual(confirmed)
      // No page is there in part.
      expect([count, Number(count) % PAGE]).toEqual([last, 0])
    }
    expect(readdirSync(join(folder, 'users/1'))).toEqual(['local-data.db'])
  },
)
