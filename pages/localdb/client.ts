/*
 * Turns calls to the host's database into functions that resolve to plain values: file records,
 * openings, forbidden words and configuration. Apart from `isAvailable`, an entry of `sqliteApi`
 * joins a host call, a function that packs the arguments into one payload, a reader for the reply
 * and a neutral value for when no usable answer comes. Callers then get false, null, an empty list
 * or zeros instead of an error. Records to be saved pass through `camelCase` on their way out.
 */
import { database as db } from '@bridge'
import { data, done, itself, none, operation } from './operation.ts'

/** A downloaded file, as pages hold it. Times are in milliseconds. */
export interface FileCacheRecord {
  /**
   * `files.ts` derives it from address and name, so the same pair saved again has the same key.
   */
  id: string
  url: string
  file_name: string
  local_path: string
  file_size: number
  file_type: string
  download_time: number
  expires_at: number
  access_count: number
  is_cached: boolean
  cache_status: string
}
/** One opening of a file. */
export interface OpenHistoryRecord {
  /**
   * `files.ts` builds it from `file_id` and `open_time` before the host is asked, so the outcome
   * can be reported under it later.
   */
  id: string
  file_id: string
  open_time: number
  source?: string
  /**
   * Optional, as it isn't known yet when the file is opened; `updateOpenHistoryStatus` sends it by
   * `id`.
   */
  duration?: number
  success?: boolean
}

/**
 * Splits at the first underscore and goes on with the rest: `is_local_file` gives `is` and
 * `local_file`, which becomes `localFile` and is capitalised, so `isLocalFile`. It has to agree
 * with the pattern in `camelCase`, as the cast there isn't checked.
 */
type Camel<Name> = Name extends `${infer Head}_${infer Tail}` ? `${Head}${Capitalize<Camel<Tail>>}` : Name
/** Pages name fields like the columns; the host's requests name them like this. */
const camelCase = <T extends object>(record: T) =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [
      name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase()),
      value,
    ]),
  ) as { [Name in keyof T as Camel<Name>]: T[Name] }

/** The page's way to its file records, the forbidden words and the small configuration. */
export const sqliteApi = {
  // Doesn't look for a host, so `ChatDatabaseAPI.isAvailable` asks `hasHost()` as well.
  isAvailable: () => true,
  /** Reads the store's own tables; nothing can be written this way. */
  query: operation(
    db.query,
    (sql: string, params: unknown[] = []) => ({ sql, params }),
    data,
    [],
    'Database query error:',
    'Query failed:',
  ),

  saveFileCache: operation(
    db.saveFileRecord,
    camelCase<FileCacheRecord>,
    done,
    false,
    'Save file cache error:',
  ),
  getFileCache: operation(db.getFileRecord, itself<string>, data, null, 'Get file cache error:'),
  getAllFileCache: operation(
    db.listFileRecords,
    (limit: number = 100) => limit,
    data,
    [],
    'Get all file cache error:',
  ),
  updateFilePath: operation(
    db.setFilePath,
    (id: string, localPath: string) => ({ id, localPath }),
    done,
    false,
    'Update file path error:',
  ),
  deleteFileCache: operation(db.deleteFileRecord, itself<string>, done, false, 'Database execute error:'),
  cleanupExpiredCache: operation(db.removeExpiredFiles, none, done, false, 'Cleanup expired error:'),

  recordOpenHistory: operation(
    db.recordOpening,
    camelCase<OpenHistoryRecord>,
    done,
    false,
    '记录打开历史失败:',
    '记录打开历史失败:',
  ),
  getOpenHistory: operation(
    db.listOpenings,
    (limit: number = 20) => limit,
    data,
    [],
    'Get open history error:',
  ),
  getRecentFiles: operation(
    db.listRecentFiles,
    (limit: number = 20) => limit,
    data,
    [],
    'Get recent files error:',
  ),
  updateOpenHistoryStatus: operation(
    db.setOpeningResult,
    (id: string, duration: number, success: boolean, errorMessage?: string) => ({
      id,
      duration,
      success,
      errorMessage,
    }),
    done,
    false,
    'Update history status error:',
  ),
  getStatistics: operation(
    db.statistics,
    none,
    ({ data }): Partial<db.DatabaseStatistics> => data,
    { totalFiles: 0, totalHistory: 0, cachedFiles: 0, totalSize: 0 },
    'Get stats error:',
  ),

  saveForbiddenWordsBatch: operation(
    db.saveWords,
    itself<string[]>,
    ({ data }) => ({ success: true, ...data }),
    { success: false, processed: 0, successCount: 0 },
    '批量保存违禁词失败:',
  ),
  getAllForbiddenWords: operation(db.listWords, none, data, [], '获取违禁词失败:'),
  deleteForbiddenWord: operation(db.deleteWord, itself<string>, done, false, '删除违禁词失败:'),
  checkForbiddenWordExists: operation(
    db.hasWord,
    itself<string>,
    ({ data }) => data.exists,
    false,
    '检查违禁词失败:',
  ),
  getConfig: operation(
    db.getConfig,
    itself<string>,
    ({ data }) => data?.value || null,
    null,
    '获取配置失败:',
  ),
  setConfig: operation(
    db.setConfig,
    (key: string, value: string) => ({ key, value }),
    done,
    false,
    '设置配置失败:',
  ),
}
