import { pending } from './pending.ts'
import type { Size } from './screen.ts'

/** A picture as its bytes; it is drawn, and scaled, by the browser. */
export interface NativeImage {
  isEmpty(): boolean
  getSize(): Size
  resize(size: Partial<Size>): NativeImage
  toPNG(): Buffer
  toDataURL(): string
}

export const nativeImage = {
  createEmpty: (): NativeImage => pending(),
  createFromPath: (_path: string): NativeImage => pending(),
  createFromBuffer: (_buffer: Buffer): NativeImage => pending(),
  createFromDataURL: (_url: string): NativeImage => pending(),
}
