/*
 * Sets up a database service on a temporary folder and plays both the runtime's registry and the
 * page for it. Registering fills `handlers`; `ask` then calls one by its request's name, with a
 * sender that records notices in `pushed`.
 */
import type { database, Request } from '@bridge'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseService } from './service.ts'

type Handler = (
  event: { sender: { send(name: string, payload?: unknown): void } },
  payload: unknown,
) => unknown

/** A database service with a folder of its own, asked the way a page asks it. */
export function testService(folder = mkdtempSync(join(tmpdir(), 'velqa-database-'))) {
  const service = new DatabaseService(() => folder)
  const handlers = new Map<string, Handler>()
  const pushed: [name: string, payload: unknown][] = []
  const sender = { send: (name: string, payload?: unknown) => void pushed.push([name, payload]) }
  service.registerIpcHandlers({ handle: (name, handler) => void handlers.set(name, handler) })

  function ask<P, Reply>(request: Request<P, Reply>, payload?: unknown) {
    return handlers.get(request.name)!({ sender }, payload) as Reply & Partial<database.DatabaseReply>
  }
  const fileOf = (account: number | string) => join(folder, 'users', String(account), 'local-data.db')
  // The spread copies the service's public arrow-function fields, which keep their `this`, so
  // tests can destructure them. An ordinary method would be missing here.
  return { ...service, service, folder, fileOf, handlers, pushed, ask }
}
