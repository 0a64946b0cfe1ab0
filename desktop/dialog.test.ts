/*
 * Checks which file name a save ends with, both through the runtime's own window and through a
 * desktop dialog. The first is replaced by a class that answers with `here.typed`, the second by a
 * shell script named kdialog in a temporary folder, which is all that PATH holds. Whether that
 * script exists decides which way `dialog` goes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { dialog } from './dialog.ts'

interface Listeners {
  taken(folder: string, name: string): boolean
  choose(folder: string, name: string): void
}
/** What somebody types in the runtime's own window, and whether a file of that name is there. */
const here = { typed: '', taken: false }

vi.mock('./browser-window.ts', () => ({}))
vi.mock('./browser/process.ts', () => ({ headless: false }))
vi.mock('./own-window.ts', () => ({
  OwnWindow: class {
    page = { on() {} }
    close() {}
    constructor(_name: string, _place: object, _visible: boolean, { taken, choose }: Listeners) {
      here.taken = taken(folder, here.typed)
      // Choosing has to wait for a later turn: the answer closes the window, and the caller's
      // variable for it is set only once this constructor has returned.
      setTimeout(choose, 0, folder, here.typed)
    }
  },
}))

const folder = mkdtempSync(join(tmpdir(), 'velqa-save-'))
beforeAll(() => void vi.stubEnv('PATH', folder))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/** The desktop's own dialog answers with one name after the other, as somebody types them. */
function desktopWith(...names: string[]) {
  const typed = names.map((name) => join(folder, name)).join('\n')
  writeFileSync(join(folder, 'typed'), `${typed}\n`)
  // The script needs a PATH of its own, as the one it inherits holds only the temporary folder. It
  // prints the first name and removes it from the list, so the next call gets the next one.
  const script = `PATH=/usr/bin:/bin; cd '${folder}'; head -n 1 typed; tail -n +2 typed >rest; mv rest typed`
  writeFileSync(join(folder, 'kdialog'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}
const save = async (proposed: string) =>
  (await dialog.showSaveDialog({ defaultPath: join(folder, proposed) })).filePath

it.each([
  ['花名册.xlsx', '花名册 2027', '花名册 2027.xlsx'],
  ['花名册.xlsx', '花名册.', '花名册.xlsx'],
  ['花名册.xlsx', '报表 v1.2', '报表 v1.2.xlsx'],
  ['花名册.xlsx', '花名册 2027.xlsx', '花名册 2027.xlsx'],
  ['花名册.xlsx', '花名册 2027.XLSX', '花名册 2027.XLSX'],
  ['花名册.xlsx', '花名册 2027.xls', '花名册 2027.xls'],
  ['合影.jpg', '年会.jpeg', '年会.jpeg'],
  ['报表 v1.2', '报表 v1.3', '报表 v1.3'],
])('saves %s, for which somebody types %s, as %s', async (proposed, typed, saved) => {
  here.typed = typed
  expect(await save(proposed)).toBe(join(folder, saved))
  if (process.platform !== 'linux') return
  desktopWith(typed)
  expect(await save(proposed)).toBe(join(folder, saved))
  // Without the script the next case begins with the runtime's own window again.
  rmSync(join(folder, 'kdialog'))
})

it('asks whether to replace the file that has the whole name', async () => {
  writeFileSync(join(folder, '工资.xlsx'), '')
  here.typed = '工资'
  await save('花名册.xlsx')
  expect(here.taken).toBe(true)
  if (process.platform !== 'linux') return
  // "工资" becomes "工资.xlsx", which exists, so the dialog is opened a second time and gets the
  // second name.
  desktopWith('工资', '工资 3月')
  expect(await save('花名册.xlsx')).toBe(join(folder, '工资 3月.xlsx'))
})
