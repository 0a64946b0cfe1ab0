/*
 * Answers the pages' requests about forbidden words and their settings from the open account's
 * store. A word is stored in lower case under a hash of that form, so saving, finding and deleting
 * meet at the same row however it is typed. The service registers these entries together with its
 * other requests.
 */
import { database as ask } from '@bridge'
import { createHash } from 'node:crypto'
import { refusal, serve, together, serveChange } from './frame.ts'

/** Words that differ only in case are one word. */
const keyOf = (word: string) => createHash('md5').update(word.toLowerCase()).digest('hex')

export const words = [
  together(ask.saveWords, ({ store }, list) => {
    const now = Date.now()
    const insert = store.sql(
      `INSERT OR REPLACE INTO forbidden_words (id, word, created_at, updated_at) VALUES (@id, @word, @now, @now)`,
    )
    for (const word of list) {
      // What came before it stays.
      if (typeof word !== 'string') return refusal('违禁词必须是文本')
      // `Foo` after `FOO` has the same id and replaces that row, creation time included.
      insert.run({ id: keyOf(word), word: word.toLowerCase(), now })
    }
    // Counts entries, not rows: `A` and `a` give 2 though one row remains.
    return { data: { processed: list.length, successCount: list.length } }
  }),
  serve(ask.listWords, ({ store }) => ({
    data: store
      .sql('SELECT word FROM forbidden_words ORDER BY word')
      .all<{ word: string }>()
      .map(({ word }) => word),
  })),
  serve(ask.deleteWord, ({ store }, word) => ({
    deleted: store.sql('DELETE FROM forbidden_words WHERE id = @id').run({ id: keyOf(word) }).changes > 0,
  })),
  serve(ask.hasWord, ({ store }, word) => ({
    data: {
      exists:
        store.sql('SELECT 1 FROM forbidden_words WHERE id = @id').get({ id: keyOf(word) }) !== undefined,
    },
  })),
  serve(ask.getConfig, ({ store }, key) => ({
    data: store
      .sql('SELECT value FROM forbidden_words_config WHERE key = @key')
      .get<{ value: string }>({ key }),
  })),
  serveChange(
    ask.setConfig,
    'INSERT OR REPLACE INTO forbidden_words_config (key, value, updated_at) VALUES (@key, @value, @now)',
  ),
]
