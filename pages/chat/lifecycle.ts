import { onActivated, onBeforeUnmount, onDeactivated, type Ref, watch } from 'vue'
import { type SocketEvent, websocketManager } from '@/core/socket.ts'
import { refresh } from './history/conversation.ts'
import { ForbiddenWordFilter } from './sending/forbidden-words.ts'
import { useUnsentFiles } from './sending/drafts.ts'
import { outbox } from './sending/sending.ts'
import { dispatchSocketEvent } from './store/pushes.ts'
import { captureScreenshot } from './editor/screenshot.ts'
import { loadSessions, renewSessions, storeSoon } from './sessions/list.ts'
import { unreadTotal } from './sessions/rules.ts'
import { me, chatState } from './store/state.ts'
import { type ChatSession, mayWrite, sameSession } from './types.ts'
import { useChat } from './store/store.ts'

const RENEW_WORDS = 12 * 60 * 60 * 1000

/**
 * What chat does as long as the main window lives, also while another module is shown. `count` tells the
 * navigation how much is unread; without a number everything is counted anew. `missed` hears where something has
 * come that no push told of. `isInSight` says whether the open chat is on the page: in a narrow window it may not be.
 */
export function useLifecycle(
  count: (total?: number) => void,
  missed: (sessions: readonly ChatSession[]) => void,
  isInSight: Ref<boolean>,
) {
  const chat = useChat()
  useUnsentFiles(() =>
    chat.sessions
      .filter(mayWrite)
      .map((one) =>
        chat.editor && sameSession(one, chat.session) ? chat.editor.content() : one.old_content,
      ),
  )
  const { messageListeners, reconnectListeners, isExplicitDisconnect } = websocketManager.state
  const ending = new AbortController()
  const { signal } = ending

  async function hear(event: SocketEvent) {
    if (await dispatchSocketEvent(event)) count()
  }
  // An empty list that couldn't be loaded says nothing.
  watch(
    () => {
      const { sessions, listed, listError } = chatState
      return sessions.length || (listed && !listError) ? unreadTotal(sessions) : undefined
    },
    (total) => total !== undefined && count(total),
  )
  watch(() => chatState.sessions, storeSoon)

  /** Nothing was heard for a while: whatever is shown may be old. */
  function catchUp() {
    outbox.wake()
    void renewSessions().then(missed)
    void refresh({ reconnected: true })
  }
  messageListeners.add(hear)
  reconnectListeners.add(catchUp)
  if (!websocketManager.isConnected && !isExplicitDisconnect)
    websocketManager
      .reconnect(me)
      // What came before there was a connection was not heard.
      .then(renewSessions)
      .then(missed)
      .catch((error) => console.warn('连接推送通道失败:', error))

  let active = false
  /** Another program may cover a window that counts as visible. What is used has the keyboard. */
  let focused = document.hasFocus()
  const watching = () =>
    chat.watch(active && focused && isInSight.value && document.visibilityState === 'visible')
  watch(isInSight, watching)
  const look = ({ type }: Event) => {
    const before = focused
    focused = type !== 'blur' || document.hasFocus()
    if (focused !== before) watching()
  }
  for (const type of ['focus', 'blur', 'pointerdown', 'keydown']) addEventListener(type, look, { signal })
  onActivated(() => {
    active = true
    watching()
    void loadSessions()
  })
  onDeactivated(() => {
    active = false
    watching()
  })
  document.addEventListener('visibilitychange', watching, { signal })
  addEventListener('staff-updated', () => void refresh(), { signal })

  void outbox.restore().catch((error) => console.warn('读取待发送消息失败:', error))
  void ForbiddenWordFilter.smartUpdate()
  const words = setInterval(() => void ForbiddenWordFilter.smartUpdate(), RENEW_WORDS)

  const screenshotHook = () => captureScreenshot()
  window.screenshotHook = screenshotHook

  onBeforeUnmount(() => {
    ending.abort()
    clearInterval(words)
    messageListeners.delete(hear)
    reconnectListeners.delete(catchUp)
    if (window.screenshotHook === screenshotHook) delete window.screenshotHook
  })
}
