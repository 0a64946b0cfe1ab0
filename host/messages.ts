import { safeParse, type GenericSchema } from 'valibot'
import type { Notice, Payload, Push, Request } from '../bridge/index.ts'
import { ipcMain, type BrowserWindow, type WebContents } from '../desktop/index.ts'

/** What a page sends is checked against the catalogue before any handler sees it. */
function check<P>(name: string, schema: GenericSchema<unknown, P>, data: unknown): P {
  const result = safeParse(schema, data)
  if (result.success) return result.output
  const [issue] = result.issues
  const path = issue.path?.map((step) => String(step.key)).join('.')
  throw new Error(`${name}${path ? ` (${path})` : ''}: ${issue.message}`)
}

/** Hears what pages tell. A message that breaks its description is logged and dropped. */
export function on<P>(notice: Notice<P>, handler: (payload: P, sender: WebContents) => unknown) {
  ipcMain.on(notice.name, async (event, data) => {
    try {
      await handler(check(notice.name, notice.payload, data), event.sender)
    } catch (error) {
      console.error(`处理消息 ${notice.name} 失败:`, error)
    }
  })
}

/** Answers what pages ask. What breaks its description is refused, and so is what the handler throws. */
export function handle<P, R>(
  request: Request<P, R>,
  handler: (payload: P, sender: WebContents) => R | Promise<R>,
) {
  ipcMain.handle(request.name, (event, data) =>
    handler(check(request.name, request.payload, data), event.sender),
  )
}

/** Tells one page something, when it is still there. */
export function pushTo<P>(
  target: BrowserWindow | WebContents | null | undefined,
  message: Push<P>,
  ...[payload]: Payload<P>
) {
  if (!target || target.isDestroyed()) return
  const page = 'webContents' in target ? target.webContents : target
  page.send(message.name, payload)
}
