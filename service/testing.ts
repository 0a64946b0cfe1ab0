import type { Frame, UploadedFile } from './frame.ts'
import { type House, type HouseOptions, openHouse } from './house.ts'
import { withoutLongSearches } from './long-searches.ts'
import { modules } from './modules.ts'
import type { Device } from './people/sessions.ts'
import { handleCall, type Reply } from './reply.ts'

/** Somebody who is signed in, with one open window. */
export interface TestPerson {
  staff_id: number
  staff_account_id: number
  get(path: string, input?: object): Promise<Reply>
  post(path: string, input?: object, files?: UploadedFile[]): Promise<Reply>
  /** What his window has been told. */
  pushed: Frame[]
  client_id: string
}

export interface TestHouse extends House {
  /** The demo account 138000000xx at its desktop; always the same session. */
  as(ending: number): TestPerson
  /** Morning of that day, or a time on it: what fell due until then is done. */
  to(day: string, time?: string): void
  /** A new sign-in of that account. */
  signIn(ending: number, device?: Device): TestPerson
}

/**
 * A whole service in memory, with people who call it and hear its pushes, and a clock that stands still. A call that would
 * read all that was ever stored fails.
 */
export function openTestHouse(options: HouseOptions = {}): TestHouse {
  const house = openHouse(options)
  const { service, people, sessions, channel } = house
  service.clock.set(Date.parse('2026-03-11T10:00:00'))
  modules.forEach((module) => module(house))

  function signIn(ending: number, device: Device = 'desktop'): TestPerson {
    const { staff_account_id, customer_id } = people.accountByMobile(String(13_800_000_000 + ending))!
    let token = service.transact(() => sessions.begin(staff_account_id, device, customer_id))
    const pushed: Frame[] = []
    const client_id = channel.open((frame) => pushed.push(frame))
    const found = sessions.find(token)
    if (found.state === 'valid') channel.bind(client_id, found.me)
    pushed.length = 0

    const call =
      (method: 'GET' | 'POST') =>
      async (path: string, input: object = {}, files?: UploadedFile[]) => {
        const reply = await withoutLongSearches(service.db, () =>
          handleCall(house, { method, path, token, input, files }),
        )
        if (!reply) throw new Error(`nobody answers ${method} ${path}`)
        token = (reply.data as { 'X-Token'?: string } | null)?.['X-Token'] ?? token
        return reply
      }
    return {
      get staff_id() {
        const { customer_id: present } = people.account(staff_account_id)!
        return people.staffOf(staff_account_id, present)?.staff_id ?? 0
      },
      staff_account_id,
      get: call('GET'),
      post: call('POST'),
      pushed,
      client_id,
    }
  }

  const desktops = new Map<number, TestPerson>()
  return {
    ...house,
    signIn,
    to(day, time = '08:00') {
      service.clock.set(Date.parse(`${day}T${time}`))
      withoutLongSearches(service.db, house.jobs.catchUp)
    },
    as(ending) {
      if (!desktops.has(ending)) desktops.set(ending, signIn(ending))
      return desktops.get(ending)!
    },
  }
}

/** For calls that have to succeed: `const ask = asking(path); await ask<Row>(maker, 'Create', { title })` gives their data. */
export const asking =
  (path: (name: string) => string) =>
  async <T>(who: TestPerson, name: string, input: object = {}, method: 'get' | 'post' = 'post') => {
    const reply = await who[method](path(name), input)
    if (reply.code !== 200) throw new Error(`${name}: ${reply.msg}`)
    return reply.data as T
  }
