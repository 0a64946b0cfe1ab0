import { cacheFile, database as db, type Id, statFile } from '@bridge'
import { ask } from '@/core/host.ts'

type Copies = Map<string, string | null | undefined>

/** Unlike the other uses of the database these say what went wrong: the emoji panel shows it. */
async function need<Fields>(asked: Promise<db.DatabaseReply<Fields>>, otherwise: string) {
  const reply = await asked
  if (!reply.success) throw new Error(reply.error || otherwise)
  return reply
}

/** Brings the pictures of the emoji set to this machine, so that the panel opens without the network. */
export class EmojiDownloader {
  /** Downloads what is not here yet, one picture after the other, and replaces the stored set. */
  async processEmojiData(categories: db.EmojiCategoryRecord[]): Promise<db.EmojiCategoryRecord[]> {
    if (!Array.isArray(categories)) throw new Error('表情包数据必须是数组')
    const copies = this.#storedCopies()
    // Only the pictures that need it fail with it.
    copies.catch(() => {})
    const copy = (url: string, failure: string, of: unknown) =>
      this.downloadFile(url, copies).catch((error: unknown) => {
        console.error(failure, of, error)
        return null
      })

    const processed: db.EmojiCategoryRecord[] = []
    for (const category of categories) {
      const { icon, name } = category
      const icon_local = icon ? await copy(icon, '下载分类图标失败', name) : category.icon_local
      const emojis: db.EmojiRecord[] = []
      for (const emoji of Array.isArray(category.emojis) ? category.emojis : []) {
        const { emoji_url: url, emoji_id } = emoji
        emojis.push(url ? { ...emoji, emoji_url_local: await copy(url, '下载表情失败', emoji_id) } : emoji)
      }
      processed.push({ ...category, icon_local, emojis })
    }
    const saved = await ask(db.saveEmojis, processed)
    if (!saved.success) console.error('保存表情包数据失败:', saved.error)
    return processed
  }

  /** The local copy of a picture; what is no web address is taken to be local already. */
  async downloadFile(url: string, copies: Promise<Copies> = this.#storedCopies()): Promise<string> {
    if (!/^https?:\/\//.test(url)) return url
    const known = (await copies).get(url)
    if (known && (await isWhole(known))) return known
    // Without a name the host names the copy after the address.
    const { success, path, error } = await ask(cacheFile, { url, fileName: '' })
    if (!success || !path) throw new Error(error || '下载失败')
    return path
  }

  getCachedEmojis = async () => (await need(ask(db.listEmojis), '读取表情失败')).data
  /** False when there was no such emoji, or category. */
  deleteEmoji = async (id: Id) => (await need(ask(db.deleteEmoji, { id }), '删除表情失败')).deleted
  deleteEmojiCategory = async (id: Id) =>
    (await need(ask(db.deleteEmojiCategory, { id }), '删除分类失败')).deleted
  clearCache = async () => (await ask(db.clearEmojis)).success

  async #storedCopies(): Promise<Copies> {
    const copies: Copies = new Map()
    for (const { icon, icon_local, emojis } of await this.getCachedEmojis()) {
      for (const { emoji_url, emoji_url_local } of emojis) copies.set(emoji_url!, emoji_url_local)
      copies.set(icon!, icon_local)
    }
    return copies
  }
}

const isWhole = (path: string) =>
  ask(statFile, path.replaceAll('\\', '/')).then(
    ({ isFile, size }) => isFile && size > 0,
    () => false,
  )
