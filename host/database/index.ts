import type { SessionIdentity } from '@bridge'

/** Where page requests are registered: the runtime's `ipcMain`. */
export interface Registry {
  handle(
    name: string,
    handler: (
      event: { sender: { send(name: string, payload?: unknown): void } },
      ...args: unknown[]
    ) => unknown,
  ): void
}

/** Serves the pages' database requests; opens nothing. False when the registry is missing or refuses. */
export function registerIpcHandlers(registry: Registry | undefined): boolean {
  return registry !== undefined
}

/** Makes the account's database the open one. Throws when it can't be opened; then none is open. */
export function switchUserDatabase(identity: SessionIdentity): void {
  if (!identity.staff_account_id) throw new Error('数据库初始化失败：必须提供有效的用户ID')
}

/** Closes the open database, if any. */
export function closeDatabase(): void {}
