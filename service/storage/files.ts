import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { readFile } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Service, UploadedFile } from '../frame.ts'

interface KeptFile {
  /** Where it is found below `storage/`. */
  key: string
  name: string
  type: string
  size: number
  /** When it came, in seconds. */
  stored: number
}

/** Why a posted file was not taken, as an HTTP status. */
export class UploadRefused extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

export const MAX_FILE = 200 * 1024 * 1024
const POLICY_LIFE = 10 * 60_000

interface Policy {
  /** Milliseconds. */
  expires: number
  /** Every key must begin with it. */
  prefix: string
  maxSize: number
  account: number
}

/** Clients tell the kind of a file by the end of its address. */
const endingOf = ({ name }: UploadedFile) => /\.\w{1,8}$/.exec(name)?.[0].toLowerCase() ?? ''

/**
 * The object storage: files posted with a short-lived permission, and those that calls bring along.
 *
 * What a file is called is a row in the database; on disk it has the digest of its key for a name, so no
 * name from outside ever becomes a path. A stored file never changes.
 */
export class Files {
  readonly #service: Service
  readonly folder: string
  /** New with every start: permissions don't outlive it. */
  readonly #secret = randomBytes(32)

  constructor(service: Service, folder: string) {
    this.#service = service
    this.folder = folder
    service.steps('files', [
      `CREATE TABLE IF NOT EXISTS files (
        key TEXT PRIMARY KEY, name TEXT NOT NULL, type TEXT NOT NULL, size INTEGER NOT NULL,
        staff_account_id INTEGER NOT NULL, stored INTEGER NOT NULL) WITHOUT ROWID`,
    ])
    if (existsSync(folder))
      for (const name of readdirSync(folder)) if (name.endsWith('.part')) rmSync(join(folder, name))
  }

  /** A permission to post files for a few minutes, each below the folder `dir`. */
  permit(account: number, purpose: string) {
    const dir = `${purpose}/${this.#day()}/${randomBytes(8).toString('hex')}`
    const policy: Policy = {
      expires: this.#service.clock.now() + POLICY_LIFE,
      prefix: `${dir}/`,
      maxSize: MAX_FILE,
      account,
    }
    const text = Buffer.from(JSON.stringify(policy)).toString('base64')
    return {
      host: `${this.#service.origin}/storage`,
      dir,
      policy: text,
      signature: this.#sign(text).toString('hex'),
    }
  }

  /** Takes a posted file, if its form holds a permission that covers it. */
  async receive(form: Record<string, string>, file: { name: string; type: string; content: Readable }) {
    const policy = this.#check(form)
    const key = form.key!
    if (this.get(key)) throw new UploadRefused(409, 'the key is taken')
    const part = `${this.#path(key)}.${randomBytes(4).toString('hex')}.part`
    let size = 0
    async function* measured(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        size += chunk.length
        if (size > policy.maxSize) throw new UploadRefused(413, 'the file is too large')
        yield chunk
      }
    }
    try {
      await pipeline(file.content, measured, createWriteStream(part))
      renameSync(part, this.#path(key))
      this.#record({ key, name: file.name, type: file.type, size }, policy.account)
    } catch (error) {
      rmSync(part, { force: true })
      throw error
    }
  }

  /** Stores a file that came with a call; the record is what the client's attachments look like. */
  keep(folder: string, file: UploadedFile, account: number, ending = endingOf(file)) {
    const { name, type, bytes } = file
    const key = `${folder}/${this.#day()}/${randomBytes(12).toString('hex')}${ending}`
    writeFileSync(this.#path(key), bytes)
    this.#record({ key, name, type, size: bytes.length }, account)
    const full_file_path = `${this.#service.origin}/storage/${key}`
    return { file_name: name, path: key, full_file_path, size: bytes.length, type }
  }

  /** The reply of a call whose file takes a while: `return files.made(me, () => writeSheet('花名册', columns, rows))`. */
  made = (me: { staff_account_id: number }, make: () => Promise<UploadedFile>) => async () => {
    const file = await make()
    // Clients save it under the last part of its address.
    const ending = `/${file.name.replace(/[\\/?#%]/g, ' ')}`
    const { path, full_file_path } = this.keep('exports', file, me.staff_account_id, ending)
    return { url: full_file_path, path: `storage/${path}` }
  }

  get = (key: string) =>
    this.#service.db
      .prepare<[string], KeptFile>('SELECT key, name, type, size, stored FROM files WHERE key = ?')
      .get(key)

  read = (key: string) => readFile(this.#path(key))

  /** By its key, with or without `storage/` in front, or by its full address. */
  find = (address: string) =>
    this.get(address.replace(`${this.#service.origin}/`, '').replace(/^\/?storage\//, ''))

  /** Removes files that somebody has sent himself, with the records that held them. */
  drop(addresses: readonly string[], account: number) {
    const forget = this.#service.db.prepare('DELETE FROM files WHERE key = ? AND staff_account_id = ?')
    for (const address of addresses) {
      const key = this.find(address)?.key
      if (key && forget.run(key, account).changes)
        this.#service.afterCommit(() => rmSync(this.#path(key), { force: true }))
    }
  }

  nameOnDisk = (key: string) => createHash('sha256').update(key).digest('hex')
  #path(key: string) {
    mkdirSync(this.folder, { recursive: true })
    return join(this.folder, this.nameOnDisk(key))
  }

  #record({ key, name, type, size }: Omit<KeptFile, 'stored'>, account: number) {
    this.#service.db
      .prepare(
        'INSERT INTO files (key, name, type, size, staff_account_id, stored) VALUES (?, ?, ?, ?, ?, ?)',
      )
      .run(key, name, type, size, account, this.#service.clock.seconds())
  }

  #check({ key = '', policy: text = '', 'x-oss-signature': signature = '' }: Record<string, string>): Policy {
    const given = Buffer.from(signature, 'hex')
    const right = this.#sign(text)
    if (given.length !== right.length || !timingSafeEqual(given, right))
      throw new UploadRefused(403, 'the signature does not match')
    const policy = JSON.parse(Buffer.from(text, 'base64').toString()) as Policy
    if (policy.expires < this.#service.clock.now()) throw new UploadRefused(403, 'the permission has expired')
    if (!key.startsWith(policy.prefix) || key.length === policy.prefix.length || key.length > 500)
      throw new UploadRefused(403, 'the key is not allowed')
    return policy
  }

  #sign = (text: string) => createHmac('sha256', this.#secret).update(text).digest()
  #day = () => new Date(this.#service.clock.now()).toISOString().slice(0, 10).replaceAll('-', '')
}
