import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { connect } from 'node:net'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'

/** Where the clients of one service hold on to it. */
export const keeperAddress = (port) =>
  process.platform === 'win32'
    ? `\\\\.\\pipe\\velqa-service-${port}`
    : join(tmpdir(), `velqa-service-${port}.sock`)

export const endpoints = (origin) => ({
  VELQA_API_URL: `${origin}/`,
  VELQA_SITE_URL: `${origin}/`,
  VELQA_CONSOLE_URL: `${origin}/console/`,
  VELQA_SOCKET_URL: `${origin.replace(/^http/, 'ws')}/ws`,
})

export const originOf = (port) => `http://127.0.0.1:${port}`

async function nameOf(origin) {
  try {
    const reply = await fetch(`${origin}/health`, { signal: AbortSignal.timeout(2000) })
    return (await reply.json()).name ?? 'another program'
  } catch (error) {
    return error.cause?.code === 'ECONNREFUSED' ? undefined : 'another program'
  }
}

/** Starts the built-in service, or shares the one that runs already, until this process ends. */
export async function useService(port) {
  const running = await nameOf(originOf(port))
  if (running && running !== 'velqa-service') {
    console.error(`Port ${port} is taken by ${running}; choose another one with VELQA_SERVICE_PORT.`)
    process.kill(process.pid, 'SIGTERM')
    return
  }
  if (!running) {
    const data = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), `velqa/service-${port}`)
    mkdirSync(data, { recursive: true })
    // In a group of its own: Ctrl+C ends the client, and the service ends with its last client.
    spawn(
      process.execPath,
      [join(import.meta.dirname, 'serve.mjs'), '--port', String(port), '--data', data],
      { detached: true, stdio: ['ignore', 'ignore', 'inherit'] },
    ).unref()
  }
  hold(keeperAddress(port), running ? 1 : 200)
}

/** A service that was started by hand has nothing to hold on to; it stays anyway. */
function hold(address, tries) {
  const socket = connect(address)
  socket.unref()
  socket.on('error', () => {
    if (tries > 1) setTimeout(hold, 50, address, tries - 1).unref()
  })
}
