import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { app } from '../../desktop/index.ts'
import { message } from '../answer.ts'
import { isSameOrNewerVersion } from './versions.ts'

/** What is known of installations, in the user's data folder. Fields of other versions of the client stay. */
export interface UpdateState {
  lastInstalledVersion?: string
  /** Its installer was started, and the client hasn't been seen in this version yet. */
  pendingInstallVersion?: string | null
  lastConfirmedAt?: string
  installStartedAt?: string
  updatedAt?: string
}

const file = () => join(app.getPath('userData'), 'update-state.json')
const now = () => new Date().toISOString()

export function readState(): UpdateState {
  try {
    if (!existsSync(file())) return {}
    return { ...(JSON.parse(readFileSync(file(), 'utf8')) as UpdateState) }
  } catch (error) {
    console.warn('读取更新状态失败:', message(error))
    return {}
  }
}

/** Nothing depends on the notes being there, so a full disk doesn't stop an update. */
export function writeState(change: UpdateState): UpdateState {
  const state = { ...readState(), ...change, updatedAt: now() }
  try {
    mkdirSync(dirname(file()), { recursive: true })
    writeFileSync(file(), JSON.stringify(state, null, 2))
  } catch (error) {
    console.warn('写入更新状态失败:', message(error))
  }
  return state
}

export const markUpToDate = (version: string) =>
  writeState({ lastInstalledVersion: version, pendingInstallVersion: null, lastConfirmedAt: now() })

export const markInstallStarted = (version: string) =>
  writeState({ pendingInstallVersion: version, installStartedAt: now() })

export function reconcileAfterStartup(current: string): UpdateState {
  const state = readState()
  const { pendingInstallVersion: pending } = state
  if (!pending || !isSameOrNewerVersion(current, pending)) return state
  console.info(`检测到全量更新已生效: ${pending} -> ${current}`)
  return markUpToDate(current)
}

export const shouldIgnoreRemoteVersion = (remote: string | undefined, current: string) =>
  !remote || isSameOrNewerVersion(current, remote)
