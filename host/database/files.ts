/*
 * Remembers which files have been downloaded, where they lie on the disk and when they were
 * opened. Records of files opened from links are narrowed to the staff member and company, while
 * those of chat messages are looked up by message, address or name alone. In saved records an
 * empty text or a time of 0 counts as not given: an expiresAt of 0 becomes seven days from now.
 * Lookups of cached copies check the disk too, since a file may have been deleted behind the
 * record.
 */
import { database as ask } from '@bridge'
import { existsSync } from 'node:fs'
import { basename, extname } from 'node:path'
import { owned, refusal, serveRow, serveRows, serve, serveChange } from './frame.ts'
import type { Store } from './store.ts'

/**
 * Goes into the WHERE of statements on file_cache, and both parameters must be bound there. The
 * joins write the condition out with table names, because both of their tables have these columns.
 */
const mine = 'staff_id = @staff AND customer_id = @company'

/** Files opened from links, and when: each company of an account sees only its own. */
const ownFiles = [
  owned(
    serveChange(
      ask.saveFileRecord,
      `INSERT OR REPLACE INTO file_cache
         (id, url, file_name, local_path, file_size, file_type, download_time, expires_at, access_count,
          is_cached, cache_status, staff_id, customer_id)
       VALUES (@id, @url, @fileName, nullif(@localPath, ''), ifnull(@fileSize, 0), nullif(@fileType, ''),
          ifnull(nullif(@downloadTime, 0), @now), ifnull(nullif(@expiresAt, 0), @now + 7 * 86400000),
          ifnull(nullif(@accessCount, 0), 1), ifnull(@isCached, 0), ifnull(nullif(@cacheStatus, ''), 'downloaded'),
          @staff, @company)`,
    ),
    refusal('用户信息未初始化，无法保存文件缓存'),
  ),
  owned(serveRow(ask.getFileRecord, `SELECT * FROM file_cache WHERE id = @it AND ${mine}`), {
    success: true,
    data: null,
  }),
  owned(
    serveRows(
      ask.listFileRecords,
      `SELECT * FROM file_cache WHERE ${mine} ORDER BY download_time DESC LIMIT @it`,
    ),
    { success: true, data: [] },
  ),
  owned(
    serveChange(
      ask.setFilePath,
      `UPDATE file_cache SET local_path = @localPath, is_cached = 1, cache_status = 'downloaded'
       WHERE id = @id AND ${mine}`,
    ),
    refusal('用户信息未初始化，无法更新文件路径'),
  ),
  owned(serveChange(ask.deleteFileRecord, `DELETE FROM file_cache WHERE id = @it AND ${mine}`), {
    success: true,
    changes: 0,
  }),
  owned(serveChange(ask.removeExpiredFiles, `DELETE FROM file_cache WHERE expires_at < @now AND ${mine}`), {
    success: true,
    changes: 0,
  }),
  owned(
    serveChange(
      ask.recordOpening,
      `INSERT INTO open_history (id, file_id, open_time, source, duration, success, staff_id, customer_id)
       VALUES (@id, @fileId, ifnull(nullif(@openTime, 0), @now), ifnull(nullif(@source, ''), 'unknown'),
          ifnull(@duration, 0), ifnull(@success, 0), @staff, @company)`,
    ),
    refusal('用户信息未初始化，无法记录打开历史'),
  ),
  serveChange(
    ask.setOpeningResult,
    `UPDATE open_history SET duration = @duration, success = ifnull(@success, 0), error_message = nullif(@errorMessage, '')
     WHERE id = @id`,
  ),
  owned(
    serveRows(
      ask.listOpenings,
      `SELECT opening.*, file.file_name, file.local_path, file.url FROM open_history AS opening
       LEFT JOIN file_cache AS file
         ON file.id = opening.file_id AND file.staff_id = @staff AND file.customer_id = @company
       WHERE opening.staff_id = @staff AND opening.customer_id = @company
       ORDER BY open_time DESC LIMIT @it`,
    ),
    { success: true, data: [] },
  ),
  owned(
    serveRows(
      ask.listRecentFiles,
      `SELECT DISTINCT file.*, open_time AS last_open_time FROM open_history AS opening
       JOIN file_cache AS file
         ON file.id = opening.file_id AND file.staff_id = @staff AND file.customer_id = @company
       WHERE opening.staff_id = @staff AND opening.customer_id = @company
       ORDER BY open_time DESC LIMIT @it`,
    ),
    { success: true, data: [] },
  ),
]

const missing = { cached: false, localPath: null }

/**
 * The record alone proves nothing: no row, no path and a path without a file all count as missing.
 * The renaming turns column names into those of the answer.
 */
function copyOf(file: ask.StoredFileRow | undefined): ask.CachedCopy {
  if (!file?.local_path || !existsSync(file.local_path)) return missing
  const { file_name: name, file_size: size, file_type: type, local_path: localPath } = file
  return { cached: true, localPath, fileInfo: { name, size, type } }
}

/**
 * Reads no staff or company, so a file that one company has downloaded serves the others as well.
 */
const cachedByUrl = (store: Store, url: string) =>
  store.sql('SELECT * FROM file_cache WHERE url = @url AND is_cached = 1').get<ask.StoredFileRow>({ url })
/**
 * Different files may share a name. get() takes the first row, which the sorting makes the latest
 * download.
 */
const cachedByName = (store: Store, name: string) =>
  store
    .sql('SELECT * FROM file_cache WHERE file_name = @name AND is_cached = 1 ORDER BY download_time DESC')
    .get<ask.StoredFileRow>({ name })

/** Files of chat messages: found by address in every company. */
const messageFiles = [
  serve(ask.saveMessageFile, ({ store }, { messageId, localPath, fileInfo }) => {
    const now = Date.now()
    // When no message has this id, the count is 0 and the file is recorded all the same, which is
    // why both counts are returned.
    const marked = store
      .sql(
        `UPDATE chat_messages SET local_file_path = @localPath, is_local_file = 1, updated_at = @now
         WHERE id = @messageId`,
      )
      .run({ messageId, localPath, now })
    const saved = store
      .sql(
        `INSERT OR REPLACE INTO file_cache
           (id, url, file_name, local_path, file_size, file_type, download_time, access_count, is_cached,
            cache_status)
         VALUES (@id, @url, @name, @localPath, @size, @type, @now, 1, 1, 'downloaded')`,
      )
      .run({
        id: `msg_file_${messageId}`,
        url: fileInfo?.url || `message://${messageId}`,
        name: fileInfo?.name || basename(localPath),
        size: fileInfo?.size || 0,
        type: fileInfo?.ext || extname(localPath),
        localPath,
        now,
      })
    return { messageChanges: marked.changes, cacheChanges: saved.changes }
  }),
  serve(ask.getMessageFile, ({ store }, id) => {
    const path = store
      .sql('SELECT local_file_path AS path FROM chat_messages WHERE id = @id AND is_local_file = 1')
      .get<{ path: string | null }>({ id })?.path
    if (!path) return { data: null, exists: false }
    if (existsSync(path)) return { data: path, exists: true }
    // Taking the mark away makes the refusal a one-time answer: the next request finds no path and
    // gets null without an error.
    store.sql('UPDATE chat_messages SET is_local_file = 0, local_file_path = NULL WHERE id = @id').run({ id })
    return refusal('本地文件不存在', { exists: false })
  }),
  serve(ask.findCachedCopy, ({ store }, { url, fileName }) => {
    if (!url && !fileName) return refusal('必须提供url或fileName参数')
    // The address wins when both are given, and the name is not tried if the address finds
    // nothing.
    const file = url ? cachedByUrl(store, url) : cachedByName(store, fileName!)
    const copy = copyOf(file)
    // Marking the row keeps it out of later lookups, which want is_cached = 1. By name, the next
    // request can then find an older copy. This one still answers that the file is missing, and
    // findCachedCopies checks the disk without marking anything.
    if (file?.local_path && !copy.cached)
      store
        .sql(`UPDATE file_cache SET is_cached = 0, cache_status = 'deleted' WHERE id = @id`)
        .run({ id: file.id })
    return copy
  }),
  serve(ask.findCachedCopies, ({ store }, files) => ({
    results: files.map((file) => ({
      ...file,
      ...(file.url ? copyOf(cachedByUrl(store, file.url)) : missing),
    })),
  })),
]

export const fileRequests = [...ownFiles, ...messageFiles]
