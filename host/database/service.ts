import { database as ask, type SessionIdentity } from '@bridge'
import { join } from 'node:path'
import { chat } from './chat.ts'
import { emojis } from './emojis.ts'
import { files } from './files.ts'
import { refuse, type Open, type Served } from './frame.ts'
import { maintenance } from './maintenance.ts'
import { NewerFile } from './schema.ts'
import { isDamage, isUnusable, setAside, Store } from './store.ts'
import { words } from './words.ts'

export const served: Served[] = [...chat, ...files, ...words, ...emojis, ...maintenance]

interface Asker {
  send(name: string, payload?: unknown): void
}
/** Where page requests are registered: the runtime's `ipcMain`. */
export interface Registry {
  handle(name: string, handler: (event: { sender: Asker }, ...args: unknown[]) => unknown): void
}

/** Keeps one account's database open at a time and answers the pages' requests from it. */
export class DatabaseService {
  #open: Open | undefined
  /** Told to the next page that asks: when a database is opened, no page is there yet to hear of it. */
  #notice: 'renewed' | 'newer' | undefined

  /** `folder` holds the accounts' folders. */
  constructor(readonly folder: () => string) {}

  /** Serves the pages' requests; opens nothing. False when the registry is missing or refuses. */
  registerIpcHandlers = (registry: Registry | undefined): boolean => {
    try {
      if (!registry) throw new Error('no registry')
      for (const request of served)
        registry.handle(request.name, ({ sender }, payload) => this.#answer(request, payload, sender))
      return true
    } catch (error) {
      console.error('Database requests are not served:', error)
      return false
    }
  }

  /** Makes the account's database the open one. Throws when that fails, and then none is open. */
  switchUserDatabase = ({ staff_account_id, staff_id, customer_id }: SessionIdentity): void => {
    const account = String(staff_account_id ?? '')
    // The id names a folder.
    if (!/^\d+$/.test(account)) throw new Error('数据库初始化失败：必须提供有效的用户ID')
    this.closeDatabase()
    this.#notice = undefined
    this.#open = {
      store: this.#openFile(join(this.folder(), 'users', account, 'local-data.db')),
      staff: staff_id == null ? null : String(staff_id),
      company: customer_id == null ? null : String(customer_id),
    }
  }

  closeDatabase = (): void => {
    const store = this.#open?.store
    this.#open = undefined
    try {
      store?.close()
    } catch (error) {
      console.error('A database did not close:', error)
    }
  }

  #openFile(file: string): Store {
    try {
      return new Store(file)
    } catch (error) {
      if (error instanceof NewerFile) this.#notice = 'newer'
      if (!isUnusable(error)) throw error
      return this.#renew(file, error)
    }
  }

  #renew(file: string, reason: unknown): Store {
    console.error(`A damaged database was set aside as ${setAside(file)}:`, reason)
    this.#notice = 'renewed'
    return new Store(file)
  }

  #answer(request: Served, payload: unknown, asker: Asker): object {
    const reply = this.#reply(request, payload)
    if (this.#notice) asker.send(ask.databaseNotice.name, this.#notice)
    this.#notice = undefined
    return reply
  }

  #reply(request: Served, payload: unknown): object {
    const open = this.#open
    if (!open) return refuse('数据库未初始化')
    try {
      return { success: true, ...request.answer(open, payload) }
    } catch (error) {
      console.error(`${request.name}:`, error)
      if (isDamage(error)) this.#replaceDamaged(open, error)
      return refuse(error instanceof Error ? error.message : String(error))
    }
  }

  /** Damage shows only when the damaged part is read, which may be long after the opening. */
  #replaceDamaged(open: Open, reason: unknown) {
    this.closeDatabase()
    try {
      this.#open = { ...open, store: this.#renew(open.store.file, reason) }
    } catch (error) {
      console.error('No new database could take the place of the damaged one:', error)
    }
  }
}
