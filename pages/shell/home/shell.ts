import {
  jump,
  type JumpRequest,
  notificationClicked,
  pendingJump,
  screenshotShortcut,
  TrayKind,
} from '@bridge'
import { onBeforeUnmount, reactive, ref } from 'vue'
import { type LocationQueryRaw, useRouter } from 'vue-router'
import { cacheEmojiGroups } from '@/chat/open.ts'
import { fetchNoticeNum } from '@/core/api/account.ts'
import { refreshCompanyList } from '@/core/companies.ts'
import { sessionDebugLog } from '@/core/diagnostics.ts'
import { hear } from '@/core/host.ts'
import { sessionIn } from '@/core/http.ts'
import { handleKickedOut, handleLeft, isSessionKicked } from '@/core/session.ts'
import { type SocketEvent, websocketManager } from '@/core/socket.ts'
import { secureStorage } from '@/core/storage.ts'
import { debounce } from '@/core/timing.ts'
import { toast } from '@/core/message.ts'
import { alertTray, followChats, openRecord, requestsDecided } from '@/tray/open.ts'
import { followRefusal, followSwitch, renewedStaff } from '@/core/sign-in.ts'
import type { NavItem } from './navigation.ts'
import { meaningOf, refreshesView } from './frames.ts'
import { catchUp } from '../modules.ts'
import { navItems as entries } from './nav-items.ts'

declare global {
  interface Window {
    /** The chat page takes a screenshot; it is there while the page is. */
    screenshotHook?: () => unknown
  }
}

const SWITCHING = 'velqx_company_switch_loading'
/** The cover of `index.html`, which stands over the reload that follows. */
const cover = () => document.getElementById('company-switch-loading')
const coverReload = () => sessionStorage.setItem(SWITCHING, '1')

const stored = <T>(key: string) => secureStorage.get<T>(key, { decrypt: true })

/**
 * What the main window does besides showing modules: it counts, follows the push channel and the host,
 * and starts over for another company. `refreshView` renews the module on screen.
 */
export function useShell(refreshView: () => unknown) {
  const router = useRouter()
  const navItems = reactive(entries.map((item) => ({ ...item })) as NavItem[])

  // Numbers on the navigation.
  function setNumber(name: string, num: number) {
    const item = navItems.find((entry) => entry.name === name)
    if (item) item.num = Number(num) || 0
  }
  /** Chat has told its number: it knows more than an answer that was on its way. */
  let isListed = false
  async function countAnew() {
    try {
      const { code, data } = await fetchNoticeNum({ time: Date.now() })
      if (code !== 200) return
      if (!isListed) setNumber('Message', data.message_num)
      setNumber('Approval', data.approval_num)
      setNumber('AddressBook', data.book_num)
      if (!data.book_num) requestsDecided(TrayKind.friendRequest, TrayKind.groupRequest)
    } catch (error) {
      // Whose session has just ended, or goes on in another company, is told so anyway.
      if (!isSessionKicked() && !sessionIn(error)) console.error('获取未读数失败:', error)
    }
  }
  /** Modules ask for it; chat knows its own number. */
  function getNumbers({ totalUnreadCount }: { totalUnreadCount?: number } = {}) {
    if (isSessionKicked()) return
    isListed ||= totalUnreadCount !== undefined
    if (totalUnreadCount !== undefined) setNumber('Message', totalUnreadCount)
    if (!totalUnreadCount) void countAnew()
  }
  const countSoon = debounce(() => getNumbers(), 300)

  // The push channel.
  const refreshSoon = debounce(refreshView, 400)
  function hearFrame(frame: SocketEvent) {
    void alertTray(frame)
    const meaning = meaningOf(frame, {
      switchId: stored<string>('velq_x_id'),
      clientId: stored<{ client_id?: string }>('bindClientInfor')?.client_id,
    })
    if (meaning === 'badges') countSoon()
    if (meaning === 'switched-elsewhere') void followSwitch()
    if (meaning === 'left') void handleLeft()
    if (meaning === 'signed-in-elsewhere') void handleKickedOut('ws-type-100-other-device-login')
    if (refreshesView(frame.action, router.currentRoute.value.name)) refreshSoon()
  }
  function reconnected() {
    getNumbers()
    refreshSoon()
    catchUp()
  }

  /** He has joined a company here, or the service says that another device has switched. */
  async function startOver(event: Event) {
    if ((event as CustomEvent<{ elsewhere?: boolean }>).detail?.elsewhere) return followRefusal()
    coverReload()
    try {
      await renewedStaff()
    } catch (error) {
      console.error('刷新用户信息失败:', error)
    }
    location.reload()
  }

  // Jumps from other windows, the tray and notifications.
  let lastJump = ''
  function applyPendingJump(jump: Record<string, unknown>) {
    const params = jump as LocationQueryRaw
    secureStorage.remove('pendingTrayJump')
    const key = JSON.stringify([params.customer_id, params.type, params.id, params.time])
    if (key === lastJump) return
    lastJump = key
    sessionDebugLog('pending-tray-jump-apply', { jump: params })
    return router.replace({ name: params.title === 'addressBook' ? 'AddressBook' : 'Message', query: params })
  }
  const runJump = ({ moduleName, params }: JumpRequest) =>
    router.push({ name: moduleName.charAt(0).toUpperCase() + moduleName.slice(1), query: params })

  const stop = [
    hear(pendingJump, applyPendingJump),
    hear(jump, runJump),
    hear(notificationClicked, openRecord),
    hear(screenshotShortcut, () => {
      if (window.screenshotHook) window.screenshotHook()
      else toast.warning('请先进入消息页面使用截图')
    }),
  ]
  window.addEventListener('global-refresh', startOver)
  // Something may have been decided in another window, or on the phone.
  window.addEventListener('focus', countSoon)
  websocketManager.state.messageListeners.add(hearFrame)
  websocketManager.state.reconnectListeners.add(reconnected)
  onBeforeUnmount(() => {
    stop.forEach((silence) => silence())
    window.removeEventListener('global-refresh', startOver)
    window.removeEventListener('focus', countSoon)
    websocketManager.state.messageListeners.delete(hearFrame)
    websocketManager.state.reconnectListeners.delete(reconnected)
  })

  followChats()
  // Whichever module is opened first, from now on he hears what happens, and first of all that his session has ended.
  void websocketManager
    .reconnect()
    // What came before there was a connection was not heard.
    .then(() => getNumbers())
    .catch((error) => console.warn('连接推送通道失败:', error))
  void refreshCompanyList()
  catchUp()
  getNumbers()
  const pending = stored<LocationQueryRaw>('pendingTrayJump')
  /** Where one was before the page loaded anew isn't shown: what is half written there would come back only to go again. */
  const isPlaced = ref(false)
  const place = pending ? applyPendingJump(pending) : router.replace('/home/message')
  void Promise.resolve(place).finally(() => (isPlaced.value = true))
  void cacheEmojiGroups()
  sessionStorage.removeItem(SWITCHING)
  const overlay = cover()
  if (overlay) overlay.hidden = true

  return { navItems, getNumbers, isPlaced }
}
