import {
  childResult,
  type ChildWindowQuery,
  type ChildWindowRequest,
  type ChildWindowResult,
  closeAllChildren,
  openChild,
  readChildWindowQuery,
  requestJump,
  type WindowSize,
} from '@bridge'
import { toast } from './message.ts'
import { noLoginRequired } from './api/account.ts'
import { envConfig } from './endpoints.ts'
import { hasHost, host, tell } from './host.ts'
import { failureText } from './http.ts'
import { currentStaff } from './session.ts'
import { copyToClipboard } from './utils.ts'
import { closeChildWindow } from './window-control.ts'

export { closeChildWindow, resizeMainWindow, sendWindowControl } from './window-control.ts'

/** One window for each record; these never disable the main window. Modules declare them. */
export const MULTI_INSTANCE_COMPONENTS = new Set<string>()

/** The props that tell one record's window from another's, the first that is set. */
export const CHILD_WINDOW_ID_KEYS: Record<string, readonly string[]> = {}

export type Props = Record<string, unknown>

export interface ExtInternal {
  type: 'ext-internal'
  /** Dispatch name of the component. */
  name: string
  title?: string
  props?: Props
  bounds?: WindowSize
  winId?: string
  parentWindowId?: string
}
export interface ExtWeb {
  type: 'ext-web'
  url?: string
  w?: number
  h?: number
  winId?: string
  parentWindowId?: string
}
export type OpenRequest = ExtInternal | ExtWeb

const SMALL = { width: 360, height: 440, resizable: false, minimizable: false, maximizable: false }

/** Opens a window of its own. Throws outside the client. To await what it answers, use `openDialog`. */
export function openChildWindow(request: OpenRequest, disableMainWindow = true, allowMultiple = false) {
  tell(openChild, toChildWindowRequest(request, disableMainWindow, allowMultiple))
}

export function toChildWindowRequest(
  request: OpenRequest,
  disableMainWindow: boolean,
  allowMultiple: boolean,
): ChildWindowRequest {
  const { parentWindowId } = request
  if (request.type === 'ext-web') {
    const url = request.url ?? envConfig.getSiteUrl()
    return {
      componentName: 'ExtWeb',
      props: { url },
      windowSize: { width: request.w || 1200, height: request.h || 900 },
      disableMainWindow: false,
      allowMultiple: true,
      winId: request.winId || `ExtWeb_${encodeURIComponent(url)}`,
      parentWindowId,
    }
  }
  if (request.type !== 'ext-internal')
    throw new Error(`未知的窗口类型: ${(request as { type: unknown }).type}`)
  const { name, title, props = {}, bounds = SMALL } = request
  return {
    componentName: name,
    title,
    props,
    windowSize: bounds,
    disableMainWindow: !MULTI_INSTANCE_COMPONENTS.has(name) && disableMainWindow,
    ...resolveChildWindowId(request, name, allowMultiple),
    parentWindowId,
  }
}

/** The id decides whether an open window is brought forward or another one opens. */
export function resolveChildWindowId(
  { winId, props = {} }: Pick<ExtInternal, 'winId' | 'props'>,
  name: string,
  allowMultiple = false,
) {
  if (!MULTI_INSTANCE_COMPONENTS.has(name)) return { winId: String(winId || name || 'child'), allowMultiple }
  const keys = CHILD_WINDOW_ID_KEYS[name] ?? []
  const record = name === 'Approval' ? firstRecord(props.item ?? props.list) : undefined
  const key = firstValue(record, keys) ?? firstValue(props, keys)
  return {
    winId: key !== undefined ? `${name}_${key}` : String(winId || `${name}_default`),
    allowMultiple: true,
  }
}

const firstValue = (record: Props | undefined, keys: readonly string[]) =>
  keys.map((key) => record?.[key]).find((value) => value != null && value !== '')

/** A record, a list of them, or the JSON text of either. */
function firstRecord(value: unknown): Props | undefined {
  if (typeof value === 'string')
    try {
      return firstRecord(JSON.parse(value))
    } catch {
      return undefined
    }
  if (Array.isArray(value)) return firstRecord(value[0])
  return value !== null && typeof value === 'object' ? (value as Props) : undefined
}

/** The child window that this page stands in. Every field is empty elsewhere. */
export const thisChildWindow = (): ChildWindowQuery & { parentWindowId: string } => {
  const query = readChildWindowQuery(location.hash)
  return { ...query, parentWindowId: String(query.props?.parentWindowId ?? '') }
}

/**
 * Tells the opener how this child window ended. `callId` is the mark under which `openDialog` waits, so
 * an answer reaches the very call that asked, whatever names the record carries.
 */
export function reportChildResult(result?: ChildWindowResult) {
  const { props } = thisChildWindow()
  tell(childResult, props?.callId === undefined ? result : { ...result, callId: props.callId })
}

/** The title bar's X: the opener hears of it, and that nothing was chosen. */
export function dismissChildWindow() {
  const { winId, parentWindowId } = thisChildWindow()
  reportChildResult({ winId, parentWindowId, data: true, dismissed: true })
  closeChildWindow(winId)
}

/** Opens a page of the phone application for the signed-in person, by a code that works once. */
export async function openDiligenceWindow(targetPage: string, title: string) {
  const { staff_id, customer_id } = currentStaff() ?? {}
  if (!staff_id || !customer_id) return
  try {
    const reply = await noLoginRequired({ staff_id, customer_id, timestamp: Date.now() })
    if (reply.code !== 200) throw reply
    openChildWindow({
      type: 'ext-internal',
      name: 'Diligence',
      winId: 'diligence',
      title,
      props: { customer_id, staff_id, tempCode: reply.data.token, targetPage },
      bounds: { width: 360, height: 760, resizable: false },
    })
  } catch (error) {
    const text = failureText(error)
    if (text) toast.error(text)
  }
}

/** 1 shows the service agreement, anything else how personal data is protected. */
export function openAgreement(kind: number) {
  const page = kind === 1 ? 'service.html' : 'protection_app.html'
  openChildWindow({
    type: 'ext-web',
    url: `${envConfig.getSiteUrl()}agreement/${page}`,
    winId: `agreement${kind}`,
  })
}

/** Characters that nobody sees and that come along with copied addresses. */
const INVISIBLE = /[\u200B-\u200F\uFEFF]/g

/** The address as the browser may open it, or nothing when it is no web address. */
export function webAddress(url: unknown) {
  const text = String(url ?? '')
    .replace(INVISIBLE, '')
    .trim()
  return /^https?:\/\//i.test(text) ? text : undefined
}

/** Opens a web address in the system's browser; answers whether it could. */
export async function openExternalUrl(url: unknown): Promise<boolean> {
  const address = webAddress(url)
  if (!address) return false
  try {
    const bridge = host()
    if (bridge) await bridge.shell.openExternal(address)
    else window.open(address, '_blank', 'noopener')
    return true
  } catch (error) {
    console.error('打开失败:', error)
    return false
  }
}

/** Opens an address in the browser; where that fails, the person has it to paste there. */
export async function openInBrowser(address: string) {
  if (await openExternalUrl(address)) return
  copyToClipboard(address)
  toast.error('打开失败,正在复制链接请手动前往')
}

/** The modules that any window can ask for, with the path that shows each. Modules declare them. */
export const MODULE_JUMP_TABLE: Record<string, string> = {}

/** Makes each jump a new navigation, even to the place that is already shown. */
export const jumpTime = () => `${Date.now()}_${Math.random()}`

/** Shows a module in the main window, whichever window asks. */
export function jumpToModule(moduleName: string, params: Props = {}) {
  const path = MODULE_JUMP_TABLE[moduleName]
  if (!path) return console.error(`未找到模块 ${moduleName} 的跳转配置`)
  try {
    if (hasHost()) {
      tell(closeAllChildren)
      tell(requestJump, { moduleName, params })
    } else {
      const own = moduleName === 'message' ? { title: 'message', time: jumpTime() } : {}
      location.hash = `${path}?${new URLSearchParams(texts({ ...own, ...params }))}`
    }
  } catch (error) {
    console.error(`跳转到模块 ${moduleName} 失败:`, error)
  }
}
const texts = (params: Props) =>
  Object.fromEntries(Object.entries(params).map(([key, value]) => [key, String(value)]))
