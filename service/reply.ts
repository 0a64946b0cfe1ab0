import { type Member, normalisePath, outcomeOf, Refusal, type Route, type UploadedFile } from './frame.ts'
import type { Sources } from './ground/news.ts'
import type { House } from './house.ts'
import { presentWork } from './people/records.ts'
import type { Found } from './people/sessions.ts'

export interface Reply {
  code: number
  msg: string
  data: unknown
  /** With code -1: "0" when the account has signed in elsewhere, "2" when it is gone. */
  mode_type?: string
  /** What `data` was made from, for whoever wants to know when it has changed. */
  sources?: Sources
}

export interface Call {
  method: string
  path: string
  token?: string
  input?: unknown
  files?: UploadedFile[]
}

export const DISK_FULL = '服务端存储空间不足，请联系管理员'
export const isDiskFull = (error: unknown) =>
  ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'].includes((error as { code?: string }).code ?? '')

/** Finds who calls and what, and answers; nothing when no such call exists. */
export async function handleCall(
  house: House,
  { method, path, token, input, files }: Call,
): Promise<Reply | null> {
  const route = house.service.routes.get(`${method} ${normalisePath(path)}`)
  if (!route) return null
  const found = token ? house.sessions.find(token) : undefined
  if (route.caller === 'anybody') return answer(route, known(house, found), input, files)
  if (!found) return notSignedIn('请先登录')
  if (found.state === 'unknown')
    return notSignedIn(
      `登录已失效，请重新登录${house.state?.setAside ? `。服务端的数据曾损坏，原有数据保存在 ${house.state.setAside}` : ''}`,
    )
  if (found.state === 'stale') return renewed(house, found)
  if (found.state === 'cancelled') return { ...notSignedIn('账号已注销'), mode_type: '2' }
  if (found.state !== 'valid')
    return { ...notSignedIn('您的账号已在其他设备登录，请重新登录'), mode_type: '0' }
  if (route.caller === 'member' && !found.me.staff_id)
    return { code: 201, msg: '您还未加入企业，请先加入企业', data: null }
  return answer(route, found.me, input, files)
}

/** Who calls without having to say so, in the company that he has open now. */
function known({ people }: House, found?: Found): Member | null {
  if (found?.state === 'valid') return found.me.staff_id ? found.me : null
  if (found?.state !== 'stale') return null
  const { staff_account_id, session_id } = found
  const { customer_id, real_name } = people.account(staff_account_id)!
  const staff = people.staffOf(staff_account_id, customer_id)
  return staff ? { staff_id: staff.staff_id, staff_account_id, customer_id, real_name, session_id } : null
}

/** Runs a call and puts what comes of it into the form that every client reads. */
export async function answer(
  route: Route,
  me: Member | null,
  input: unknown,
  files: UploadedFile[] = [],
): Promise<Reply> {
  try {
    const { result, sources } = await route.run(me, input, files)
    return { ...outcomeOf(result), ...(sources && { sources }) }
  } catch (error) {
    if (error instanceof Refusal) return { code: error.code, msg: error.msg, data: error.data }
    // What went wrong inside is for the console, not for the caller.
    console.error(`${route.method} ${route.path} failed:`, error)
    return { code: 500, msg: isDiskFull(error) ? DISK_FULL : '服务出现问题，请稍后再试', data: null }
  }
}

const notSignedIn = (msg: string): Reply => ({ code: -1, msg, data: null, mode_type: '1' })

/**
 * The person has changed company on another device, or the company has let him go; this one gets a token for the one in
 * which he goes on.
 */
function renewed(
  { people, sessions, service }: House,
  { staff_account_id, session_id, customer_id }: Extract<Found, { state: 'stale' }>,
): Reply {
  const account = people.account(staff_account_id)!
  const left = people.staffOf(staff_account_id, customer_id) ? undefined : people.company(customer_id)
  const token = service.transact(() => sessions.token(session_id, account.customer_id))
  return {
    code: 1001,
    msg: '企业已切换',
    data: {
      new_token_data: { 'X-Token': token, ...presentWork(people, account) },
      ...(left && { left: left.customer_name }),
    },
  }
}
