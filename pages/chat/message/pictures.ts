import { shallowReactive } from 'vue'
import { fileKindOf, localUrl } from '@/kit/files/files.ts'
import { websocketManager } from '@/core/socket.ts'
import { webAddress } from '@/core/windows.ts'
import type { ChatMessage } from '../types.ts'

interface Size {
  width: number
  height: number
}

/** Sources that could not be shown, such as copies on this machine that somebody has deleted with the cache. */
const lost = shallowReactive(new Set<string>())
/** With a connection, what the service could not give may be there. */
websocketManager.state.reconnectListeners.add(() => lost.clear())
/** How large pictures are, so that one that is scrolled back into view has its room at once. */
export const sizes = shallowReactive(new Map<string, Size>())

/** The copy of a message's picture on this machine, if it can be shown. */
export function localPicture({ file_info }: ChatMessage) {
  const copy = file_info?.local_file_info
  return copy && fileKindOf(copy) === 'image' && !lost.has(copy) ? localUrl(copy) : undefined
}

/** Where a picture is taken from: what was sent from here, the copy on this machine, the service. */
export const pictureSource = (message: ChatMessage) =>
  message.preview ?? localPicture(message) ?? webAddress(message.file_info?.path) ?? ''

/** The object storage takes a still out of a film. */
export const stillOf = (film: string | undefined) =>
  film && `${film}?x-oss-process=video/snapshot,t_1,m_fast,ar_auto`

/** Can't be shown: the picture may be had elsewhere, else it stays lost, however often it comes back into view. */
export function giveUp(message: ChatMessage) {
  const copy = message.file_info?.local_file_info
  const isCopy = copy && !message.preview && localPicture(message) && webAddress(message.file_info?.path)
  lost.add(isCopy ? copy : pictureSource(message))
}
export const isLost = (source: string) => !source || lost.has(source)

/** The room that a picture takes: scaled down to fit, but never so narrow that nothing can be seen. */
export function fitted({ width, height }: Size, most: Size): Size {
  const scale = Math.min(1, most.width / width, most.height / height)
  return {
    width: Math.max(Math.round(width * scale), Math.min(width, 100)),
    height: Math.max(Math.round(height * scale), Math.min(height, 40)),
  }
}
