/*
 * Exercises the host's file requests as a page would make them: most tests ask through the bridge,
 * a small web server on this machine answers the downloads, and the fake runtime stands in for
 * dialogs, shell and clipboard. The server writes down the addresses it is asked for, which tells
 * a copy from a download. The handlers are registered once, while settings, recorded requests and
 * mock calls start anew before each test. The hooks here don't remove files, so a test that
 * expects a download needs an address and name that aren't cached yet.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  cacheFile,
  cacheSize,
  clearCache,
  database,
  chooseFolder as chooseFolderRequest,
  copyFiles,
  clipboardFiles,
  fileProgress,
  openFile,
  openLocalFile,
  readFile,
  saveFile,
} from '../../bridge/index.ts'
import { testService } from '../database/testing.ts'
import { serveSettingsPage } from '../system/settings-requests.ts'
import { ask, BrowserWindow, clipboard, dialog, folders, shell } from '../testing/runtime.ts'
import { downloadFolder } from './folders.ts'
import { cacheName } from './names.ts'
import { serveFiles } from './serve.ts'

// Vitest lifts this above the imports, so the host's modules get the fake runtime already when
// they load.
vi.mock('../../desktop/index.ts', () => import('../testing/runtime.ts'))

serveFiles()
serveSettingsPage()

/**
 * Paths in the order they reached the server. A file served from the cache adds nothing here.
 */
const requests: string[] = []
const server = createServer((request, reply) => {
  requests.push(request.url!)
  if (request.url === '/missing') return reply.writeHead(404).end('no')
  if (request.url === '/empty') return reply.end()
  // Promises 1000 bytes, sends four and drops the connection, so the download fails after its
  // temporary file has been named.
  if (request.url === '/broken') {
    reply.writeHead(200, { 'content-length': '1000' })
    return reply.write('half', () => reply.destroy())
  }
  // Without a content type the file is first stored as .bin. The control characters after "ELF"
  // then keep nameText from taking it for a text.
  if (request.url === '/program') return reply.end('\u007fELF\u0002\u0001\u0001\u0000')
  // A path with "picture" in it gets a type that extensionOf knows; the other type falls back to
  // .bin when the name has no ending.
  reply.writeHead(200, { 'content-type': request.url!.includes('picture') ? 'image/png' : 'application/x' })
  reply.end(request.url === '/large' ? Buffer.alloc(1 << 20) : `content of ${request.url}`)
})
let site = ''
// Port 0 lets the system pick a free one. The address is therefore known only once the server
// listens, and the tables of cases hold bare paths that the tests join to it.
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

const settings = new Map<string, unknown>()
let page: BrowserWindow['webContents']
/**
 * Bare names at any depth, without folders; a folder that doesn't exist counts as empty.
 */
const filesIn = (folder: string): string[] =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => entry.name)
    : []

beforeEach(() => {
  requests.length = 0
  settings.clear()
  settings.set('settings.askSaveLocation', false)
  page = new BrowserWindow({}).webContents
  // The host reads a setting by running a script in the page. This takes the quoted key, such as
  // "settings.askSaveLocation", out of the script and answers from the map; a key that wasn't set
  // gives undefined.
  page.run = (script) => settings.get(/"(settings\.\w+)"/.exec(script)![1]!)
  mkdirSync(folders.userData, { recursive: true })
  // mockClear forgets the calls but not the answers a test has set, so a test that depends on an
  // answer sets it itself.
  for (const mock of [shell.openPath, shell.showItemInFolder, dialog.showSaveDialog, dialog.showOpenDialog])
    mock.mockClear()
})

describe('the file cache', () => {
  it('is cleared but for stickers and files that have expired on the service', async () => {
    const path = async (url: string) =>
      (await ask(page, cacheFile, { url: site + url, fileName: 'a.pdf' })).path!
    const [sticker, expired, other] = await Promise.all(['/sticker', '/expired', '/large'].map(path))
    // The database has to know the sticker and the messages before anything is cleared, because
    // the cache asks it which copies to keep.
    const { switchUserDatabase, ask: store } = testService(join(folders.userData, 'database'))
    switchUserDatabase({ staff_account_id: 1 })
    const emojis = [{ emoji_id: 1, emoji_url: 'a', emoji_url_local: sticker }]
    store(database.saveEmojis, [{ id: 1, name: 'a', icon: 'a', emojis }])
    const message = (id: number, local_file_info: string, is_expired: boolean) => ({
      ...{ id, group_id: 1, uid: 1, time: 1 },
      data: { is_expired, file_info: { local_file_info } },
    })
    // The two messages differ in whether their file has expired: the first can't be loaded again
    // and stays, the second can and goes.
    store(database.saveMessages, [message(1, expired!, true), message(2, other!, false)])

    expect(await ask(page, cacheSize)).toEqual({ success: true, size: '4.00' })
    expect(await ask(page, clearCache)).toEqual({ success: true, cleanedSize: '4.00' })
    expect([sticker, expired, other].map((file) => existsSync(file!))).toEqual([true, true, false])
    // Each address has a folder of its own. The one emptied by clearing is removed as well, which
    // leaves those of the sticker and the expired file.
    expect(readdirSync(join(folders.userData, 'file_cache'))).toHaveLength(2)
  })

  // The two requests for /a run at the same time and have the same key, so the second waits for
  // the first one's download. A later request finds the copy on disk.
  it('keeps files of one name apart by their address, and downloads each once', async () => {
    const fetch = (url: string) => ask(page, cacheFile, { url: site + url, fileName: '合同.docx' })
    const [first, again, second] = await Promise.all([fetch('/a'), fetch('/a'), fetch('/b')])
    expect(readFileSync(first!.path!, 'utf8')).toBe('content of /a')
    expect(readFileSync(second!.path!, 'utf8')).toBe('content of /b')
    // "content of " has 11 bytes and "/a" two. The size is that of the bytes received, not a
    // promise made by the message.
    expect(first).toMatchObject({ success: true, cached: false, size: 13 })
    expect(first!.path!.endsWith('/合同.docx')).toBe(true)
    expect(again!.path).toBe(first!.path)
    expect(await fetch('/a')).toMatchObject({ success: true, cached: true, path: first!.path })
    // Four requests of the page, two downloads: neither the simultaneous one nor the later one for
    // /a reached the server.
    expect(requests.sort()).toEqual(['/a', '/b'])
    // Office must not write into the copy.
    expect(statSync(first!.path!).mode & 0o222).toBe(0)
  })

  it('fetches a copy anew that was cut off, but only once if the message promised too much', async () => {
    const url = `${site}/cut`
    const folder = join(folders.userData, 'file_cache', cacheName(url, 'a.txt').folder)
    mkdirSync(folder, { recursive: true })
    // Four bytes where 15 are expected, and no record that the file was received, so the cache
    // loads another copy as "a (1).txt". The old bytes are only its beginning, and the new copy is
    // the one returned.
    writeFileSync(join(folder, 'a.txt'), 'cont')
    const { path } = await ask(page, cacheFile, { url, fileName: 'a.txt', size: 15 })
    expect(readFileSync(path!, 'utf8')).toBe('content of /cut')
    // Now 99 bytes are expected and even the full copy has only 15. It is noted as received,
    // though, and that ends the search without another download.
    expect(await ask(page, cacheFile, { url, fileName: 'a.txt', size: 99 })).toMatchObject({ cached: true })
  })

  /** The host as it is after a restart. */
  async function restarted() {
    // Fetched before the reset and handed to the new modules, so that they share folders and mocks
    // with the test. The cache itself is loaded anew and knows nothing from memory.
    const runtime = await import('../testing/runtime.ts')
    vi.resetModules()
    vi.doMock('../../desktop/index.ts', () => runtime)
    return import('./cache.ts')
  }

  it('leaves what somebody has saved there as it is, also after a restart', async () => {
    // Expects 20 bytes, more than three of the four files have: /equal gives 17, /shorter and
    // /renamed 19. Size alone would have these fetched again; the record that they were received
    // prevents it.
    const fetch = (name: string) => ({ url: `${site}/${name}`, fileName: `${name}.csv`, size: 20 })
    const [shorter, equal, renamed, untouched] = await Promise.all(
      ['shorter', 'equal', 'renamed', 'untouched'].map(
        async (name) => (await ask(page, cacheFile, fetch(name))).path!,
      ),
    )
    // Three bytes remain of 19, which looks like a broken download to anyone who goes by size.
    writeFileSync(shorter!, 'con')
    // As fast as no person is, and as long as before.
    writeFileSync(equal!, 'CONTENT of /equal')
    // The way many programs save: they write a new file and move it over the old one. The length
    // stays at 19 bytes, so it gives no hint of the change.
    writeFileSync(`${renamed}~`, 'content of /RENAMED')
    renameSync(`${renamed}~`, renamed!)
    // A file that the cache didn't put there. It must survive although its neighbour is deleted,
    // and the folder must stay with it.
    const beside = join(dirname(untouched!), 'untouched 2.csv')
    writeFileSync(beside, 'another version')

    const { cacheRemoteFile, clearReceivedFiles, sizeOfReceivedFiles } = await restarted()
    expect(await cacheRemoteFile(fetch('shorter'))).toMatchObject({ cached: true, path: shorter })
    // Size and clearing rest on the same selection, so what is announced has to equal what is
    // freed.
    const before = await sizeOfReceivedFiles()
    expect(await clearReceivedFiles()).toBe(before)
    const left = [shorter, equal, renamed, untouched, beside].map((path) => existsSync(path!))
    expect(left).toEqual([true, true, true, false, true])
    expect(readFileSync(shorter!, 'utf8')).toBe('con')
    // Nothing is fetched over it the next time either.
    expect(await cacheRemoteFile(fetch('equal'))).toMatchObject({ cached: true })
    // Its copy was cleared, so this is a real download. The neighbour "untouched 2.csv" isn't
    // mistaken for it, because the cache looks for the exact name.
    expect(await cacheRemoteFile(fetch('untouched'))).toMatchObject({ cached: false })
  })

  /** A copy that an earlier version has made, of which nothing is written down, saved so many minutes after it came. */
  function place(url: string, fileName: string, content: string, minutes = 0) {
    const { folder, stem, extension } = cacheName(site + url, fileName)
    const path = join(folders.userData, 'file_cache', folder, stem + extension)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
    // utimes takes seconds while mtimeMs counts milliseconds. With 30 minutes the file looks as if
    // somebody had saved it half an hour after it was made.
    const time = statSync(path).mtimeMs / 1000 + minutes * 60
    utimesSync(path, time, time)
    return path
  }
  // Each old copy is smaller than the 99 bytes expected, so a second one is loaded and compared.
  // Only /cut-off gives way: its seven bytes begin the new content and it wasn't saved later.
  // "Content" differs in the first letter, /shortened was saved 30 minutes later, and /small
  // equals the new content in full; these three win, and the new copy is deleted.
  it.each([
    ['/cut-off', 'content', 0, 'content of /cut-off'],
    ['/changed', 'Content', 0, 'Content'],
    ['/shortened', 'content', 30, 'content'],
    // The message has promised too much.
    ['/small', 'content of /small', 0, 'content of /small'],
  ])('writes over no copy of an earlier version: %s', async (url, content, minutes, opened) => {
    const old = place(url, 'a.csv', content, minutes)
    const fetch = () => ask(page, cacheFile, { url: site + url, fileName: 'a.csv', size: 99 })
    const { path } = await fetch()
    // The first is what the person gets to see, the second what lies in the old place, which stays
    // as it was in all four cases.
    expect([readFileSync(path!, 'utf8'), readFileSync(old, 'utf8')]).toEqual([opened, content])
    expect(await fetch()).toMatchObject({ path, cached: true })
    // One download for two requests: the outcome of the comparison is remembered, so it isn't
    // repeated.
    expect(requests).toEqual([url])
  })

  // None of these has a record of its arrival. The picture and the film go, the picture saved half
  // an hour later stays. The table stays although its time gives no sign of a change, while the
  // document goes, being read-only.
  it('clears of earlier versions only what nobody can have saved', async () => {
    const picture = place('/picture-1', 'a.png', 'x')
    const drawnOn = place('/picture-2', 'a.png', 'x', 30)
    const film = place('/film', 'a.mp4', 'x')
    const sheet = place('/sheet', 'a.csv', 'x')
    const contract = place('/contract', 'a.docx', 'x')
    // The mode that protect gives an Office file after its download.
    chmodSync(contract, 0o444)
    await ask(page, clearCache)
    const left = [picture, drawnOn, film, sheet, contract].map((path) => existsSync(path))
    expect(left).toEqual([false, true, false, true, false])
  })

  // "README" has no ending, so the content decides. Plain text becomes .txt; a control character,
  // or "#!" at the start, leaves it at .bin. The second request finds the .txt because a name
  // without an ending is looked up under several.
  it('opens a text without an ending like any text, and only shows what could be a program', async () => {
    const fetch = (url: string) => ask(page, cacheFile, { url: site + url, fileName: 'README' })
    expect((await fetch('/text')).path).toMatch(/README\.txt$/)
    expect(await fetch('/text')).toMatchObject({ cached: true })
    expect((await fetch('/program')).path).toMatch(/README\.bin$/)
  })

  // Without a name the stem is 32 hexadecimal digits. The served content is really text, but
  // nameText replaces only .bin, so .png stays. The second request leaves the name out entirely
  // and still finds the copy by trying the picture endings.
  it('takes the type of a picture from the reply', async () => {
    const url = `${site}/picture`
    expect((await ask(page, cacheFile, { url, fileName: '' })).path).toMatch(/[0-9a-f]{32}\.png$/)
    expect(await ask(page, cacheFile, { url })).toMatchObject({ cached: true })
  })

  it.each([
    ['/missing', 'HTTP请求失败，状态码: 404'],
    ['/empty', '下载的文件大小为0，可能是下载失败'],
    ['/broken', '网络连接中断，请检查网络后重试'],
  ])('leaves nothing behind after %s', async (url, error) => {
    // Earlier tests have left files, so the comparison is with the state before. Only files count,
    // not a folder that was made for the download.
    const before = filesIn(folders.userData)
    expect(await ask(page, cacheFile, { url: site + url, fileName: 'a.pdf' })).toMatchObject({
      success: false,
      error,
    })
    // Covers the temporary files too: their names end in .part and would show up in the list.
    expect(filesIn(folders.userData)).toEqual(before)
  })

  // The empty address is turned away by the cache itself, the other by the check of its protocol,
  // before a file is looked for or a download starts.
  it('takes web addresses only', async () => {
    const answers = await Promise.all(['', 'file:///etc/passwd'].map((url) => ask(page, cacheFile, { url })))
    expect(answers.map(({ success, message }) => [success, message])).toEqual([
      [false, '无效的URL参数'],
      [false, 'URL协议不支持，仅支持http://和https://'],
    ])
  })
})

describe('saving and opening', () => {
  // Slashes become underscores and the dots in front are dropped, so the name can't lead out of
  // the folder. The second save starts after the first has ended and finds its name taken, hence "
  // (1)".
  it('saves into the download folder under a free name, whatever the name says', async () => {
    const save = () => ask(page, saveFile, { url: `${site}/a`, fileName: '../../.ssh/报表.xlsx' })
    const paths = [(await save()).filePath, (await save()).filePath]
    expect(paths).toEqual([
      join(downloadFolder(), '_.._.ssh_报表.xlsx'),
      join(downloadFolder(), '_.._.ssh_报表 (1).xlsx'),
    ])
    // The last report has all 13 bytes of "content of /a".
    expect(page.heard(fileProgress).at(-1)).toMatchObject({ url: `${site}/a`, received: 13 })
  })

  it('saves what a page has made without a question, and says what to do when the disk refuses', async () => {
    // Set to show that content from a data address is saved without a dialog even when the person
    // wants to be asked.
    settings.set('settings.askSaveLocation', true)
    const save = () => ask(page, saveFile, { url: 'data:text/plain;base64,5L2g5aW9', fileName: '二维码.png' })
    const { filePath } = await save()
    expect([filePath, readFileSync(filePath!, 'utf8')]).toEqual([
      join(folders.downloads, '二维码.png'),
      '你好',
    ])
    // The message depends on the error's code, so fetch can raise it in place of the disk;
    // download passes it on as it is, since its timer hasn't run out.
    vi.spyOn(globalThis, 'fetch').mockRejectedValue(Object.assign(new Error('x'), { code: 'ENOSPC' }))
    expect(await save()).toMatchObject({ success: false, message: '磁盘空间不足，请清理后重试' })
  })

  it('saves without asking only where the person himself pointed', async () => {
    const folder = join(folders.downloads, 'mine')
    settings.set('settings.fileSavePath', folder)
    const save = () => ask(page, saveFile, { url: `${site}/a`, fileName: 'a.txt' })
    // Asking is switched off here, so the dialog appears only because the page named a folder that
    // the person hasn't picked. Cancelling it must not create that folder.
    dialog.showSaveDialog.mockResolvedValue({ canceled: true, filePath: '' })
    expect(await save()).toMatchObject({ success: false, cancelled: true })
    expect(existsSync(folder)).toBe(false)

    // Picking the folder in the system's dialog puts it on the list that maySaveInto consults;
    // naming it in a setting doesn't.
    dialog.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [folder] })
    expect(await ask(page, chooseFolderRequest, {})).toEqual({ success: true, path: folder })
    expect(await save()).toMatchObject({ success: true, filePath: join(folder, 'a.txt') })
    // Once in the whole test: for the save before the choice, not for the one after it.
    expect(dialog.showSaveDialog).toHaveBeenCalledOnce()
  })

  it('asks beginning in his folder, also before anything was saved there', async () => {
    settings.set('settings.askSaveLocation', true)
    rmSync(downloadFolder(), { recursive: true, force: true })
    // Cancels unless the folder exists at the moment the dialog opens, so a successful save proves
    // that it was created beforehand.
    dialog.showSaveDialog.mockImplementation(async () => ({
      canceled: !existsSync(downloadFolder()),
      filePath: join(folders.downloads, 'there.txt'),
    }))
    expect(await ask(page, saveFile, { url: `${site}/a`, fileName: 'a.txt' })).toMatchObject({
      success: true,
    })
  })

  it('opens a document and shows a program in its folder', async () => {
    const open = (fileName: string) =>
      ask(page, openFile, { url: `${site}/a`, fileName, protectOriginal: true })
    const document = await open('说明.docx')
    expect(document).toMatchObject({ success: true, size: 13 })
    expect(shell.openPath).toHaveBeenCalledExactlyOnceWith(document.filePath)
    // The mask covers the write permission of owner, group and others; none may be set.
    expect(statSync(document.filePath!).mode & 0o222).toBe(0)

    // The last ending counts, not the .pdf before it. openPath still has its single call from the
    // document, so the program was shown in its folder but not started.
    const program = await open('发票.pdf.exe')
    expect(shell.openPath).toHaveBeenCalledOnce()
    expect(shell.showItemInFolder).toHaveBeenCalledExactlyOnceWith(program.filePath)
  })

  it('opens local files only', async () => {
    const file = join(folders.userData, '图 1.png')
    writeFileSync(file, 'x')
    const open = (localPath: string) => ask(page, openLocalFile, { localPath })
    expect(await open(`local://${file}`)).toMatchObject({ success: true })
    // A folder exists but isn't a file, and a web address isn't local; both are refused before
    // openPath, which the count of calls below confirms.
    expect(await open(folders.userData)).toMatchObject({ success: false })
    expect(await open('https://example.com')).toMatchObject({ success: false })
    expect(shell.openPath).toHaveBeenCalledExactlyOnceWith(file)
    // openPath doesn't throw when nothing can open the file but resolves to a text, which has to
    // arrive as the error.
    shell.openPath.mockResolvedValueOnce('no program')
    expect(await open(file)).toMatchObject({ success: false, error: 'no program' })
  })
})

it('reads files, and says when there is none', async () => {
  const path = join(folders.userData, 'a b.gif')
  writeFileSync(path, 'x')
  expect(await ask(page, readFile, { path: `local://${path}` })).toEqual({
    success: true,
    content: 'eA==',
    size: 1,
    path,
  })
  // The error repeats the path asked for, so that the person can see which file is missing.
  expect(await ask(page, readFile, { path: '/no/file' })).toMatchObject({
    success: false,
    error: '文件不存在: /no/file',
  })
})

it('passes files through the clipboard', async () => {
  const [full, empty] = ['full.pdf', 'empty.pdf'].map((name) => join(folders.userData, name)) as [
    string,
    string,
  ]
  writeFileSync(full, 'x')
  writeFileSync(empty, '')
  // Four entries, of which one comes through: the empty file, the folder and the missing path are
  // dropped without an error.
  clipboard.readFiles.mockResolvedValue([full, empty, folders.userData, '/no/file'])
  const { files } = await ask(page, clipboardFiles)
  expect(files).toMatchObject([
    { name: 'full.pdf', path: full, type: 'application/pdf', size: 1, content: 'eA==' },
  ])

  expect(await ask(page, copyFiles, { filePath: full })).toEqual({ success: true })
  expect(clipboard.writeFiles).toHaveBeenCalledExactlyOnceWith([full])
  expect(await ask(page, copyFiles, { filePath: '/no/file' })).toMatchObject({ success: false })
  // The clipboard can refuse by answering false, without throwing; that must not pass for success.
  clipboard.writeFiles.mockResolvedValueOnce(false)
  const refused = await ask(page, copyFiles, { filePath: full })
  expect(refused).toMatchObject({ success: false, error: '复制失败，请尝试另存为' })
})
