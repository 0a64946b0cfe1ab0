/** What other modules may use of the tray. */
export { alertMissed, alertTray, requestsDecided } from './alerts.ts'
export { openRecord } from './opening.ts'
