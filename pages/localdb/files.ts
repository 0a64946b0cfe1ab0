/*
 * Keeps records of downloaded files and their openings on top of `sqliteApi`. Address and name are
 * hashed into one id, under which a record is saved, found, given a new path and linked to its
 * openings, so callers must pass the same pair each time. Searches, counts and the backup are
 * worked out on the page from a list that the host returns.
 */
import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { sqliteApi } from './client.ts'

const VALID_FOR = 7 * 86_400_000
/** Searches and counts look at so many of the newest records. */
const LOOKED_AT = 1000

const types: Record<string, string> = {
  pdf: 'document',
  doc: 'document',
  docx: 'document',
  xls: 'spreadsheet',
  xlsx: 'spreadsheet',
  ppt: 'presentation',
  pptx: 'presentation',
  jpg: 'image',
  png: 'image',
  gif: 'image',
  txt: 'text',
}

/**
 * Without a name the hashed text is `url|`, so the id differs from that of the same address with a
 * name. The hash works on bytes, hence the encoding first.
 */
const generateFileId = (url: string, fileName = '') => bytesToHex(md5(utf8ToBytes(`${url}|${fileName}`)))
/**
 * `a.PDF` gives `pdf` and so `document`; a name without a dot is looked up whole. `split` yields
 * at least one part, so `pop` finds something.
 */
const getFileType = (fileName: string) => types[fileName.split('.').pop()!.toLowerCase()] ?? 'unknown'

/** A type is a class of `getFileType` or an extension. */
const ofType = (type?: string) => (file: { file_name: string; file_type: string | null }) =>
  !type || file.file_type === type || file.file_name.toLowerCase().endsWith(`.${type}`)

const getCachedFile = (url: string, fileName = '') => sqliteApi.getFileCache(generateFileId(url, fileName))

/** Remembers which files were downloaded where, and when they were opened. Nothing here throws. */
export const FileDatabaseHelper = {
  generateFileId,
  getFileType,
  getCachedFile,
  getFileInfoByUrl: getCachedFile,
  deleteFileCache: sqliteApi.deleteFileCache,
  cleanupExpiredCache: sqliteApi.cleanupExpiredCache,

  /** Duration and outcome follow with `updateFileOpenComplete`. */
  async recordFileOpen(url: string, fileName: string, { source = 'unknown' }: { source?: string } = {}) {
    const file_id = generateFileId(url, fileName)
    const open_time = Date.now()
    const id = `${file_id}_${open_time}`
    await sqliteApi.recordOpenHistory({ id, file_id, open_time, source })
    // Both ids are made on the page, so they are returned even where the host stored nothing.
    return { fileId: file_id, historyId: id }
  },
  updateFileOpenComplete: sqliteApi.updateOpenHistoryStatus,

  /** A record saved again after a use carries its size and type with it, and is valid for another week. */
  cacheFile(
    url: string,
    fileName: string,
    localPath: string,
    known: {
      /**
       * Size and type go by two names each, so that a stored record can be handed back as it is;
       * the short name wins. A null `file_type` falls back to the extension.
       */
      size?: number
      type?: string
      file_size?: number
      file_type?: string | null
      access_count?: number
    } = {},
  ) {
    const download_time = Date.now()
    return sqliteApi.saveFileCache({
      id: generateFileId(url, fileName),
      url,
      file_name: fileName,
      local_path: localPath,
      file_size: known.size ?? known.file_size ?? 0,
      file_type: known.type ?? known.file_type ?? getFileType(fileName),
      download_time,
      expires_at: download_time + VALID_FOR,
      access_count: known.access_count ?? 1,
      is_cached: true,
      cache_status: 'downloaded',
    })
  },
  updateFileLocalPath: (url: string, localPath: string, fileName = '') =>
    sqliteApi.updateFilePath(generateFileId(url, fileName), localPath),

  async getRecentFiles(limit = 20, type?: string) {
    // The host gets the limit before the type is applied here, so with a type fewer than `limit`
    // may come back.
    return (await sqliteApi.getRecentFiles(limit)).filter(ofType(type))
  },
  async searchFiles(keyword: string, type?: string, limit = 50) {
    const wanted = keyword.toLowerCase()
    // The line break keeps a keyword from matching across the end of the name and the start of the
    // address. The cut comes last, so `limit` counts matches.
    return (await sqliteApi.getAllFileCache(LOOKED_AT))
      .filter(({ file_name, url }) => `${file_name}\n${url}`.toLowerCase().includes(wanted))
      .filter(ofType(type))
      .slice(0, limit)
  },
  async getFileStatistics() {
    const files = await sqliteApi.getAllFileCache(LOOKED_AT)
    const cached = files.filter((file) => file.is_cached)
    // Opens are summed over all the files looked at, sizes only over those marked as cached.
    return {
      total_files: files.length,
      total_opens: files.reduce((sum, file) => sum + file.access_count, 0),
      cached_files: cached.length,
      total_cache_size: cached.reduce((sum, file) => sum + file.file_size, 0),
      recent_activity: files.slice(0, 10),
    }
  },
  backupFileData: async () => JSON.stringify(await sqliteApi.getAllFileCache(LOOKED_AT), null, 2),
}
