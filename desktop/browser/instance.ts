import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { unlinkSync } from 'node:fs'
import { createServer, type Server } from 'node:net'
import { join } from 'node:path'

/**
 * One running program for each user-data folder. The lock is a socket that the system takes back with the
 * process, so that nothing is left behind by a hard end; through it a second start tells of itself.
 */
let server: Server | undefined

export interface SecondStart {
  argv: string[]
  workingDirectory: string
}

export function lock(folder: string, onSecondStart: (start: SecondStart) => void): boolean {
  const address = addressOf(folder)
  server = createServer({ allowHalfOpen: false }, (socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', (data: string) => (text += data))
    socket.on('error', () => {})
    socket.on('end', () => {
      if (text) onSecondStart(JSON.parse(text) as SecondStart)
    })
  })
  server.on('error', () => {})
  server.unref()
  // Taking the address happens within the call, only the report of a failure comes later.
  server.listen(address)
  if (server.listening) return true

  const start: SecondStart = { argv: process.argv, workingDirectory: process.cwd() }
  // The caller is about to end, so the message leaves through a process that has the time to send it.
  const told = spawnSync(process.execPath, [
    '-e',
    `require('node:net').connect(${JSON.stringify(address)}).on('error', () => process.exit(1)).end(process.argv[1])`,
    JSON.stringify(start),
  ])
  if (told.status === 0 || process.platform === 'linux') return false
  unlinkSync(address)
  return lock(folder, onSecondStart)
}

function addressOf(folder: string): string {
  const name = `desktop-${createHash('sha256').update(folder).digest('hex').slice(0, 24)}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(folder, 'instance.sock')
}
