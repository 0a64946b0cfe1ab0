import { shallowReactive } from 'vue'
import { fileKindOf, localUrl } from '@/kit/files/files.ts'
import { webAddress } from '@/core/windows.ts'
import type { ChatMessage } from '../types.ts'

interface Size {
  width: number
  height: number
}

/** Copies on this machine that could not be shown: whoever cleans the cache deletes them. */
const lost = shallowReactive(new Set<string>())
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

/** True when the picture may be had elsewhere. */
export function giveUpCopy(message: ChatMessage) {
  const copy = message.file_info?.local_file_info
  if (!copy || lost.has(copy) || !webAddress(message.file_info?.path)) return false
  lost.add(copy)
  return true
}

/** The room that a picture takes: scaled down to fit, but never so narrow that nothing can be seen. */
export function fitted({ width, height }: Size, most: Size): Size {
  const scale = Math.min(1, most.width / width, most.height / height)
  return {
    width: Math.max(Math.round(width * scale), Math.min(width, 100)),
    height: Math.max(Math.round(height * scale), Math.min(height, 40)),
  }
}
