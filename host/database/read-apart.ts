import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const LIMIT_MS = 10_000
const LONGEST_REPLY = 256 << 20

const script = `
  const { file, sql, params } = JSON.parse(require('fs').readFileSync(0, 'utf8'))
  const db = new (require('better-sqlite3'))(file, { readonly: true })
  process.stdout.write(JSON.stringify(db.prepare(sql).all(...params)))`

/**
 * Reads from a database in a process of its own. Nothing stops a running statement, and an endless one would take
 * the whole client with it; a process ends when its time is up.
 */
export async function readApart<Row>(
  file: string,
  sql: string,
  params: unknown[] = [],
  timeout = LIMIT_MS,
): Promise<Row[]> {
  const reading = promisify(execFile)(process.execPath, ['--max-old-space-size=512', '-e', script], {
    // Where the database library is found.
    cwd: import.meta.dirname,
    timeout,
    killSignal: 'SIGKILL',
    maxBuffer: LONGEST_REPLY,
  })
  reading.child.stdin!.on('error', () => {}).end(JSON.stringify({ file, sql, params }))
  try {
    return JSON.parse((await reading).stdout) as Row[]
  } catch (error) {
    const { killed, stderr } = error as { killed?: boolean; stderr?: string }
    if (killed) throw new Error('查询时间过长，已停止')
    throw new Error(/^\w*Error: (.+)$/m.exec(stderr ?? '')?.[1] ?? '查询失败')
  }
}
