/*
 * Serves the built-in sticker groups together with the caller's own favourites, and lets him add
 * or remove favourites. The table holds storage keys, and addresses are made from them when the
 * list is asked for.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num, text } from '../input.ts'

/** The stickers that everybody has: files of `public/pictures`. */
const GROUPS = [
  { id: 1, name: '心情', emojis: ['laugh', 'smile', 'surprise', 'sad', 'angry', 'meh', 'heart', 'sleep'] },
  { id: 2, name: '办公', emojis: ['received', 'thanks', 'like', 'go', 'idea', 'cheer', 'coffee', 'off'] },
]

const MAX_FAVOURITES = 200

export function stickers({ service, files }: House) {
  const { db } = service
  // AUTOINCREMENT doesn't give an id out again after a removal, so ordering by id descending puts
  // the newest favourite first.
  service.steps('chat stickers', [
    `CREATE TABLE IF NOT EXISTS chat_favourites (
      emoji_id INTEGER PRIMARY KEY AUTOINCREMENT, uid INTEGER NOT NULL, key TEXT NOT NULL, UNIQUE (uid, key))`,
  ])

  const picture = (name: string) => `${service.origin}/pictures/${name}.png`

  // Built-in ids come from the position: the third sticker of group 2 gets 2 * 100 + 2 + 1 = 203.
  // Reordering a group changes them.
  const all = service.get('desktop/mit.chat/getEmojiGroup', {}, (me) => ({
    list: GROUPS.map(({ id, name, emojis }) => ({
      id,
      name,
      icon: picture(emojis[0]!),
      emojis: emojis.map((one, i) => ({ emoji_id: id * 100 + i + 1, emoji_url: picture(one) })),
    })),
    collect_emojis: db
      .prepare<[number], { emoji_id: number; key: string }>(
        'SELECT emoji_id, key FROM chat_favourites WHERE uid = ? ORDER BY emoji_id DESC',
      )
      .all(me.staff_account_id)
      .map(({ emoji_id, key }) => ({ emoji_id, emoji_url: `${service.origin}/storage/${key}` })),
  }))

  service.post('desktop/mit.chat/addEmojiCollect', { emoji_url: text }, (me, { emoji_url }) => {
    const uid = me.staff_account_id
    const file = files.find(emoji_url)
    if (!file?.type.startsWith('image/')) refuse('该图片不能添加为表情')
    const count = db.prepare('SELECT count(*) FROM chat_favourites WHERE uid = ?').pluck().get(uid) as number
    if (count >= MAX_FAVOURITES) refuse(`最多收藏${MAX_FAVOURITES}个表情`)
    // The unique pair of uid and key turns adding the same picture again into a silent no-op.
    db.prepare('INSERT OR IGNORE INTO chat_favourites (uid, key) VALUES (?, ?)').run(uid, file.key)
  })

  service.post('desktop/mit.chat/delEmojiCollect', { emoji_id: num }, (me, { emoji_id }) => {
    const { changes } = db
      .prepare('DELETE FROM chat_favourites WHERE emoji_id = ? AND uid = ?')
      .run(emoji_id, me.staff_account_id)
    // Somebody else's id matches no row either, because of the uid in the condition.
    if (!changes) refuse('表情不存在或已被删除')
  })

  return { all }
}
