/*
 * Keeps a local copy of a word list in step with the service and finds or masks those words in a
 * text. A renewal runs from smartUpdate through shouldUpdate to updateFromServer, which compares
 * the fetched list with the stored one, writes the differences and stamps the time last. Words and
 * settings live in the store behind sqliteApi, and nothing is cached here. The methods call each
 * other through the exported object and not through `this`, so they can be taken off it and passed
 * around.
 */
import { sqliteApi } from '@/localdb/client.ts'
import { getDirtyWords } from '../api.ts'

export interface WordCheckResult {
  hasViolation: boolean
  /** The listed words that were found. */
  violations: string[]
  /** The text with every found word masked. */
  safeText: string
}
export interface WordSyncResult {
  success: boolean
  added: number
  removed: number
  message: string
}

const WEEK = 10_080 * 60 * 1000
/**
 * Used for a setting the store doesn't have. A last time of 0 makes the first check due.
 */
const defaults: Record<string, string> = {
  lastUpdateTime: '0',
  updateInterval: String(WEEK),
  version: '1.0.0',
}

export const parseWordsString = (text: unknown): string[] =>
  typeof text === 'string'
    ? text
        .split(',')
        .map((word) => word.trim())
        .filter(Boolean)
    : []

/** Masks the words one after the other, as they are written: the list is in lower case. */
export function maskWords(text: string, words: readonly string[]): WordCheckResult {
  // The order of the words matters, as each one is looked for in the text already masked: with
  // 'ab' before 'abc', 'abcd' becomes '**cd' and only 'ab' is reported.
  const violations: string[] = []
  let safeText = text
  for (const word of words)
    if (word && safeText.includes(word)) {
      violations.push(word)
      // One star for each UTF-16 unit keeps the length of the text. Since replaceAll gets a
      // string, signs such as '.' or '(' in a word have no special meaning.
      safeText = safeText.replaceAll(word, '*'.repeat(word.length))
    }
  return { hasViolation: violations.length > 0, violations, safeText }
}

const failure = (message: string): WordSyncResult => ({ success: false, added: 0, removed: 0, message })

/**
 * The words that the company doesn't want to read in chats. The list is the service's; a copy in the
 * account's store is renewed once a week and masks what goes out. Nothing here throws.
 */
export const ForbiddenWordFilter = {
  DEFAULT_UPDATE_INTERVAL: WEEK,
  TABLE_NAME: 'forbidden_words',
  CONFIG_TABLE_NAME: 'forbidden_words_config',
  parseWordsString,

  checkText: async (text: string) => maskWords(text, await sqliteApi.getAllForbiddenWords()),

  /** Finds the words whatever their case, and masks nothing. */
  async quickCheck(text: string) {
    const lower = text.toLowerCase()
    const words = await sqliteApi.getAllForbiddenWords()
    const violations = words.filter((word) => lower.includes(word.toLowerCase()))
    return { hasViolation: violations.length > 0, violations }
  },

  async shouldUpdate() {
    const { getConfig } = ForbiddenWordFilter
    const last = parseInt((await getConfig('lastUpdateTime')) ?? '')
    const interval = parseInt((await getConfig('updateInterval')) ?? '')
    // A missing, unreadable or zero time counts as due, and so does an unreadable interval. The
    // difference is taken without its sign, so a stored time a week or more in the future, left by
    // a clock since set back, also leads to a renewal.
    return !(last > 0) || Number.isNaN(interval) || Math.abs(Date.now() - last) >= interval
  },
  /** True when nothing was due, or the renewal succeeded. */
  smartUpdate: async () =>
    !(await ForbiddenWordFilter.shouldUpdate()) || (await ForbiddenWordFilter.forceUpdate()),
  forceUpdate: async () => (await ForbiddenWordFilter.updateFromServer()).success,

  async updateFromServer(): Promise<WordSyncResult> {
    try {
      const { code, data } = await getDirtyWords()
      if (code !== 200 || !data?.words) return failure('获取违禁词失败或数据为空')
      const fresh = parseWordsString(data.words)
      // A reply such as ',,' holds no words. Going on with it would treat every stored word as
      // gone and empty the copy.
      if (!fresh.length) return failure('接口返回的违禁词为空')

      const stored = new Set(await sqliteApi.getAllForbiddenWords())
      const listed = new Set(fresh.map((word) => word.toLowerCase()))
      const missing = fresh.filter((word) => !stored.has(word.toLowerCase()))
      // Stored words are compared as they stand, so this needs a store that keeps them in lower
      // case; a stored 'QQ' would count as gone even while the service lists it.
      const gone = [...stored].filter((word) => !listed.has(word))
      // With nothing missing the store isn't called and the step counts as done.
      const saved = !missing.length || (await sqliteApi.saveForbiddenWordsBatch(missing)).success
      const deleted = await Promise.all(gone.map(sqliteApi.deleteForbiddenWord))
      // Without a store nothing was renewed, so the next check is due again.
      if (!saved || deleted.includes(false) || !(await markUpdated()))
        return failure('更新失败: 本地数据库不可用')
      const [added, removed] = [missing.length, gone.length]
      const message = `更新成功: 新增 ${added} 个违禁词, 删除 ${removed} 个旧词`
      return { success: true, added, removed, message }
    } catch (error) {
      console.error('更新违禁词库失败:', error)
      return failure(`更新失败: ${error instanceof Error ? error.message : (error as { msg?: string })?.msg}`)
    }
  },

  async getStatistics() {
    const { getConfig, getAllWords } = ForbiddenWordFilter
    const last = Number(await getConfig('lastUpdateTime'))
    // The next time is a plain sum: before the first renewal it is 0 plus a week, long past.
    return {
      totalWords: (await getAllWords()).length,
      lastUpdateTime: last,
      nextUpdateTime: last + Number(await getConfig('updateInterval')),
      version: (await getConfig('version')) ?? '1.0.0',
    }
  },

  getAllWords: sqliteApi.getAllForbiddenWords,
  addWord: async (word: string) => (await sqliteApi.saveForbiddenWordsBatch([word])).success,
  deleteWord: sqliteApi.deleteForbiddenWord,
  async clearAll() {
    const deleted = await Promise.all(
      (await sqliteApi.getAllForbiddenWords()).map(sqliteApi.deleteForbiddenWord),
    )
    // The time goes back to 0 so that the next check is due and fetches the list again.
    return (await sqliteApi.setConfig('lastUpdateTime', '0')) && !deleted.includes(false)
  },
  async exportData() {
    const statistics = await ForbiddenWordFilter.getStatistics()
    const words = await sqliteApi.getAllForbiddenWords()
    const { version } = statistics
    const exported_at = new Date().toISOString()
    return JSON.stringify({ version, exported_at, total_words: words.length, words, statistics }, null, 2)
  },

  // Null is left only for a key that has neither a stored value nor a default.
  getConfig: async (key: string) => (await sqliteApi.getConfig(key)) ?? defaults[key] ?? null,
  setConfig: sqliteApi.setConfig,
  async initializeTables() {
    // Writes the defaults over whatever is stored, the last time included, so the check one second
    // later finds the renewal due. The result tells only of these writes, not of that check.
    const written = await Promise.all(
      Object.entries(defaults).map(([key, value]) => sqliteApi.setConfig(key, value)),
    )
    setTimeout(() => void ForbiddenWordFilter.smartUpdate(), 1000)
    return !written.includes(false)
  },
}

async function markUpdated() {
  // parseInt stops at the first dot, so '1.0.0' gives 1 and '2' is stored; an unreadable version
  // counts as 0.
  const version = parseInt((await ForbiddenWordFilter.getConfig('version')) ?? '') || 0
  // The time is written last and only after the version was stored: if either write fails, the old
  // time stays and the renewal remains due.
  return (
    (await sqliteApi.setConfig('version', String(version + 1))) &&
    (await sqliteApi.setConfig('lastUpdateTime', String(Date.now())))
  )
}
