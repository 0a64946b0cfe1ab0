import { rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { keeperAddress } from './service.mjs'
import { dist } from './setup.mjs'

/**
 * The built-in service for as long as a client needs it. Every client that was started here holds a connection;
 * when the last one has let go, the service ends.
 */
await import(join(dist, 'service/main.mjs'))
// Another start was faster.
if (process.exitCode) process.exit()

const address = keeperAddress(process.argv[3])
const clients = new Set()
const end = () => process.kill(process.pid, 'SIGTERM')
rmSync(address, { force: true })
createServer((client) => {
  clients.add(client)
  client.on('error', () => {})
  client.on('close', () => {
    clients.delete(client)
    if (clients.size === 0) end()
  })
}).listen(address)
process.on('exit', () => rmSync(address, { force: true }))
// The client that wanted it may have ended before it could take hold.
setTimeout(() => clients.size > 0 || end(), 10_000).unref()
