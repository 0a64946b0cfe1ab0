/*
 * Declares the messages by which pages and the host open, steer and close windows and jump between
 * modules. Messages from a page carry a valibot schema, from which the exported payload types are
 * inferred, so changing a schema changes its type too. Messages from the host carry only a type
 * parameter, with nothing to check them at run time.
 */
import {
  any,
  boolean,
  looseObject,
  number,
  object,
  optional,
  picklist,
  record,
  string,
  type InferOutput,
} from 'valibot'
import { notice, push, request } from './define.ts'

const windowSize = object({
  width: optional(number()),
  height: optional(number()),
  resizable: optional(boolean()),
  minimizable: optional(boolean()),
  maximizable: optional(boolean()),
})
export type WindowSize = InferOutput<typeof windowSize>

/**
 * Only `componentName` is required. `object` leaves keys it doesn't list out of its parsed output,
 * so a new option must be added here to survive parsing.
 */
const childWindowRequest = object({
  componentName: string(),
  title: optional(string()),
  props: optional(record(string(), any())),
  windowSize: optional(windowSize),
  disableMainWindow: optional(boolean()),
  allowMultiple: optional(boolean()),
  winId: optional(string()),
  parentWindowId: optional(string()),
})
export type ChildWindowRequest = InferOutput<typeof childWindowRequest>

/** How a child window tells its outcome. Every field may be missing, and so may the record. */
const childWindowResult = optional(
  looseObject({
    winId: optional(string()),
    pagesId: optional(string()),
    data: optional(any()),
    item: optional(string()),
    parentWindowId: optional(string()),
  }),
)
export type ChildWindowResult = InferOutput<typeof childWindowResult>

const windowType = picklist(['main', 'login', 'childWindow'])
export type WindowType = InferOutput<typeof windowType>

/**
 * The schema doesn't tie `payload` to `action`: a `resize` without width or height passes, so
 * whoever handles it must cope with missing values.
 */
const windowControlRequest = object({
  windowType,
  action: picklist(['minimize', 'maximize', 'unmaximize', 'close', 'minimize-to-tray', 'resize']),
  payload: optional(
    object({ winId: optional(string()), width: optional(number()), height: optional(number()) }),
  ),
})
export type WindowControlRequest = InferOutput<typeof windowControlRequest>

const jumpRequest = object({ moduleName: string(), params: optional(record(string(), any())) })
export type JumpRequest = InferOutput<typeof jumpRequest>

export const openChild = notice('window.open-child', childWindowRequest)
export const closeAllChildren = notice('window.close-children')
/** What they show belongs to a session that is over: none of them stays, and what is half written waits. */
export const endChildren = notice('window.end-children')
export const controlWindow = notice('window.control', windowControlRequest)
export const childResult = notice('window.child-result', childWindowResult)
/**
 * Shares its name with `childResult`, which goes the other way; `kind` tells them apart. The type
 * includes undefined, so `Payload` makes the argument optional.
 */
export const childResultPush = push<ChildWindowResult>('window.child-result')
/** Whether something is being written in a child window: then it stays when the person is led elsewhere. */
export const editing = notice('window.editing', boolean())
export const childExists = request<boolean>()('window.child-exists', string())
export const childList = request<string[]>()('window.child-list')
export const toggleDevTools = notice('window.devtools')

/**
 * `Payload<boolean>` makes the flag a required argument, while the pushes below take none.
 */
export const overlay = push<boolean>('window.overlay')
export const closeOverlays = push('window.close-overlays')
export const maximised = push('window.maximised')
export const restored = push('window.restored')

export const requestJump = notice('jump.request', jumpRequest)
/**
 * Hands a page the same shape that `requestJump` takes from one, under another name.
 */
export const jump = push<JumpRequest>('jump.run')
