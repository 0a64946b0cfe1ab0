import { diagnosticEvent } from '@bridge'
import { hasHost, tell } from './host.ts'

/** Writes a line to the host's diagnostic log. */
export function sessionDebugLog(event: string, fields: Record<string, unknown> = {}) {
  if (!hasHost()) return
  try {
    tell(diagnosticEvent, { event, ...fields })
  } catch (error) {
    console.warn('sessionDebugLog 失败:', error)
  }
}
