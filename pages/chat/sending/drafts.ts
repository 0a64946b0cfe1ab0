import { onBeforeUnmount } from 'vue'
import { secureStorage } from '@/core/storage.ts'
import { type ChatSession, type InputContent, sessionKey } from '../types.ts'
import { me } from '../store/state.ts'

/**
 * What is being written. The window remembers it as long as it is open, so it is still there when the page
 * starts anew: after a change of the company, or after a crash. Files can't be remembered.
 */
const KEY = `chat.drafts.${me}`
const place = { isSession: true, encrypt: true, decrypt: true }
type Named = Pick<ChatSession, 'id' | 'type'>

let kept = secureStorage.get<Record<string, InputContent>>(KEY, place) ?? {}

export function keepDraft(session: Named, content: InputContent) {
  const key = sessionKey(session)
  const text = { ...content, segments: content.segments.filter(({ type }) => type !== 'file') }
  const { [key]: old, ...others } = kept
  if (!old && !summary(text)) return
  kept = summary(text) ? { ...others, [key]: text } : others
  secureStorage.set(KEY, kept, place)
}

/** A session of the list with what was begun in it. */
export function withDraft(session: ChatSession): ChatSession {
  const content = kept[sessionKey(session)]
  return content ? { ...session, ...draftOf(content) } : session
}

/** What the list tells of a draft, and the draft itself. */
export function draftOf(content: InputContent): Pick<ChatSession, 'draft' | 'old_content'> {
  const draft = summary(content)
  return { draft, old_content: draft ? content : undefined }
}
const summary = ({ segments }: InputContent) =>
  segments
    .map((one) => (one.type === 'file' ? '[文件]' : one.content.replaceAll('\u200B', '')))
    .join('')
    .trim()

const SOON = 500
/** For an input: what it gives is to be called with each change. */
export function useMessageDraft(session: () => Named, content: () => InputContent) {
  let timer: ReturnType<typeof setTimeout> | undefined
  function keep() {
    clearTimeout(timer)
    timer = undefined
    keepDraft(session(), content())
  }
  addEventListener('pagehide', keep)
  onBeforeUnmount(() => {
    removeEventListener('pagehide', keep)
    keep()
  })
  return () => void (timer ??= setTimeout(keep, SOON))
}
