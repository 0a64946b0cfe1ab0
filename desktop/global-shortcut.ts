import { pending } from './pending.ts'

/** Shortcuts reach us while one of our windows has the keyboard; a browser can't take them from others. */
export const globalShortcut = {
  register: (_accelerator: string, _callback: () => void): boolean => pending(),
  isRegistered: (_accelerator: string): boolean => pending(),
  unregister: (_accelerator: string): void => pending(),
  unregisterAll: (): void => pending(),
}
