// @vitest-environment happy-dom
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInThisContext } from 'node:vm'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'

beforeEach(() => localStorage.clear())
/** A program that has only just begun. */
async function start() {
  // Each start imports the module afresh, so that nothing it holds in memory passes from one
  // program to the next.
  vi.resetModules()
  const { keepStored, restoreStored, writeStored } = await import('./stored.ts')
  const { origin: securityOrigin } = location
  // The name is completed by its ending: 'Added' gives domStorageItemAdded, 'sCleared' gives
  // domStorageItemsCleared.
  const happened = (what: string, params: object = {}, isLocalStorage = true) => {
    const storageId = { isLocalStorage, securityOrigin }
    keepStored({ method: `DOMStorage.domStorageItem${what}`, params: { storageId, ...params } } as never)
  }
  return { happened, restoreStored, writeStored }
}

it('gives back what pages had stored when their browser died, and not what they had removed', async () => {
  const { happened, restoreStored } = await start()
  happened('Added', { key: 'token', newValue: 'secret' })
  happened('sCleared')
  happened('Added', { key: 'draft', newValue: '写到' })
  happened('Updated', { key: 'draft', newValue: '写到一半' })
  // Session storage, which must not turn up in localStorage.
  happened('Added', { key: 'passing', newValue: '1' }, false)
  // This is as far as the browser had come.
  localStorage.setItem('token', 'secret')
  // What comes back is source text for a page, so it runs as a script in the global scope. It has
  // to remove the token too, since the clearing came after it.
  runInThisContext(restoreStored())
  expect({ ...localStorage }).toEqual({ draft: '写到一半' })
})

it('gives it back also to a program that was killed together with its browser, and to no other', async () => {
  vi.useFakeTimers()
  const folder = mkdtempSync(join(tmpdir(), 'velqa-stored-'))
  onTestFinished(() => {
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  })
  const begin = async (wasKilled: boolean) => {
    const program = await start()
    // The file is taken in before the script is made, or the script would lack what the last
    // program left.
    program.writeStored(join(folder, 'stored.json'), wasKilled)
    runInThisContext(program.restoreStored())
    return program
  }
  const { happened } = await begin(true)
  happened('Added', { key: 'draft', newValue: '写到' })
  happened('Updated', { key: 'draft', newValue: '写到一半' })
  // By now the file has to hold the later draft.
  vi.advanceTimersByTime(1000)
  // The order matters: the ordinary start in the middle gets nothing and also has to spoil the
  // file for the killed one after it.
  for (const [wasKilled, draft] of [
    [true, '写到一半'],
    [false, null],
    [true, null],
  ] as const) {
    // With the storage empty, a draft can come only from the file.
    localStorage.clear()
    await begin(wasKilled)
    expect(localStorage.getItem('draft')).toBe(draft)
  }
})

it('counts as lost until pages have it back, also for who starts once more before that', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'velqa-stored-'))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  // What begins as a browser, and ends at once.
  vi.stubEnv('CHROME_PATH', process.execPath)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { startBrowser } = await import('./process.ts')
  const begin = async () => {
    const browser = startBrowser(profile, [])
    await browser.ended
    return browser
  }
  expect((await begin()).followsKilled).toBe(false)
  // endOrphan takes the number after the last dash as the process. No such process uses the
  // profile, so it doesn't wait and renames the link to 'killed'. That the link points nowhere
  // doesn't matter, as only its text is read.
  symlinkSync('here-999999999', join(profile, 'SingletonLock'))
  expect((await begin()).followsKilled).toBe(true)
  // There is no lock this time; the answer comes from the 'killed' link, which stays until
  // restored() removes it.
  const third = await begin()
  expect(third.followsKilled).toBe(true)
  third.restored()
  expect((await begin()).followsKilled).toBe(false)
})
