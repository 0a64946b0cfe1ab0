import { pending } from './pending.ts'

export const shell = {
  /** Opens a file or folder with the system's program for it. The answer is empty, or says what went wrong. */
  openPath: (_path: string): Promise<string> => pending(),
  openExternal: (_url: string): Promise<void> => pending(),
  showItemInFolder: (_path: string): void => pending(),
}
