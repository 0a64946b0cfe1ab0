import { join } from 'node:path'
import { dataOf, endpoints, originOf, useService } from './service.mjs'
import { buildIfChanged, dist, prepare } from './setup.mjs'
import { publicKey } from './update-key.mjs'

/** Starts the client with all that it needs. */
const given = { ...process.env }
// What an update starts after this one begins as this one did, with a service of its own.
process.once('exit', () => (process.env = given))

prepare()
buildIfChanged()

// What stands beside the built client counts here too.
const { loadEnvironment } = await import(join(dist, 'host/environment.mjs'))
loadEnvironment()

const elsewhere = ['API', 'SOCKET', 'SITE', 'CONSOLE'].some((name) => process.env[`VELQA_${name}_URL`])
const port = process.env.VELQA_SERVICE_PORT || 7300
if (!elsewhere) {
  const { UPDATE_SERVER } = process.env
  Object.assign(process.env, endpoints(originOf(port)), UPDATE_SERVER && { UPDATE_SERVER })
  process.env.HOT_UPDATE_PUBLIC_KEY ??= publicKey(dataOf(port)) ?? ''
  useService(port).catch((error) => console.error(`The service does not start: ${error.message}`))
}
let opened = false
process.once('exit', (code) => {
  if (!opened && !code) console.log('Velqa is open already; its window comes to the front.')
})
await import(join(dist, 'host/main.mjs'))
opened = true

const { DISPLAY, WAYLAND_DISPLAY, VELQA_API_URL } = process.env
const seen = DISPLAY || WAYLAND_DISPLAY || process.platform !== 'linux'
console.log(`Velqa ${seen ? 'is open' : 'runs headless, for there is no display'}. Ctrl+C ends it.
The service is at ${VELQA_API_URL}`)
if (!elsewhere)
  console.log(`
Sign in with the password velqa-demo or the SMS code 888888 as
  13800000001, who runs the company
  13800000002, who heads a department
  13800000003 or 13800000004, employees in it
  13800000005, who works in personnel
  13800000006, who belongs to two companies
  13800000041, who runs the second one`)
