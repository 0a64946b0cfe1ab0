import { spawn } from 'node:child_process'
import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'
import { get } from 'node:http'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { browser, dist, lock } from './setup.mjs'

export const endpoints = (origin) => ({
  VELQA_API_URL: `${origin}/`,
  VELQA_SITE_URL: `${origin}/`,
  VELQA_CONSOLE_URL: `${origin}/console/`,
  VELQA_FILE_URL: `${origin}/#/pages/file/file`,
  VELQA_SOCKET_URL: `${origin.replace(/^http/, 'ws')}/ws`,
  UPDATE_SERVER: `${origin}/desktop/pc`,
})

export const originOf = (port) => `http://127.0.0.1:${port}`

/** Where the service that clients start keeps its state. */
export const dataOf = (port) =>
  join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), `velqa/service-${port}`)

const PAUSE_MS = 500
/** What kept the service from starting may pass, but not at once. */
const FAILED_MS = 30_000

/** What listens there, if anything does. A busy service may take its time to say so. */
export async function nameOf(origin) {
  for (let isFirst = true; ; isFirst = false) {
    try {
      const reply = await fetch(`${origin}/health`, { signal: AbortSignal.timeout(10_000) })
      return JSON.parse(await reply.text())?.name ?? 'another program'
    } catch (error) {
      const code = error.cause?.code
      if (code === 'ECONNREFUSED') return
      // It has answered, but not as a service does.
      if (error instanceof SyntaxError || code?.startsWith('HPE_')) return 'another program'
      if (isFirst && error.name === 'TimeoutError')
        console.error(`What listens at ${origin} doesn't answer; the client waits for it.`)
    }
    await pause(PAUSE_MS, undefined, { ref: false })
  }
}

/**
 * Keeps the built-in service there until this process ends: shares the one that runs, and starts one whenever
 * none does. A service that a client started ends with the last client that holds on to it.
 */
export async function useService(port) {
  const origin = originOf(port)
  for (;;) {
    const running = await nameOf(origin)
    if (running && running !== 'velqa-service') {
      console.error(`Port ${port} is taken by ${running}; choose another one with VELQA_SERVICE_PORT.`)
      process.kill(process.pid, 'SIGTERM')
      return
    }
    const there = running || (await start(port))
    if (there) await hold(origin)
    await pause(there ? PAUSE_MS : FAILED_MS, undefined, { ref: false })
  }
}

/** Resolves when the service can be reached; false when it could not start. */
async function start(port) {
  const data = dataOf(port)
  mkdirSync(data, { recursive: true })
  chmodSync(data, 0o700)
  // The service inherits the lock: never do two work on the same state.
  const folder = openSync(data, 'r')
  try {
    if (lock(folder, '-n') === 1) return true
    const args = ['--port', String(port), '--data', data, '--while-held']
    // In a group of its own: Ctrl+C ends the client, and the service ends with its last client.
    const service = spawn(process.execPath, [join(dist, 'service/main.mjs'), ...args], {
      detached: true,
      // It prints with the client's browser.
      env: { ...process.env, CHROME_PATH: browser() },
      stdio: ['ignore', 'ignore', 'inherit', folder],
    })
    service.unref()
    let ended = false
    service.once('exit', () => (ended = true))
    while (!(await nameOf(originOf(port)))) {
      if (ended) return false
      await pause(50, undefined, { ref: false })
    }
    return true
  } finally {
    closeSync(folder)
  }
}

/** Resolves when the service has let go, or when there is nothing to hold on to. */
const hold = (origin) =>
  new Promise((resolve) => {
    const request = get(`${origin}/held`, { agent: false }, (reply) => {
      reply.resume()
      reply.on('close', resolve)
    })
    request.on('socket', (socket) => socket.unref())
    request.on('error', resolve)
  })
