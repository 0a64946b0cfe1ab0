// @vitest-environment happy-dom
import { cacheFile, copyFiles, fileExists, fileProgress, openFile, openLocalFile, saveFile } from '@bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { unref } from 'vue'
import { busyMask, toast } from '@/core/message.ts'
import { FileDatabaseHelper } from '@/localdb/files.ts'
import { fakeHost } from '@/core/testing.ts'
import { getStsToken } from '@/core/api/account.ts'
import { copyAttachmentFile, fileOpenSource, openFileWithCache, saveFileAs } from './files.ts'
import {
  extensionOf,
  fileIconIndex,
  fileKindOf,
  normalizeLocalFilePath,
  validateUploadFile,
} from './file-kinds.ts'
import { transferredFiles, scaledSize, uploadFilesToOss } from './uploads.ts'

// Vitest lifts these mocks above the imports, so files.ts gets the mocked helpers too, including
// the records that it loads by a dynamic import.
vi.mock('@/core/message.ts')
vi.mock('@/localdb/files.ts')
vi.mock('@/core/api/account.ts')
let host: ReturnType<typeof fakeHost>
/**
 * Stands for the function that closes the mask; save calls it in its `finally`, so its count tells
 * how many masks were lifted.
 */
const unmask = vi.fn()
const url = 'https://files.example/合同.docx?v=1'
/**
 * Numbers the answers of openFile, so that a shared result can be told from a second opening by
 * its path.
 */
let opened = 0

// The map of openings in files.ts lives as long as the module and is not emptied here. Tests
// therefore open under names of their own; a name used twice could get the result of an earlier
// test.
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Must return a function, because save and copyAttachmentFile call the result when they end.
  vi.mocked(busyMask).mockReturnValue(unmask)
  host = fakeHost()
  opened = 0
  host.answer(openFile, () => ({ success: true, filePath: `/downloads/${++opened}`, size: 9 }))
  host.answer(openLocalFile, () => ({ success: true }))
})

// A repeat counts from the start of the opening, not from the last click. At 1500 ms the second
// call is within 2000 and gets the first result; at 2500 ms the third opens anew, although only
// 1000 ms have passed since the second.
it('opens a file once for a burst of clicks, and while it still downloads', async () => {
  vi.mocked(FileDatabaseHelper.getCachedFile).mockResolvedValue(null)
  await openFileWithCache(url, 'a')
  vi.advanceTimersByTime(1500)
  expect(await openFileWithCache(url, 'a')).toMatchObject({ filePath: '/downloads/1' })
  vi.advanceTimersByTime(1000)
  expect(await openFileWithCache(url, 'a')).toMatchObject({ filePath: '/downloads/2' })

  let finish = () => {}
  // This answer stays open until `finish` is called, so the opening is still running after 60
  // seconds and the time limit alone would no longer hold back a repeat.
  host.answer(openFile, () => new Promise((done) => (finish = () => done({ success: true }))))
  const slow = openFileWithCache(url, 'slow')
  vi.advanceTimersByTime(60_000)
  const again = openFileWithCache(url, 'slow')
  // The host is asked only after the records have been awaited, and `finish` is set only then;
  // called earlier, it would do nothing and both promises would hang. Three counts the two
  // openings of 'a' and this one.
  await vi.waitFor(() => expect(host.toldOf(openFile)).toHaveLength(3))
  finish()
  expect(await Promise.all([slow, again])).toHaveLength(2)
  expect(host.toldOf(openFile)).toHaveLength(3)
})

const record = {
  id: 'f',
  is_cached: 1,
  local_path: '/cache/a',
  file_size: 5,
  file_type: 'document',
  access_count: 2,
}
it('opens the copy in the cache, counts the use, and forgets a copy that is gone', async () => {
  vi.mocked(FileDatabaseHelper.getCachedFile).mockResolvedValue(record as never)
  host.answer(fileExists, (filePath) => ({ exists: true, filePath }))
  await openFileWithCache(url, 'cached')
  expect(host.toldOf(openLocalFile)).toEqual([{ localPath: '/cache/a', protectOriginal: true }])
  // The fourth argument holds what is noted about the copy: the count of 2 in the record goes up
  // by one.
  expect(vi.mocked(FileDatabaseHelper.cacheFile).mock.lastCall?.[3]).toMatchObject({ access_count: 3 })

  // The record still claims a copy, but the host finds none: the record is deleted by its id and
  // the file is fetched again. A single openFile in the whole test also shows that the cached
  // opening asked for no download.
  host.answer(fileExists, (filePath) => ({ exists: false, filePath }))
  await openFileWithCache(url, 'gone')
  expect(FileDatabaseHelper.deleteFileCache).toHaveBeenCalledWith('f')
  expect(host.toldOf(openFile)).toHaveLength(1)
})

it('opens without the records when they fail, and says when nothing opens', async () => {
  // A failing lookup lands in the catch of openOnce, which asks the host directly without any
  // records.
  vi.mocked(FileDatabaseHelper.getCachedFile).mockRejectedValueOnce(new Error('closed'))
  expect(await openFileWithCache(url, 'x')).toMatchObject({ success: true })
  host.answer(openFile, () => ({ success: false }))
  await openFileWithCache(url, 'y')
  expect(toast.error).toHaveBeenCalledWith('文件打开失败,请联系管理员')
})

it("saves under the given name, else the address's, and always lifts the mask", async () => {
  // Puts the name it was given into the path, so that the result shows which name was chosen; 'no'
  // plays a refusal without a message, which gets the default text.
  host.answer(saveFile, ({ fileName }) =>
    fileName === 'no' ? { success: false } : { success: true, filePath: `/d/${fileName}` },
  )
  // With no name given, the last segment of the address serves, without its query: 合同.docx?v=1
  // becomes 合同.docx.
  expect(await saveFileAs(url)).toEqual({ success: true, path: '/d/合同.docx' })
  expect(await saveFileAs(url, 'no')).toEqual({ success: false, error: '下载失败' })
  delete window.hostBridge
  expect(await saveFileAs(url)).toMatchObject({ success: false })
  expect(toast.success).toHaveBeenCalledTimes(1)
  // One mask for each of the three calls: the saved one, the refused one and the one without a
  // host.
  expect(unmask).toHaveBeenCalledTimes(3)
})

it('tells how far a file is while it is saved', async () => {
  // The pushes come while saveFile is still being answered, which works because save listens
  // before it asks. The first belongs to another address and is passed over; 2 of 3 is 66.6
  // percent, rounded down to 66.
  host.answer(saveFile, () => {
    host.push(fileProgress, { url: 'https://files.example/other', received: 9, total: 9 })
    host.push(fileProgress, { url, received: 2, total: 3 })
    return { success: true }
  })
  await saveFileAs(url)
  // The mask was given a ref, so its text can be read after the saving has ended.
  expect(unref(vi.mocked(busyMask).mock.lastCall![0])).toBe('Loading 66%')
  expect(host.listeners(fileProgress)).toBe(0)
})

it('saves data under the extension of its type, and leaves it to the browser only without the client', async () => {
  await saveFileAs('data:image/jpeg;base64,AAAA')
  // The host gets the data address itself, with a name made from the time and the subtype, here
  // jpeg.
  expect(host.toldOf(saveFile)).toEqual([
    { url: expect.any(String), fileName: expect.stringMatching(/\.jpeg$/) },
  ])
  delete window.hostBridge
  // Keeps the link from being followed; the mock's contexts keep the link on which click was
  // called, and with it the download name.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  await saveFileAs('data:image/jpeg;base64,AAAA')
  expect((click.mock.contexts[0] as HTMLAnchorElement).download).toMatch(/^file_\d+\.jpeg$/)
})

it('copies a local file, else a downloaded copy, and says why it could not', async () => {
  host.answer(fileExists, (filePath) => ({ exists: filePath === 'C:/a b.pdf', filePath }))
  // Fails without a name, which is how the last call below ends up with no file at all.
  host.answer(cacheFile, ({ fileName }) =>
    fileName ? { success: true, path: '/cache/x' } : { success: false },
  )
  host.answer(copyFiles, () => ({ success: true }))
  // Without a size there is nothing to compare, so an existing copy counts as whole and statFile
  // is not asked.
  expect(await copyAttachmentFile({ local_file_info: 'local:///C:\\a b.pdf' })).toBe(true)
  expect(await copyAttachmentFile({ local_file_info: '/gone', path: url, name: 'a' })).toBe(true)
  expect(host.toldOf(copyFiles)).toEqual([{ filePath: 'C:/a b.pdf' }, { filePath: '/cache/x' }])
  expect(await copyAttachmentFile({ path: url })).toBe(false)
  expect(toast.error).toHaveBeenLastCalledWith('无法获取文件，请检查网络后重试')
})

it('uploads each file under a name of its own, and leaves out those that fail', async () => {
  // The clock stands still, so the three keys can't differ by the time alone.
  vi.setSystemTime(5000)
  const policy = { host: 'https://oss.example', dir: 'mit', policy: 'p', signature: 's', security_token: 't' }
  vi.mocked(getStsToken).mockResolvedValue({ code: 200, msg: '', data: policy })
  const forms: FormData[] = []
  // Keeps each form for the checks below and refuses one file by its name, as the storage would
  // with a 403.
  vi.stubGlobal('fetch', async (_: string, { body }: { body: FormData }) => {
    forms.push(body)
    return new Response(null, { status: (body.get('file') as File).name === 'bad' ? 403 : 200 })
  })
  const files = ['a', 'bad', 'b'].map((name) => new File(['x'], name, { type: 'text/plain' }))
  const reply = await uploadFilesToOss('files', 'mit', false, files)
  expect(reply).toMatchObject({
    code: 200,
    msg: '成功上传2个文件',
    data: [{ file_name: 'a' }, { file_name: 'b' }],
  })
  expect(new Set(forms.map((form) => form.get('key'))).size).toBe(3)
  expect(reply.data[0]!.path).toBe(`https://oss.example/${String(forms[0]!.get('key'))}`)
  // Object storage ignores form fields that follow the file, so the key and the signature have to
  // come before it.
  expect([...forms[0]!.keys()].at(-1)).toBe('file')
  // Some failures still give 200 with the files that got through; when none did, the code is 400.
  expect(await uploadFilesToOss('files', 'mit', false, [files[1]!])).toMatchObject({ code: 400, data: [] })
})

it('knows files by their names and limits', () => {
  // The query is cut off before the ending is read, so b.JPEG counts and x=1.pdf doesn't. A name
  // without a dot has no ending, and a dot in a folder's name is none either.
  expect(['a/b.JPEG?x=1.pdf', 'x.xls', 'docx', 'a.docx', 'a.b/c'].map(fileKindOf)).toEqual([
    'image',
    'excel',
    'unknown',
    'word',
    'unknown',
  ])
  // In a mere name that ends in an extension, # belongs to the name, so the second is an exe. Once
  // there is a slash, or the end is no plain extension as in pdf?v=1, everything from # or ? on is
  // dropped.
  expect(
    ['3#厂房.pdf', '租赁合同.pdf#1.exe', '1#车间.png', 'https://a/1.png#2.pdf', 'x.pdf?v=1'].map(extensionOf),
  ).toEqual(['pdf', 'exe', 'png', 'png', 'pdf'])
  // The numbers are positions in the list of icons, counted from 0; an unknown extension gives
  // undefined, not -1.
  expect(['csv', 'docx', 'md'].map(fileIconIndex)).toEqual([2, 6, undefined])
  expect(normalizeLocalFilePath('local://C:\\a\\b')).toBe('C:/a/b')
  expect(fileOpenSource('#/home/hr/roster')).toBe('hr')
  // A width of 1920 needs no scaling. 3841 by 1921 shrinks to 1920 wide, and 1921 * 1920 / 3841 is
  // about 960.2, so 960.
  expect([scaledSize(1920, 10), scaledSize(3841, 1921)]).toEqual([undefined, { width: 1920, height: 960 }])
  const MB = 1024 * 1024
  const check = (size: number, type: string, name = 'a') => validateUploadFile({ size, type, name }).message
  // Exactly at a limit still passes, since only more than it is refused. The general limit is
  // checked first, so the film of 201 MB gets the message for files, not the one for videos.
  expect([
    check(100 * MB, 'image/png'),
    check(80 * MB, 'image/png'),
    check(201 * MB, 'video/mp4'),
    check(200 * MB, 'application/zip'),
    check(1, '', 'x'.repeat(256)),
  ]).toEqual(['图片大小不能超过80MB', '', '文件大小不能超过200MB', '', '文件名长度不能超过255个字符'])
})

it('takes what was dropped, but no folder that lies among it', () => {
  const entry = (name: string, isDirectory: boolean) => ({ webkitGetAsEntry: () => ({ name, isDirectory }) })
  const files = [new File(['x'], '照片'), new File(['x'], 'a.txt')]
  // A dropped folder also stands among the files, looking like a file without an ending; only its
  // entry in `items` tells it apart.
  const data = { files, items: [entry('照片', true), entry('a.txt', false)] } as unknown as DataTransfer
  expect(transferredFiles(data)).toEqual([files[1]])
  expect(toast.warning).toHaveBeenCalledWith('不能上传文件夹，请压缩后再上传')
})
