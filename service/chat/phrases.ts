/*
 * Registers the routes for personal quick replies, kept in `chat_phrases`, and one that hands out
 * the masked words as a single comma-joined string. The reply queries are bound to the caller's
 * `staff_account_id`, so nobody reads or changes another person's rows. Adding and saving put the
 * text through the same check before it is written.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num, text } from '../input.ts'

/** Words that clients mask in what people write. */
const FORBIDDEN = [
  '刷单',
  '赌球',
  '六合彩',
  '私彩',
  '代开发票',
  '代办信用卡',
  '套现',
  '高利贷',
  '裸贷',
  '办假证',
  '传销',
  '色情',
]

const MAX_PHRASES = 50

/** Quick replies, each person's own, and the forbidden words. */
export function phrases({ service }: House) {
  const { db } = service
  service.steps('chat phrases', [
    `CREATE TABLE IF NOT EXISTS chat_phrases (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uid INTEGER NOT NULL, content TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS chat_phrases_of ON chat_phrases (uid)`,
  ])

  service.get('desktop/mit.chat/getDirtyWords', {}, () => ({ words: FORBIDDEN.join() }))

  const list = service.get('desktop/mit.chat_reply_word/list', {}, (me) => ({
    list: db
      .prepare<[number], { id: number; content: string }>(
        'SELECT id, content FROM chat_phrases WHERE uid = ? ORDER BY id',
      )
      .all(me.staff_account_id),
  }))

  const checked = (content: string) => {
    if (!content) refuse('请输入常用语，不能为空')
    // Length counts UTF-16 units: 500 pass, 501 are refused, and most emoji count as two.
    if (content.length > 500) refuse('常用语不能超过500个字符')
    return content
  }
  service.post('desktop/mit.chat_reply_word/add', { content: text }, (me, { content }) => {
    const uid = me.staff_account_id
    const count = db.prepare('SELECT count(*) FROM chat_phrases WHERE uid = ?').pluck().get(uid) as number
    // Counted before the insert: with 49 kept one more goes in, with 50 it is refused.
    if (count >= MAX_PHRASES) refuse(`常用语最多${MAX_PHRASES}条`)
    db.prepare('INSERT INTO chat_phrases (uid, content) VALUES (?, ?)').run(uid, checked(content))
  })
  service.post('desktop/mit.chat_reply_word/save', { id: num, content: text }, (me, { id, content }) => {
    const { changes } = db
      .prepare('UPDATE chat_phrases SET content = ? WHERE id = ? AND uid = ?')
      .run(checked(content), id, me.staff_account_id)
    // No row changed means an unknown id or somebody else's phrase, and both get the same answer.
    // Saving identical text still counts as a change in SQLite.
    if (!changes) refuse('常用语不存在')
  })
  service.post('desktop/mit.chat_reply_word/delete', { id: num }, (me, { id }) => {
    const { changes } = db
      .prepare('DELETE FROM chat_phrases WHERE id = ? AND uid = ?')
      .run(id, me.staff_account_id)
    if (!changes) refuse('常用语不存在')
  })

  return { list }
}
