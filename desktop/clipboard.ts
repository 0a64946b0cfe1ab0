import type { NativeImage } from './native-image.ts'
import { pending } from './pending.ts'

/** Asynchronous, unlike elsewhere: the clipboard belongs to another program that has to be asked. */
export const clipboard = {
  readText: (): Promise<string> => pending(),
  writeText: (_text: string): Promise<void> => pending(),
  readImage: (): Promise<NativeImage> => pending(),
  writeImage: (_image: NativeImage): Promise<void> => pending(),
  /** Full paths of the copied files. */
  readFiles: (): Promise<string[]> => pending(),
  writeFiles: (_paths: string[]): Promise<void> => pending(),
}
