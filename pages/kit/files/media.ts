import { type MaybeRef, unref } from 'vue'
import { toast } from '@/core/message.ts'
import { showOver } from '../dialogs/overlay.ts'

export interface Media {
  url: string
  /** The name under which it is saved. */
  name?: string
  /** Address of a copy on this machine, which is shown as long as it is there. */
  copy?: string
  /** The service no longer has it. */
  isExpired?: boolean
}

/**
 * Shows pictures and films over the whole window, from the one at `start` on; ends when they are closed.
 *
 *     await showMedia([{ url, name: '合照.jpg' }])
 *
 * What is taken out of a `ref` of them meanwhile is gone at once.
 */
export async function showMedia(items: MaybeRef<readonly Media[]>, start = 0) {
  if (unref(items).length) await showOver(() => import('./MediaViewer.vue'), { items, start })
}

/** Puts the picture itself on the clipboard, as PNG: that is what other programs take. */
export async function copyPicture(url: string | undefined) {
  if (!url) return toast.error('图片地址无效，无法复制')
  if (!navigator.clipboard?.write) return toast.error('当前环境不支持图片复制，请尝试右键另存为')
  try {
    const picture = await toPng(await (await fetch(url)).blob())
    await navigator.clipboard.write([new ClipboardItem({ [picture.type]: picture })])
    toast.success('图片已复制，可以在输入框内粘贴发送')
  } catch (error) {
    console.warn('复制图片失败:', error)
    toast.error('复制失败，请尝试右键另存为')
  }
}
async function toPng(picture: Blob) {
  if (picture.type === 'image/png') return picture
  const bitmap = await createImageBitmap(picture)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}
