/*
 * Asks for a folder or for a file to save, and gives back its path. Both public methods first find
 * a folder that exists, then `ask` picks kdialog, zenity or the runtime's own window, in this
 * order. Whichever it is, a path means a choice and `undefined` means that nothing was chosen. For
 * a save, the proposed ending is added to a name that lacks one, which can lead to a file nobody
 * was asked about, and so to a second question.
 */
import { execFile } from 'node:child_process'
import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, delimiter, dirname, extname, join, resolve } from 'node:path'
import { existsSync } from 'node:fs'
import { BrowserWindow } from './browser-window.ts'
import { headless } from './browser/process.ts'
import type { FolderChoice, Folder } from './dialogs/choice.ts'
import { mediaType } from './media-type.ts'
import { OwnWindow } from './own-window.ts'
import { screen } from './screen.ts'

export interface OpenDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  /** Only folders can be chosen: pages have the browser's own dialog for files. */
  properties?: ('openDirectory' | 'createDirectory')[]
}
export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
}
type OpenResult = { canceled: boolean; filePaths: string[] }
type SaveResult = { canceled: boolean; filePath: string }
/**
 * The options stand last in both forms, so `at(-1)` finds them with or without a window.
 */
type Call<O> = [BrowserWindow | undefined, O] | [O]

/** Folder choice and "save as": the desktop's own dialog where it has one, else a window of the runtime. */
export const dialog = {
  async showOpenDialog(...call: Call<OpenDialogOptions>): Promise<OpenResult> {
    const { title = '选择文件夹', defaultPath, buttonLabel = '选择' } = call.at(-1) as OpenDialogOptions
    const folder = await existingFolder(defaultPath)
    const path = await ask({ title, button: buttonLabel, folder })
    return { canceled: !path, filePaths: path ? [path] : [] }
  },

  async showSaveDialog(...call: Call<SaveDialogOptions>): Promise<SaveResult> {
    const { title = '另存为', defaultPath = '', buttonLabel = '保存' } = call.at(-1) as SaveDialogOptions
    const folder = await existingFolder(dirname(resolve(homedir(), defaultPath)))
    const path = await ask({ title, button: buttonLabel, folder, fileName: basename(defaultPath) })
    // After a cancel this is an empty string, for which no file is found, so nothing is asked
    // again. A path from the runtime's own window already has its ending and stays as it is.
    const filePath = withEnding(path ?? '', defaultPath)
    // The desktop's own dialog has only asked whether to replace what was typed.
    if (filePath !== path && existsSync(filePath))
      return dialog.showSaveDialog({ title, defaultPath: filePath, buttonLabel })
    return { canceled: !path, filePath }
  },
}

/** Beside those of media, the endings that people know. What else stands behind a point is part of a name: "报表 v1.2". */
const DOCUMENT = /\.(docx?|wps|xls[xm]?|et|csv|pptx?|dps|zip|rar|7z)$/i

/** A name without an ending of its own keeps the one that was proposed. */
function withEnding(name: string, proposed = '') {
  const ending = extname(proposed)
  const hasOwn =
    name.toLowerCase().endsWith(ending.toLowerCase()) ||
    DOCUMENT.test(name) ||
    mediaType(extname(name)) !== mediaType('')
  // An ending counts only with a letter in it: the ".2" of "报表 v1.2" isn't added to other names. A
  // point at the end is dropped first, so "花名册." becomes "花名册.xlsx" and not "花名册..xlsx".
  return !name || hasOwn || !/[a-z]/i.test(ending) ? name : name.replace(/\.$/, '') + ending
}

/**
 * Climbs until it meets a folder that exists; a file on the way doesn't count. The root is its own
 * parent, which ends the climb.
 */
async function existingFolder(path = homedir()): Promise<string> {
  const isFolder = await stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  )
  return isFolder || path === dirname(path) ? path : existingFolder(dirname(path))
}

function ask(choice: FolderChoice): Promise<string | undefined> {
  const has = (command: string) =>
    !headless && (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, command)))
  // Without a file name the path gets a slash at its end, "/home/li/", and so stands for the
  // folder itself.
  const start = join(choice.folder, choice.fileName ?? '/')
  // Compared with `undefined` because an empty proposed name still means saving.
  const saves = choice.fileName !== undefined
  if (has('kdialog'))
    return run('kdialog', [
      '--title',
      choice.title,
      saves ? '--getsavefilename' : '--getexistingdirectory',
      start,
    ])
  if (has('zenity'))
    return run('zenity', [
      '--file-selection',
      `--title=${choice.title}`,
      `--filename=${start}`,
      ...(saves ? ['--save', '--confirm-overwrite'] : ['--directory']),
    ])
  return askHere(choice)
}

/**
 * The error is passed over on purpose of the result: a dialog that was cancelled or couldn't start
 * prints no path, and that gives `undefined`.
 */
const run = (command: string, args: string[]) =>
  new Promise<string | undefined>((done) =>
    execFile(command, args, (_error, output) => done(output.trim() || undefined)),
  )

function askHere(choice: FolderChoice): Promise<string | undefined> {
  const { workArea } = screen.getPrimaryDisplay()
  const [width, height] = [520, 440]
  // Centred in the work area: one of 1920 by 1040 at 0, 0 puts the window at 700, 300.
  const place = {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 2),
    width,
    height,
  }
  // Used by `taken` and `choose` alike, so the question about replacing concerns the very file
  // that will be returned. For a folder there is no proposed name, and nothing is added.
  const fileAt = (folder: string, name: string) => resolve(folder, withEnding(name, choice.fileName))
  return new Promise((done) => {
    // The promise settles before the window closes, so a "gone" that follows can't change the
    // answer.
    const answer = (path?: string) => {
      done(path)
      void window.close()
    }
    const window = new OwnWindow('dialog', place, true, {
      choice: () => choice,
      list,
      taken: (folder: string, name: string) => existsSync(fileAt(folder, name)),
      choose: (folder: string, name: string) => answer(fileAt(folder, name)),
      cancel: () => answer(),
    })
    window.page.on('gone', () => done(undefined))
    window.page.on('close-asked', () => answer())
  })
}

/**
 * Gives `undefined` for a folder that can't be read. Names that begin with a point are left out,
 * and so are links, even those to folders. An empty `parent` marks the root.
 */
async function list(path: string): Promise<Folder | undefined> {
  try {
    const folder = resolve(path)
    const entries = await readdir(folder, { withFileTypes: true })
    const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    const parent = dirname(folder)
    return {
      path: folder,
      parent: parent === folder ? '' : parent,
      folders: folders.map((entry) => entry.name).sort((left, right) => left.localeCompare(right)),
    }
  } catch {
    return undefined
  }
}
