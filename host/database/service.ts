import { database as ask, type SessionIdentity } from '@bridge'
import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { chatRequests } from './chat.ts'
import { emojis } from './emojis.ts'
import { fileRequests } from './files.ts'
import { refusal, type Open, type Served } from './frame.ts'
import { maintenance } from './maintenance.ts'
import { NewerFile } from './schema.ts'
import { readApart } from './read-apart.ts'
import { isDamage, isUnusable, setAside, Store } from './store.ts'
import { words } from './words.ts'

export const served: Served[] = [...chatRequests, ...fileRequests, ...words, ...emojis, ...maintenance]

const FILE = 'local-data.db'

/** Stickers, and files that have expired on the service. */
const irreplaceable = `
  SELECT emoji_local_path AS path FROM emojis WHERE emoji_local_path IS NOT NULL
  UNION SELECT icon_local_path FROM emoji_categories WHERE icon_local_path IS NOT NULL
  UNION SELECT ifnull(data ->> '$.file_info.local_file_info', local_file_path) AS path FROM chat_messages
    WHERE path IS NOT NULL AND data ->> '$.is_expired'`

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
      store: this.#openFile(join(this.folder(), 'users', account, FILE)),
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

  /** Copies that every account on this machine still needs though they could be taken for a mere cache. */
  copiesToKeep = async (): Promise<string[]> => {
    const users = join(this.folder(), 'users')
    const files = (await readdir(users).catch(() => [])).map((account) => join(users, account, FILE))
    const paths = files.filter(existsSync).map((file) => readApart<{ path: string }>(file, irreplaceable))
    return (await Promise.all(paths)).flat().map(({ path }) => path)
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

  #answer(request: Served, payload: unknown, asker: Asker): object | Promise<object> {
    const reply = this.#reply(request, payload)
    if (this.#notice) asker.send(ask.databaseNotice.name, this.#notice)
    this.#notice = undefined
    return reply
  }

  #reply(request: Served, payload: unknown): object | Promise<object> {
    const open = this.#open
    if (!open) return refusal('数据库未初始化')
    const fail = (error: unknown) => {
      console.error(`${request.name}:`, error)
      if (isDamage(error)) this.#replaceDamaged(open, error)
      return refusal(error instanceof Error ? error.message : String(error))
    }
    try {
      const answer = request.answer(open, payload)
      if (answer instanceof Promise) return answer.then((late) => ({ success: true, ...late }), fail)
      return { success: true, ...answer }
    } catch (error) {
      return fail(error)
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
