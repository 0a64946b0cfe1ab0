/*
 * Turns a capture of the screens into a PNG image. The points come from the window manager module,
 * `toPng` reorders and compresses them, and `part` wraps each piece in the form PNG asks for.
 * Without a capture the list of sources is empty.
 */
import { promisify } from 'node:util'
import { crc32, deflate } from 'node:zlib'
import { captureScreens, type Pixels } from './browser/window-manager.ts'
import { NativeImage } from './native-image.ts'

export const desktopCapturer = {
  /** The screens, side by side in one picture as they stand; none where they can't be seen. */
  async getSources(_options: { types: ['screen'] }): Promise<{ thumbnail: NativeImage }[]> {
    const pixels = await captureScreens()
    return pixels ? [{ thumbnail: new NativeImage(await toPng(pixels)) }] : []
  },
}

/** Without any prediction: quick to write, and read only once. */
async function toPng({ width, height, data }: Pixels): Promise<Buffer> {
  // One byte for the filter, then three for each point: 7 bytes for a width of 2. The zeros of
  // `alloc` already say "no filter".
  const line = 1 + width * 3
  const lines = Buffer.alloc(line * height)
  for (let y = 0, from = 0; y < height; y++)
    for (let x = 0, to = y * line + 1; x < width; x++, from += 4, to += 3) {
      // Blue comes first in the source and red in PNG; the fourth byte is dropped.
      lines[to] = data[from + 2]!
      lines[to + 1] = data[from + 1]!
      lines[to + 2] = data[from]!
    }
  const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  const packed = await promisify(deflate)(lines, { level: 1 })
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    part('IHDR', head),
    part('IDAT', packed),
    part('IEND'),
  ])
}

function part(name: string, data = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(name), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length, 0)
  body.copy(whole, 4)
  // The checksum covers name and data but not the length before them.
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}
