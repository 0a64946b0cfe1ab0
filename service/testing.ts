import { type Frame, normalisePath, type UploadedFile } from './frame.ts'
import { type House, type HouseOptions, openHouse } from './house.ts'
import { modules } from './modules.ts'
import { answer, type Reply } from './reply.ts'

export interface Person {
  staff_id: number
  staff_account_id: number
  get(path: string, input?: object): Promise<Reply>
  post(path: string, input?: object, files?: UploadedFile[]): Promise<Reply>
  /** What his open windows have been told. */
  pushed: Frame[]
}

/** A whole service in memory, with people who call it and hear its pushes, and a clock that stands still. */
export function openTestHouse(options: HouseOptions = {}): House & { as(ending: number): Person } {
  const house = openHouse(options)
  const { service, people } = house
  service.clock.set(Date.parse('2026-03-11T10:00:00+08:00'))
  modules.forEach((module) => module(house))

  const heard = new Map<number, Frame[]>()
  const pushedTo = (account: number) => {
    if (!heard.has(account)) heard.set(account, [])
    return heard.get(account)!
  }
  service.deliver = (account, frame) => pushedTo(account).push(frame)

  return {
    ...house,
    /** The demo account 138000000xx, in its present company. */
    as(ending) {
      const { staff_account_id } = people.accountByMobile(String(13_800_000_000 + ending))!
      const call =
        (method: 'GET' | 'POST') =>
        (path: string, input: object = {}, files?: UploadedFile[]) => {
          const route = service.routes.get(`${method} ${normalisePath(path)}`)
          if (!route) throw new Error(`nobody answers ${method} ${path}`)
          const { customer_id, real_name } = people.account(staff_account_id)!
          const staff_id = people.staffOf(staff_account_id, customer_id)?.staff_id ?? 0
          const me = { staff_id, staff_account_id, customer_id, real_name, session_id: 0 }
          return answer(route, me, input, files)
        }
      return {
        get staff_id() {
          return (
            people.staffOf(staff_account_id, people.account(staff_account_id)!.customer_id)?.staff_id ?? 0
          )
        },
        staff_account_id,
        get: call('GET'),
        post: call('POST'),
        pushed: pushedTo(staff_account_id),
      }
    },
  }
}
