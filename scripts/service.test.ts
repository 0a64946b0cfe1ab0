/*
 * Checks what `nameOf` makes of a real local server that gives prepared answers, and of the port
 * once that server is gone.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { nameOf, originOf } from './service.mjs'

it.each([
  ['a service that was too busy at first', [undefined, '{"name":"velqa-service"}'], 'velqa-service'],
  ['a program that says its name', ['{"name":"printer"}'], 'printer'],
  ['a web page', ['<h1>Hello</h1>'], 'another program'],
])('knows %s by its answer', async (_, answers, name) => {
  const server = createServer((_, reply) => {
    // An undefined answer drops the connection; `nameOf` then asks again and gets the next one.
    const answer = answers.shift()
    if (answer) reply.end(answer)
    else reply.destroy()
  })
  // Port 0 lets the system pick a free one.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  const origin = originOf((server.address() as AddressInfo).port)
  expect(await nameOf(origin)).toBe(name)
  // Connections that `fetch` keeps open could delay the end of `close`.
  server.closeAllConnections()
  await new Promise((closed) => server.close(closed))
  // A refused connection means that nothing listens, so it ends the retries.
  expect(await nameOf(origin)).toBeUndefined()
})
