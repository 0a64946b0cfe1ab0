import type { BrowserWindow } from './browser-window.ts'
import { pending } from './pending.ts'

export interface OpenDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  properties?: ('openDirectory' | 'createDirectory')[]
}
export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
}
type Open = { canceled: boolean; filePaths: string[] }
type Save = { canceled: boolean; filePath: string }

/** Folder choice and "save as", by the system's own dialog where there is one. */
class Dialog {
  showOpenDialog(options: OpenDialogOptions): Promise<Open>
  showOpenDialog(window: BrowserWindow, options: OpenDialogOptions): Promise<Open>
  showOpenDialog(..._args: unknown[]): Promise<Open> {
    return pending()
  }
  showSaveDialog(options: SaveDialogOptions): Promise<Save>
  showSaveDialog(window: BrowserWindow, options: SaveDialogOptions): Promise<Save>
  showSaveDialog(..._args: unknown[]): Promise<Save> {
    return pending()
  }
}

export const dialog = new Dialog()
