/*
 * Keeps the emoji categories and their emojis in two tables and answers the requests about them.
 * Saving replaces the whole collection, and listing puts it together again in the same nested
 * shape, with one query for the categories and one more for each category's emojis. The paths of
 * local copies can be set afterwards, one by one or many at once.
 */
import { database as ask } from '@bridge'
import { refusal, serve, together } from './frame.ts'
import type { Store } from './store.ts'

const localPaths: Record<string, string> = {
  emoji: 'UPDATE emojis SET emoji_local_path = @localPath, updated_at = @now WHERE id = @id',
  category: 'UPDATE emoji_categories SET icon_local_path = @localPath, updated_at = @now WHERE id = @id',
}

/**
 * Emojis go first, so none is left for a moment with a category that no longer exists.
 */
function clear(store: Store) {
  return {
    deletedEmojis: store.sql('DELETE FROM emojis').run().changes,
    deletedCategories: store.sql('DELETE FROM emoji_categories').run().changes,
  }
}

/**
 * A table name can't be a bound parameter, so it is written into the statement and its type allows
 * just these two names.
 */
const remove = (store: Store, table: 'emojis' | 'emoji_categories', id: string | number) => {
  const { changes } = store.sql(`DELETE FROM ${table} WHERE id = @id`).run({ id })
  return { deleted: changes > 0, changes }
}

export const emojis = [
  together(ask.saveEmojis, ({ store }, categories) => {
    const now = Date.now()
    // What the request leaves out is gone afterwards, local paths included, and an empty list
    // empties both tables.
    clear(store)
    // The emojis are split off because an array can't be bound as a column's value.
    for (const { emojis, ...category } of categories) {
      store
        .sql(
          `INSERT INTO emoji_categories (id, name, icon_url, icon_local_path, created_at, updated_at)
           VALUES (@id, @name, @icon, @icon_local, @now, @now)`,
        )
        .run({ ...category, now })
      for (const emoji of emojis)
        store
          .sql(
            `INSERT INTO emojis (id, category_id, emoji_url, emoji_local_path, created_at, updated_at)
             VALUES (@emoji_id, @category, @emoji_url, @emoji_url_local, @now, @now)`,
          )
          .run({ ...emoji, category: category.id, now })
    }
    return {
      categories: categories.length,
      emojis: categories.reduce((sum, { emojis }) => sum + emojis.length, 0),
    }
  }),
  serve(ask.listEmojis, ({ store }) => ({
    data: store
      .sql(
        'SELECT id, name, icon_url AS icon, icon_local_path AS icon_local FROM emoji_categories ORDER BY id',
      )
      .all<Omit<ask.EmojiCategoryRecord, 'emojis'>>()
      .map((category) => ({
        ...category,
        emojis: store
          .sql(
            `SELECT id AS emoji_id, emoji_url, emoji_local_path AS emoji_url_local FROM emojis
             WHERE category_id = @id ORDER BY id`,
          )
          .all<ask.EmojiRecord>(category),
      })),
  })),
  serve(ask.setEmojiPath, ({ store }, { type, ...copy }) => {
    const sql = localPaths[type]
    if (!sql) return refusal(`类型参数无效，必须是 'emoji' 或 'category'`)
    return { changes: store.sql(sql).run({ ...copy, now: Date.now() }).changes }
  }),
  together(ask.setEmojiPaths, ({ store }, copies) => {
    const now = Date.now()
    for (const { type, ...copy } of copies)
      if (localPaths[type]) store.sql(localPaths[type]).run({ ...copy, now })
    // Counts the copies received, not the rows changed: of three copies with one unknown type, two
    // are written and the answer is still 3.
    return { processed: copies.length }
  }),
  serve(ask.deleteEmoji, ({ store }, { id }) => remove(store, 'emojis', id)),
  serve(ask.deleteEmojiCategory, ({ store }, { id }) => remove(store, 'emoji_categories', id)),
  together(ask.clearEmojis, ({ store }) => clear(store)),
]
