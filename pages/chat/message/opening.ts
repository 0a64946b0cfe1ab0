import { fileProgress } from '@bridge'
import { computed, shallowReactive } from 'vue'
import { localCopyOf, localUrl, openFileWithCache, saveFileAs } from '@/kit/files/files.ts'
import { hear } from '@/core/host.ts'
import { openChildWindow, webAddress } from '@/core/windows.ts'
import { showMedia } from '@/kit/files/media.ts'
import { toast } from '@/core/message.ts'
import { isPictureMessage } from '../history/messages.ts'
import { isRecalled } from '../history/recalls.ts'
import { type ChatMessage, messageKey, sameId } from '../types.ts'
import { useChat } from '../store/store.ts'
import { copyOf } from './copies.ts'
import { localPicture } from './pictures.ts'
import { playOrPause } from './voices.ts'

/** Opens and saves what messages carry. A sender's address counts only when it is one of the web. */

/** How far the files are that the person has opened, from 0 to 1, by their address. */
export const progress = shallowReactive(new Map<string, number>())
hear(fileProgress, ({ url, received, total }) => {
  if (progress.has(url) && total) progress.set(url, received / total)
})

/** False, and the person is told, when there is nothing left to open. */
function isThere({ file_info, is_expired }: ChatMessage) {
  if (file_info?.local_file_info || (webAddress(file_info?.path) && !is_expired)) return true
  toast.error(is_expired ? '该文件已过期！' : '文件路径无效，无法打开')
  return false
}

/** Opens the copy on this machine, which is made first when there is none. */
export async function openMessageFile(message: ChatMessage) {
  const { id, file_info = {} } = message
  const { path = '', name = '' } = file_info
  // What waits to be sent lies where the person took it from.
  if (id === undefined && path) return void (await openFileWithCache(path, name))
  if (!isThere(message) || progress.has(path)) return
  progress.set(path, 0)
  try {
    const copy = await localCopyOf(file_info)
    if (copy) await openFileWithCache(copy, name)
    else toast.error('文件打开失败,请联系管理员')
  } catch {
    toast.error('文件打开失败,请联系管理员')
  } finally {
    progress.delete(path)
  }
}

/** The copy of a message's file, unless somebody cleaned the cache. */
const namedCopy = ({ file_info }: ChatMessage) => localCopyOf({ local_file_info: copyOf(file_info) })

export async function playVoice(message: ChatMessage) {
  if (!isThere(message)) return
  const copy = await namedCopy(message)
  const { path = '' } = message.file_info!
  playOrPause(path, copy ? localUrl(copy) : path)
}

export async function openVideo(message: ChatMessage) {
  const { path, name } = message.file_info ?? {}
  const url = webAddress(path)
  if (!isThere(message)) return
  const copy = await namedCopy(message)
  if (copy || !url) await openFileWithCache(copy ?? '', name)
  else openChildWindow({ type: 'ext-web', url, winId: `chat_file_video_${message.id}` })
}

/** Shows a picture among all of the conversation that are loaded; a quoted one may be older than they are. */
export function showPicture(message: ChatMessage) {
  const loaded = useChat().messages.filter(isPictureMessage)
  const at = loaded.findIndex(
    (one) => sameId(one.id, message.id) || (!message.id && messageKey(one) === messageKey(message)),
  )
  const pictures = at < 0 ? [...loaded, message] : loaded
  const shown = pictures.map((picture) => ({
    url: picture.preview ?? webAddress(picture.file_info?.path) ?? '',
    name: picture.file_info?.name,
    copy: localPicture(picture),
    isExpired: picture.is_expired,
  }))
  const items = computed(() => shown.filter((_, index) => !isRecalled(pictures[index]!.id)))
  void showMedia(items, at < 0 ? loaded.length : at)
}

export async function saveMessageFileAs({ file_info }: ChatMessage) {
  const url = webAddress(file_info?.path)
  if (!url) return toast.error('文件无效，无法保存')
  const name = file_info?.name || `vqz_file_${Date.now()}`
  const extension = name.includes('.') ? '' : /\.[^./]+$/.exec(url.split('?')[0]!)?.[0]
  await saveFileAs(url, name + (extension ?? ''))
}
