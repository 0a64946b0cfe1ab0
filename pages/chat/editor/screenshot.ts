/*
 * Checks that the host can take screenshots and that a chat is open, then hides the window if
 * wanted, decodes the host's base64 picture and inserts it as a PNG file.
 */
import { host } from '@/core/host.ts'
import { toast } from '@/core/message.ts'
import { useChat } from '../store/store.ts'

/** Puts a picture of the screen into the input, with this window out of the way if wanted. */
export async function captureScreenshot(hideWindow = false) {
  const bridge = host()
  if (!bridge?.openScreenshot) return toast.warning('截图功能在当前环境中不可用')
  if (!useChat().editor) return toast.warning('请先打开一个会话，再使用截图')
  if (!hideWindow) toast.info('正在启动截图功能...')
  try {
    if (hideWindow) await bridge.hideMainWindow()
    const { type, path } = await bridge.openScreenshot()
    if (type !== 'ok' || !path) return
    const bytes = Uint8Array.from(atob(path), (character) => character.charCodeAt(0))
    const file = new File([bytes], `screenshot_${Date.now()}.png`, { type: 'image/png' })
    // The editor is looked up again, since the chat may have been closed meanwhile.
    useChat().editor?.insertFiles([file])
  } catch (error) {
    toast.error(`截图失败：${(error instanceof Error && error.message) || '未知错误'}`)
  } finally {
    // Runs after a cancelled or failed capture too.
    await bridge.showMainWindow()
  }
}
