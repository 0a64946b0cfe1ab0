/*
 * Brings a database file to the current layout. `steps` holds SQL texts and functions in order,
 * and SQLite's `user_version` keeps how many of them a file has seen. `upgrade` runs the remaining
 * ones in one transaction and then writes the new count. A count higher than the list makes
 * `versionOf` throw before anything is changed. The position of a step is therefore part of the
 * file format: removing or moving one would make existing files skip or repeat the wrong work.
 */
import type { Database } from 'better-sqlite3'

/**
 * A file can hold these tables while its count is still 0. `IF NOT EXISTS` then leaves them as
 * they are, even with columns missing, which the next step adds. `chat_messages.id` is an INTEGER
 * PRIMARY KEY and so the rowid itself: a text like `msg_1` is refused.
 */
const tables = `
  CREATE TABLE IF NOT EXISTS file_cache (
    id TEXT PRIMARY KEY, url TEXT NOT NULL, file_name TEXT NOT NULL, local_path TEXT,
    file_size INTEGER DEFAULT 0, file_type TEXT, download_time INTEGER, expires_at INTEGER,
    access_count INTEGER DEFAULT 0, is_cached INTEGER DEFAULT 0, cache_status TEXT,
    staff_id TEXT, customer_id TEXT);
  CREATE TABLE IF NOT EXISTS open_history (
    id TEXT PRIMARY KEY, file_id TEXT NOT NULL, open_time INTEGER NOT NULL, source TEXT, duration INTEGER,
    success INTEGER DEFAULT 0, error_message TEXT, staff_id TEXT, customer_id TEXT);
  CREATE TABLE IF NOT EXISTS forbidden_words (
    id TEXT PRIMARY KEY, word TEXT NOT NULL UNIQUE, created_at INTEGER, updated_at INTEGER);
  CREATE TABLE IF NOT EXISTS forbidden_words_config (
    id INTEGER PRIMARY KEY AUTOINCREMENT, key TEXT NOT NULL UNIQUE, value TEXT NOT NULL, updated_at INTEGER);
  CREATE TABLE IF NOT EXISTS chat_sessions (
    id TEXT PRIMARY KEY, type INTEGER NOT NULL, time INTEGER NOT NULL, top_status INTEGER DEFAULT 0,
    data TEXT NOT NULL, customer_id INTEGER DEFAULT 0, created_at INTEGER, updated_at INTEGER);
  CREATE TABLE IF NOT EXISTS chat_messages (
    id INTEGER PRIMARY KEY, group_id TEXT NOT NULL, uid INTEGER NOT NULL, time INTEGER NOT NULL,
    data TEXT NOT NULL, send_status INTEGER DEFAULT 0, read_status INTEGER DEFAULT 0, local_file_path TEXT,
    is_local_file INTEGER DEFAULT 0, isMe INTEGER DEFAULT 0, messages_type INTEGER DEFAULT 1,
    is_recalled INTEGER DEFAULT 0, recall_time INTEGER, created_at INTEGER, updated_at INTEGER);
  CREATE TABLE IF NOT EXISTS emoji_categories (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, icon_url TEXT NOT NULL, icon_local_path TEXT,
    created_at INTEGER, updated_at INTEGER);
  CREATE TABLE IF NOT EXISTS emojis (
    id INTEGER PRIMARY KEY,
    category_id INTEGER NOT NULL REFERENCES emoji_categories (id) ON DELETE CASCADE,
    emoji_url TEXT NOT NULL, emoji_local_path TEXT, created_at INTEGER, updated_at INTEGER);

  CREATE INDEX IF NOT EXISTS idx_file_cache_url ON file_cache (url);
  CREATE INDEX IF NOT EXISTS idx_open_history_time ON open_history (open_time);
  CREATE INDEX IF NOT EXISTS idx_open_history_file_id ON open_history (file_id);
  CREATE INDEX IF NOT EXISTS idx_forbidden_words_word ON forbidden_words (word);
  CREATE INDEX IF NOT EXISTS idx_forbidden_words_updated ON forbidden_words (updated_at);
  CREATE INDEX IF NOT EXISTS idx_messages_group ON chat_messages (group_id);
  CREATE INDEX IF NOT EXISTS idx_messages_time ON chat_messages (time);
  CREATE INDEX IF NOT EXISTS idx_messages_uid ON chat_messages (uid);
  CREATE INDEX IF NOT EXISTS idx_messages_status ON chat_messages (send_status);
  CREATE INDEX IF NOT EXISTS idx_sessions_updated ON chat_sessions (updated_at);
  CREATE INDEX IF NOT EXISTS idx_sessions_pinned ON chat_sessions (top_status);
  CREATE INDEX IF NOT EXISTS idx_emoji_categories_name ON emoji_categories (name);
  CREATE INDEX IF NOT EXISTS idx_emojis_category ON emojis (category_id);`

/** The earliest files know no recall. */
function migrateChatMessagesRecall(db: Database) {
  // A new file already has both columns from the step before. SQLite fails on adding a column that
  // exists, so the present ones are looked up first, each on its own.
  const known = db.prepare(`SELECT name FROM pragma_table_info('chat_messages')`).pluck().all()
  if (!known.includes('is_recalled'))
    db.exec('ALTER TABLE chat_messages ADD COLUMN is_recalled INTEGER DEFAULT 0')
  if (!known.includes('recall_time')) db.exec('ALTER TABLE chat_messages ADD COLUMN recall_time INTEGER')
}

/** Some writers used to store the times of messages and sessions in milliseconds. */
const timesInSeconds = `
  UPDATE chat_messages SET time = time / 1000 WHERE time >= 1000000000000;
  UPDATE chat_sessions SET time = time / 1000 WHERE time >= 1000000000000;`

/** A page of history and the session list are read in the order of an index, however long they are. */
const listOrder = `
  DROP INDEX idx_messages_group;
  CREATE INDEX idx_messages_group ON chat_messages (group_id, time);
  DROP INDEX idx_sessions_pinned;
  CREATE INDEX idx_sessions_pinned ON chat_sessions (top_status, updated_at);`

/** Each step runs once in the life of a file, which remembers how many it has seen. Only ever add to the end. */
const steps: (string | ((db: Database) => void))[] = [
  tables,
  migrateChatMessagesRecall,
  timesInSeconds,
  listOrder,
]

export class NewerFile extends Error {
  override message = '本地数据库由更高版本的客户端创建，已保持原样'
}

/** How many steps the file has seen. Throws when it knows steps that this client doesn't. */
export function versionOf(db: Database) {
  // SQLite starts a new file at 0, which here means that no step has run.
  const version = db.pragma('user_version', { simple: true }) as number
  if (version > steps.length) throw new NewerFile()
  return version
}

export function upgrade(db: Database) {
  const seen = versionOf(db)
  // Leaves a current file alone, without taking the write lock.
  if (seen === steps.length) return
  // A step that throws rolls back all the steps of this run, and the file keeps its old count.
  // `immediate` takes the write lock at the start, not at the first write.
  db.transaction(() => {
    // A file at 2 gets `timesInSeconds` and `listOrder`.
    for (const step of steps.slice(seen)) {
      if (typeof step === 'string') db.exec(step)
      else step(db)
    }
    // Inside the transaction, so that count and layout change together.
    db.pragma(`user_version = ${steps.length}`)
  }).immediate()
}
