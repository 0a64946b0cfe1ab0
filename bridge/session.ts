import { any, looseObject, object, optional, string, unknown } from 'valibot'
import { notice, push, request } from './define.ts'
import { sessionIdentity } from './records.ts'

export const signedIn = notice('session.signed-in', sessionIdentity)
/** The identity of the new company, with the jump to make there in `pendingTrayJump`. */
export const companySwitched = notice(
  'session.company-switched',
  looseObject({ ...sessionIdentity.entries, pendingTrayJump: optional(any()) }),
)
export const signedOut = notice(
  'session.signed-out',
  object({ reason: optional(string()), detail: optional(unknown()), stack: optional(unknown()) }),
)
export const sessionEnded = push('session.ended')
export const pendingJump = push<Record<string, unknown>>('session.pending-jump')

/** Every window is left, such as for another company. False when the person goes on with what he writes in one. */
export const mayLoseEdits = request<boolean>()('app.may-lose-edits')

export const quitWarning = push<{ actions: string[] }>('app.quit-warning')
export const secondInstance = push('app.second-instance')
export const quitApp = notice('app.quit')
export const connectionTest = notice('app.connection-test', unknown())
export const connectionTestReply = push<{ status: string; timestamp: number; originalMessage: unknown }>(
  'app.connection-test-reply',
)
export const readSetting = request<unknown>()(
  'app.setting',
  object({ key: string(), defaultValue: optional(unknown()) }),
)

export const diagnosticEvent = notice('log.event', looseObject({ event: optional(string()) }))
export const openDiagnosticLog = request<{ success: boolean; dir?: string; file?: string; error?: string }>()(
  'log.open',
)
export const buildId = request<string>()('app.build-id')
/** The client was installed anew: pages forget the remembered session. */
export const reinstalled = push('app.reinstalled')
