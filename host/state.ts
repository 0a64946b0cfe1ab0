import type { TrayMessage } from '../bridge/index.ts'

/** What the whole host process knows. */
export const state = {
  appBuildId: 'development',
  /** Set by every way to quit, before the windows are asked to close. */
  isQuiting: false,
  /** The client was installed anew: the first page to load forgets the remembered session. */
  needClearStorageOnReinstall: false,
  /** A sign-in notice is being handled. */
  loginSuccessFlowActive: false,
  /** Somebody is signed in; the tray takes records only then. */
  appUserSessionActive: false,
  /** The unread list: one record for each session, in order of first arrival. */
  trayMessages: [] as TrayMessage[],
}
