import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { openSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:net'
import { join } from 'node:path'

/**
 * One running program for each user-data folder. The system takes the lock on the folder back with the process,
 * so that nothing is left behind by a hard end. Through a socket in the folder a second start tells of itself;
 * nobody else can, since the folder is private.
 */
let server: Server | undefined

export interface SecondStart {
  argv: string[]
  workingDirectory: string
}

export function lock(folder: string, onSecondStart: (start: SecondStart) => void): boolean {
  const address = addressOf(folder)
  const taken = isTaken(folder)
  if (taken === false) rmSync(address, { force: true })
  if (!taken && (listen(address, onSecondStart) || taken === false)) return true
  if (tell(address) || taken) return false
  rmSync(address, { force: true })
  return lock(folder, onSecondStart)
}

/** Locks the folder for as long as this process lives. Where the system has no such lock, the socket has to do. */
function isTaken(folder: string): boolean | undefined {
  if (process.platform === 'win32') return undefined
  const directory = openSync(folder, 'r')
  const { status } = spawnSync('flock', ['-n', '3'], { stdio: ['ignore', 'ignore', 'ignore', directory] })
  return status === 0 ? false : status === 1 || undefined
}

/** More than any command line. */
const LONGEST = 1 << 20

function listen(address: string, onSecondStart: (start: SecondStart) => void): boolean {
  server = createServer({ allowHalfOpen: false }, (socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', (data: string) => {
      text += data
      if (text.length > LONGEST) socket.destroy()
    })
    socket.on('error', () => {})
    socket.on('end', () => {
      const start = read(text)
      if (start) onSecondStart(start)
    })
  })
  server.on('error', () => {})
  server.unref()
  // Taking the address happens within the call, only the report of a failure comes later.
  server.listen(address)
  return server.listening
}

function read(text: string): SecondStart | undefined {
  try {
    const { argv, workingDirectory } = JSON.parse(text) as Partial<SecondStart>
    const known = Array.isArray(argv) && argv.every((part) => typeof part === 'string')
    return known && typeof workingDirectory === 'string' ? { argv, workingDirectory } : undefined
  } catch {
    return undefined
  }
}

/** Tells the program that runs of this start; false when there is none. */
function tell(address: string): boolean {
  const start: SecondStart = { argv: process.argv, workingDirectory: process.cwd() }
  // This process is about to end, so the message leaves through one that has the time to send it.
  const { status } = spawnSync(process.execPath, [
    '-e',
    `require('node:net').connect(process.argv[1]).on('error', () => process.exit(1))
       .end(process.argv[2], () => process.exit())`,
    address,
    JSON.stringify(start),
  ])
  return status === 0
}

function addressOf(folder: string): string {
  if (process.platform !== 'win32') return join(folder, 'instance.sock')
  return `\\\\.\\pipe\\desktop-${createHash('sha256').update(folder).digest('hex').slice(0, 24)}`
}
