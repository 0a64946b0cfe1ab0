import { shallowReactive } from 'vue'
import type { Id } from '@bridge'
import type { ChatMessage, ChatSession, InputContent, InputFile, InputSendItem } from './records.ts'

/** What the input lets others do to it. The input registers itself as `chat.editor` while it is mounted. */
export interface ChatEditor {
  focus(): void
  /** Appends text at the end. */
  insertText(text: string): void
  insertFiles(files: readonly InputFile[]): void
  /** Mentions a member of the open group. */
  mention(uid: Id): void
}

/**
 * All that chat knows, and all that can be done to it. Records are never changed in place: whoever
 * shows them gets new ones, and reports what the person wants by calling an action.
 */
export interface Chat {
  /** The signed-in person's account. */
  readonly me: Id
  readonly sessions: readonly ChatSession[]
  /** The session on the screen, with its members in `user_list`. */
  readonly session: ChatSession | undefined
  /** Messages of the open chat, oldest first; what waits to be sent stands at the end. */
  readonly messages: readonly ChatMessage[]
  readonly hasOlder: boolean
  /** Nothing can be shown yet, because the first messages are on their way. */
  readonly loading: boolean
  /** The message that the next one answers. */
  readonly quote: ChatMessage | null
  editor: ChatEditor | null

  open(session: ChatSession, at?: { message: Id }): void
  loadOlder(): Promise<void>

  /**
   * Sends what was typed, each item a message, to the chat for which it was typed. False: something
   * breaks a limit; the person was told, nothing was sent and the input keeps everything.
   */
  send(items: readonly InputSendItem[], to: { session: ChatSession; quote: ChatMessage | null }): boolean
  /** Sends a refused message again. */
  retry(message: ChatMessage): void
  /** Gives up a message that never reached the service. */
  discard(message: ChatMessage): void
  /** True once the service took it back; the tip stands in its place then. */
  recall(message: ChatMessage): Promise<boolean>
  setQuote(message: ChatMessage | null): void

  /** Keeps what stands in the input when it leaves the screen; a new input starts from `old_content`. */
  saveDraft(session: ChatSession, content: InputContent): void

  pin(session: ChatSession): Promise<void>
  mute(session: ChatSession): Promise<void>
  remove(session: ChatSession): Promise<void>
}

const chat = shallowReactive({} as Chat)
export const useChat = () => chat
