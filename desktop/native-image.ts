import { readFileSync } from 'node:fs'
import { extname } from 'node:path'
import { mediaType } from './media-type.ts'
import type { Size } from './screen.ts'

/** A picture as its bytes, of whatever kind the browser knows; the browser draws and scales it. */
export class NativeImage {
  constructor(
    readonly bytes: Buffer,
    readonly type = 'image/png',
    readonly size?: Partial<Size>,
  ) {}

  isEmpty(): boolean {
    return this.bytes.length === 0
  }
  /** The size that was asked for, else that of the PNG; nothing is known of other kinds. */
  getSize(): Size {
    const png = this.type === 'image/png' && this.bytes.length > 24
    return {
      width: this.size?.width ?? (png ? this.bytes.readUInt32BE(16) : 0),
      height: this.size?.height ?? (png ? this.bytes.readUInt32BE(20) : 0),
    }
  }
  resize(size: Partial<Size>): NativeImage {
    return new NativeImage(this.bytes, this.type, size)
  }
  toPNG(): Buffer {
    return this.bytes
  }
  toDataURL(): string {
    return this.isEmpty() ? '' : `data:${this.type};base64,${this.bytes.toString('base64')}`
  }
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (buffer: Buffer) => new NativeImage(buffer),
  createFromPath(path: string): NativeImage {
    try {
      return new NativeImage(readFileSync(path), mediaType(extname(path)))
    } catch {
      return nativeImage.createEmpty()
    }
  },
  createFromDataURL(url: string): NativeImage {
    const [, type, base64, data = ''] = /^data:([^;,]*)[^,]*?(;base64)?,(.*)$/s.exec(url) ?? []
    return new NativeImage(base64 ? Buffer.from(data, 'base64') : Buffer.from(decodeURIComponent(data)), type)
  },
}

/** Programs may name a picture by its path as well. */
export const imageOf = (image: NativeImage | string | undefined): NativeImage =>
  typeof image === 'string' ? nativeImage.createFromPath(image) : (image ?? nativeImage.createEmpty())
