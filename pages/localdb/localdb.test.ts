// @vitest-environment happy-dom
import { cacheFile, database as db, type HostBridge, statFile } from '@bridge'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ChatDatabaseAPI } from './chat.ts'
import { sqliteApi } from './client.ts'
import { EmojiDownloader } from './emojis.ts'
import { FileDatabaseHelper } from './files.ts'

/**
 * Milliseconds that make a whole second, so `NOW / 1000` is exactly what the code stores as Unix
 * seconds.
 */
const NOW = 1_750_000_000_000
const WEEK = 7 * 86_400_000

/** A host that gives these answers, or breaks; what it was asked stands in the returned list. */
function hostThatAnswers(answer: (name: string, payload: never) => unknown) {
  const asked: [name: string, payload: unknown][] = []
  const invoke = async (name: string, payload: unknown) => {
    // Noted before the answer is made, so a call that then fails is listed too.
    asked.push([name, payload])
    // `invoke` is async, so an `answer` that throws reaches the code as a rejected promise, as
    // from a broken host.
    return answer(name, payload as never)
  }
  // Only the one method that these tests need is there, hence the cast. A second call within a
  // test replaces the host and starts a new list.
  window.hostBridge = { messages: { invoke } } as unknown as HostBridge
  return asked
}

beforeEach(() => {
  // Only the clock stands still; timers stay real, so nothing that waits for one gets stuck.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  // The failures provoked below are logged by the code under test and would fill the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  // Each test starts without a host; the first expectation of the table test relies on it.
  delete window.hostBridge
})

type Use = [() => Promise<unknown>, neutral: unknown]
const file = { id: 'a' } as Parameters<typeof sqliteApi.saveFileCache>[0]
/**
 * Session and sender are given so that it passes the check in `saveMessage`. Otherwise false would
 * come from that check and not from the host's failure.
 */
const message = { id: 1, group_id: 77, uid: 0, data: {} }
const noFiles = { total_files: 0, total_opens: 0, cached_files: 0, total_cache_size: 0, recent_activity: [] }
/**
 * Functions rather than promises, because each use is run again for every kind of failure.
 */
const uses: Record<string, Use> = {
  query: [() => sqliteApi.query('SELECT 1'), []],
  saveFileCache: [() => sqliteApi.saveFileCache(file), false],
  getFileCache: [() => sqliteApi.getFileCache('a'), null],
  getStatistics: [
    () => sqliteApi.getStatistics(),
    { totalFiles: 0, totalHistory: 0, cachedFiles: 0, totalSize: 0 },
  ],
  saveForbiddenWordsBatch: [
    () => sqliteApi.saveForbiddenWordsBatch(['a']),
    { success: false, processed: 0, successCount: 0 },
  ],
  getAllForbiddenWords: [() => sqliteApi.getAllForbiddenWords(), []],
  getConfig: [() => sqliteApi.getConfig('version'), null],
  setConfig: [() => sqliteApi.setConfig('version', '2'), false],
  cacheFile: [() => FileDatabaseHelper.cacheFile('u', 'n', '/p'), false],
  getFileStatistics: [() => FileDatabaseHelper.getFileStatistics(), noFiles],
  saveSession: [() => ChatDatabaseAPI.saveSession({ id: 77 }), false],
  getSessions: [() => ChatDatabaseAPI.getSessions(7), []],
  saveMessage: [() => ChatDatabaseAPI.saveMessage(message), false],
  getMessages: [() => ChatDatabaseAPI.getMessages(77), []],
  getUnreadCount: [() => ChatDatabaseAPI.getUnreadCount(77), 0],
  getMessageFilePath: [() => ChatDatabaseAPI.getMessageFilePath(1), { path: '', exists: false }],
  isFileCached: [() => ChatDatabaseAPI.isFileCached({ url: 'u' }), { cached: false }],
  batchCheckFileCache: [
    () => ChatDatabaseAPI.batchCheckFileCache([{ url: 'u' }]),
    [{ url: 'u', cached: false }],
  ],
}

// Four cases must look the same to a caller: no host, a host that refuses, one that answers
// nothing and one that throws.
it.each(Object.entries(uses))(
  '%s gives nothing when there is nothing to ask',
  async (_name, [use, neutral]) => {
    expect(await use()).toEqual(neutral)
    hostThatAnswers(() => ({ success: false, error: '数据库未初始化' }))
    expect(await use()).toEqual(neutral)
    hostThatAnswers(() => undefined)
    expect(await use()).toEqual(neutral)
    hostThatAnswers(() => {
      throw new Error('the host is gone')
    })
    expect(await use()).toEqual(neutral)
  },
)

describe('files', () => {
  it('go by their address and name, for a week from each use', async () => {
    const asked = hostThatAnswers(() => ({ success: true }))
    // The address has characters outside ASCII, so the encoding before the hash is tried as well.
    const id = FileDatabaseHelper.generateFileId('https://x/报告', 'a.pdf')
    expect(id).toMatch(/^[0-9a-f]{32}$/)
    expect(FileDatabaseHelper.generateFileId('https://x/报告', 'b.pdf')).not.toBe(id)

    // Size and count are given under the names of a stored record. The count goes through
    // unchanged, and the type, which is left out, comes from the extension.
    await FileDatabaseHelper.cacheFile('https://x/报告', 'a.pdf', '/a', { file_size: 9, access_count: 3 })
    await FileDatabaseHelper.recordFileOpen('https://x/报告', 'a.pdf', { source: 'chat' })
    // Names arrive in camel case, and the opening points to the record by the same id. The record
    // expires at 1,750,000,000,000 + 604,800,000 = 1,750,604,800,000.
    expect(asked).toMatchObject([
      [
        db.saveFileRecord.name,
        { id, fileSize: 9, fileType: 'document', accessCount: 3, expiresAt: NOW + WEEK, isCached: true },
      ],
      [db.recordOpening.name, { id: `${id}_${NOW}`, fileId: id, openTime: NOW, source: 'chat' }],
    ])
  })

  it('are found by name, by class and by extension', async () => {
    // The last name contains `pdf` without having it as its extension, which tells a search by
    // keyword from one by type.
    const files = ['a.PDF', 'b.pdf', 'c.docx', 'pdf notes.txt'].map((file_name) => ({
      file_name,
      url: 'https://x',
      file_type: FileDatabaseHelper.getFileType(file_name),
    }))
    hostThatAnswers(() => ({ success: true, data: files }))
    const names = async (...search: Parameters<typeof FileDatabaseHelper.searchFiles>) =>
      (await FileDatabaseHelper.searchFiles(...search)).map(({ file_name }) => file_name)
    expect(await names('PDF')).toEqual(['a.PDF', 'b.pdf', 'pdf notes.txt'])
    // An empty keyword matches all four. `pdf` is no class of `getFileType`, so only the extension
    // decides, whatever its case.
    expect(await names('', 'pdf')).toEqual(['a.PDF', 'b.pdf'])
    // Three files are documents; the limit of 2 drops `c.docx` after the filters have run.
    expect(await names('', 'document', 2)).toEqual(['a.PDF', 'b.pdf'])
    expect(['photo.jpeg', 'readme'].map(FileDatabaseHelper.getFileType)).toEqual(['unknown', 'unknown'])
  })
})

describe('chat', () => {
  it('sends lists of a session as text, once, and reads a session back as one record', async () => {
    // The first row holds `created_at` twice, and the column's 2 must win over the 1 inside
    // `data`. Its `customer_id` stands only inside `data` and has to survive. The second row can't
    // be parsed.
    const asked = hostThatAnswers((name) =>
      name === db.listSessions.name
        ? {
            success: true,
            data: [
              {
                id: '77',
                type: 2,
                time: 5,
                data: '{"name":"a","created_at":1,"customer_id":7}',
                created_at: 2,
              },
              { id: '78', type: 2, time: 5, data: 'damaged', created_at: 2 },
            ],
          }
        : { success: true },
    )
    // `members` is text already and must not be encoded a second time, `tags` is still a list, and
    // the missing `list` becomes an empty one. `user_list` is no field that the host keeps.
    await ChatDatabaseAPI.saveSession({ id: 77, name: 'a', members: '[1]', tags: ['x'], user_list: [1] })
    expect(asked[0]![1]).toMatchObject({
      members: '[1]',
      tags: '["x"]',
      list: '[]',
      real_name: 'a',
      online_state: 1,
    })
    expect(asked[0]![1]).not.toHaveProperty('user_list')
    expect(await ChatDatabaseAPI.getSessions(7)).toEqual([
      { id: '77', type: 2, time: 5, name: 'a', customer_id: 7, created_at: 2 },
      { id: '78', type: 2, time: 5, created_at: 2 },
    ])
  })

  it('refuses a message without its session or sender, and dates one in seconds', async () => {
    const asked = hostThatAnswers(() => ({ success: true }))
    expect(await ChatDatabaseAPI.saveMessage({ ...message, uid: undefined })).toBe(false)
    // One message without a session holds back the good one too, as nothing is sent unless all
    // pass.
    expect(await ChatDatabaseAPI.saveMessages([message, { ...message, group_id: '' }])).toBe(false)
    // Both refusals happen on the page, before the host is asked.
    expect(asked).toEqual([])
    expect(await ChatDatabaseAPI.saveMessage(message)).toBe(true)
    expect(asked[0]![1]).toMatchObject({ uid: 0, time: NOW / 1000, send_status: 0 })
  })

  // A known name gives its types and other text is read as a number. `0` and `abc` give no usable
  // number, so nothing is filtered; a list passes through as it is.
  it.each([
    ['img_video', [2, 5]],
    ['3', 3],
    ['0', undefined],
    ['abc', undefined],
    [
      [1, 4],
      [1, 4],
    ],
  ])('asks with the filter %j for the types %j', async (filter, messageType) => {
    const asked = hostThatAnswers(() => ({ success: true, data: [] }))
    await ChatDatabaseAPI.getMessages(77, 20, 40, filter)
    expect(asked[0]![1]).toEqual({ groupId: 77, limit: 20, offset: 40, messageType })
  })

  // Seconds, milliseconds and ISO text lead to the same second, with the 999 milliseconds cut off
  // and not rounded up. A time that is zero or unreadable becomes the present.
  it.each([
    [1_700_000_000, 1_700_000_000],
    [1_700_000_000_999, 1_700_000_000],
    ['2023-11-14T22:13:20Z', 1_700_000_000],
    [0, NOW / 1000],
    ['nonsense', NOW / 1000],
  ])('caches a message of the time %j under %j', (time, seconds) => {
    const row = ChatDatabaseAPI.convertApiMessageToDb({ id: 1, group_id: 7, uid: 5, time, type: 3 })
    // The time inside `data` is replaced too, so the row and its details agree, while other fields
    // such as `type` stay.
    expect([row.time, row.data]).toEqual([seconds, expect.objectContaining({ type: 3, time: seconds })])
  })

  it('tops a short page up from the service, and only a short one', async () => {
    const stored = [{ id: 2 }, { id: 1 }]
    // Saving puts the message in front, as the list is newest first. A copy is returned, so a page
    // that was read earlier doesn't grow with later saves.
    const asked = hostThatAnswers((name, payload: { id: string }) => {
      if (name === db.saveMessage.name) stored.unshift({ id: Number(payload.id) })
      return { success: true, data: [...stored] }
    })
    // `'2'` is known already, since ids are compared as text. The first 3 is new, the second is
    // skipped as known by then, and the one without an id is passed over.
    const fetchRemote = vi.fn(async () => ['2', 3, 3, undefined].map((id) => ({ id, group_id: 7, uid: 5 })))
    // Two cached messages fill a page of 2, so the service must not be asked; with a page of 5 it
    // is.
    expect(await ChatDatabaseAPI.getAndMergeMessages(7, undefined, 2, fetchRemote)).toHaveLength(2)
    expect(fetchRemote).not.toHaveBeenCalled()
    expect(await ChatDatabaseAPI.getAndMergeMessages(7, undefined, 5, fetchRemote)).toEqual([
      { id: 3 },
      { id: 2 },
      { id: 1 },
    ])
    expect(asked.filter(([name]) => name === db.saveMessage.name)).toHaveLength(1)
    const offline = () => Promise.reject(new Error('offline'))
    // A failing service leaves what is cached, now three messages.
    expect(await ChatDatabaseAPI.getAndMergeMessages(7, undefined, 5, offline)).toHaveLength(3)
  })
})

describe('emojis', () => {
  // `/local.png` is no web address and needs no download, while the address that ends in 2 fails
  // each time in `machine`.
  const set = [
    {
      id: 1,
      name: 'a',
      icon: '/local.png',
      emojis: [
        { emoji_id: 1, emoji_url: 'https://x/1' },
        { emoji_id: 2, emoji_url: 'https://x/2' },
      ],
    },
    { id: -1, name: 'b', icon: 'https://x/b', emojis: [] },
  ]
  /** A machine with a file cache and a database. */
  function machine() {
    // Sizes by path. A size of 0 stands for a damaged copy, which `isWhole` turns down.
    const disk = new Map<string, number>()
    let stored: unknown = []
    const downloads: string[] = []
    const answers: Record<string, (payload: never) => unknown> = {
      [db.listEmojis.name]: () => ({ success: true, data: stored }),
      [db.saveEmojis.name]: (emojis) => ((stored = emojis), { success: true }),
      [statFile.name]: (path: string) => {
        // A missing file rejects here, and `isWhole` has to take that as no copy.
        if (!disk.has(path)) throw new Error('ENOENT')
        return { isFile: true, size: disk.get(path) }
      },
      [cacheFile.name]: ({ url }: { url: string }) => {
        downloads.push(url)
        if (url.endsWith('2')) return { success: false, error: '下载超时' }
        disk.set(`/cache/${url.slice(-1)}`, 5)
        return { success: true, path: `/cache/${url.slice(-1)}` }
      },
    }
    hostThatAnswers((name, payload) => answers[name]!(payload))
    // `stored` is handed out as a function because saving assigns a new value; the other two are
    // changed in place.
    return { disk, downloads, stored: () => stored }
  }

  it('downloads each picture once, again when its copy is gone, and stores what it has', async () => {
    const { disk, downloads, stored } = machine()
    const processed = await new EmojiDownloader().processEmojiData(set)
    expect(processed).toMatchObject([
      { icon_local: '/local.png', emojis: [{ emoji_url_local: '/cache/1' }, { emoji_url_local: null }] },
      { icon_local: '/cache/b' },
    ])
    expect(stored()).toEqual(processed)
    // `splice(0)` also empties the list, so the second run is counted by itself. In a category the
    // icon comes before its emojis.
    expect(downloads.splice(0)).toEqual(['https://x/1', 'https://x/2', 'https://x/b'])
    disk.set('/cache/1', 0)
    await new EmojiDownloader().processEmojiData(set)
    // Picture 1 is fetched again because its copy is empty, and 2 because null was stored for it.
    // The icon `b` is still whole and is not fetched.
    expect(downloads).toEqual(['https://x/1', 'https://x/2'])
  })

  it('says what went wrong', async () => {
    const emojis = new EmojiDownloader()
    await expect(emojis.processEmojiData({} as never)).rejects.toThrow('必须是数组')
    hostThatAnswers(() => ({ success: false, error: '数据库未初始化' }))
    await expect(emojis.getCachedEmojis()).rejects.toThrow('数据库未初始化')
    // The stored copies can't be read, so pictures with a web address end as null, yet the whole
    // still resolves. That saving fails as well is only logged.
    expect(await emojis.processEmojiData(set)).toMatchObject([
      { emojis: [{ emoji_url_local: null }, {}] },
      {},
    ])
    // An emoji that wasn't there is a successful answer, so the result is false and no error.
    hostThatAnswers(() => ({ success: true, deleted: false }))
    expect(await emojis.deleteEmoji(9)).toBe(false)
  })
})
