/** What other modules may use of the tray. */
export { alertMissed, alertTray, requestsDecided } from './alerts.ts'
export { followChats } from './chats.ts'
export { openRecord } from './opening.ts'
