import { onBeforeUnmount } from 'vue'
import { halfWritten, keepSoon } from '@/kit/half-written.ts'
import { useUnsaved } from '@/kit/unsaved.ts'
import { type ChatSession, type InputContent, sessionKey } from '../types.ts'
import { me } from '../store/state.ts'

/** What is being written. It is still there when the person comes back, but for files: see `useUnsentFiles`. */
const own = halfWritten<Record<string, InputContent>>('messages', me)
type Named = Pick<ChatSession, 'id' | 'type'>

let kept = own.read() ?? {}

export function keepDraft(session: Named, content: InputContent) {
  const key = sessionKey(session)
  const text = { ...content, segments: content.segments.filter(({ type }) => type !== 'file') }
  const { [key]: old, ...others } = kept
  if (!old && !summary(text)) return
  kept = summary(text) ? { ...others, [key]: text } : others
  own.keep(kept)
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

/** For an input: what it gives is to be called with each change. */
export function useMessageDraft(session: () => Named, content: () => InputContent) {
  const keep = () => keepDraft(session(), content())
  onBeforeUnmount(keep)
  return keepSoon(keep)
}

/** Whoever ends the window, or turns to another company, is asked first while files stand in an input. */
export function useUnsentFiles(contents: () => readonly (InputContent | undefined)[]) {
  function files() {
    const segments = contents().flatMap((content) => content?.segments ?? [])
    const found = segments.flatMap((one) => (one.type === 'file' ? { file: one.content } : []))
    return found.length ? found : undefined
  }
  useUnsaved('messageFiles', files, { stays: true })
}
