import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { app, dialog, type BrowserWindow } from '../../desktop/index.ts'

/**
 * Where files may be saved without asking: the download folder, and folders that the person picked in the
 * system's own dialog. A page can name any folder as its setting; that alone opens none.
 */
const register = () => join(app.getPath('userData'), 'chosen-folders.json')

export const downloadFolder = () => join(app.getPath('downloads'), 'velq_downloads')

function chosenFolders(): string[] {
  try {
    const folders: unknown = JSON.parse(readFileSync(register(), 'utf8'))
    return Array.isArray(folders) ? folders.map(String) : []
  } catch {
    return []
  }
}

export const maySaveInto = (folder: string) =>
  [downloadFolder(), ...chosenFolders()].includes(resolve(folder))

export async function chooseFolder(window: BrowserWindow, title?: string, defaultPath?: string) {
  const { canceled, filePaths } = await dialog.showOpenDialog(window, {
    title,
    defaultPath,
    properties: ['openDirectory', 'createDirectory'],
  })
  const [folder] = filePaths
  if (canceled || !folder) return undefined
  await writeFile(register(), JSON.stringify([...new Set([...chosenFolders(), resolve(folder)])]))
  return folder
}
