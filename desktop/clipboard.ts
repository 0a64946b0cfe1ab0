import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { NativeImage } from './native-image.ts'

const URIS = 'text/uri-list'
const TEXT = 'text/plain'
const PNG = 'image/png'

/** The desktop's own programs for its clipboard. Without one, what we copy can be pasted only by ourselves. */
const wayland = Boolean(process.env.WAYLAND_DISPLAY)
const tools = wayland
  ? { read: ['wl-paste', '--no-newline', '--type'], write: ['wl-copy', '--type'] }
  : {
      read: ['xclip', '-selection', 'clipboard', '-out', '-target'],
      write: ['xclip', '-selection', 'clipboard', '-in', '-target'],
    }
const available =
  (wayland || Boolean(process.env.DISPLAY)) &&
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, tools.read[0]!)))

let own: { type: string; data: Buffer } = { type: TEXT, data: Buffer.alloc(0) }

function run([command, ...args]: string[], type: string, input?: Buffer): Promise<Buffer | undefined> {
  return new Promise((resolve) => {
    // A writer lives on, holding what was copied, so only a reader's output is awaited.
    const child = spawn(command!, [...args, type], {
      detached: Boolean(input),
      stdio: ['pipe', input ? 'ignore' : 'pipe', 'ignore'],
    })
    const output: Buffer[] = []
    child.stdout?.on('data', (data: Buffer) => output.push(data))
    child.on('error', () => resolve(undefined))
    child.on('close', (code) => resolve(code === 0 ? Buffer.concat(output) : undefined))
    child.stdin!.on('error', () => {})
    child.stdin!.end(input)
  })
}

async function read(type: string): Promise<Buffer> {
  if (available) return (await run(tools.read, type)) ?? Buffer.alloc(0)
  return own.type === type ? own.data : Buffer.alloc(0)
}
/** False when other programs can't paste it. */
async function write(type: string, data: Buffer): Promise<boolean> {
  own = { type, data }
  return available && Boolean(await run(tools.write, type, data))
}

/** Asynchronous, unlike elsewhere: the clipboard belongs to another program that has to be asked. */
export const clipboard = {
  readText: async () => (await read(TEXT)).toString(),
  writeText: (text: string) => write(TEXT, Buffer.from(text)),
  readImage: async () => new NativeImage(await read(PNG)),
  writeImage: (image: NativeImage) => write(PNG, image.toPNG()),
  /** Full paths of the copied files. */
  readFiles: async () =>
    (await read(URIS))
      .toString()
      .split(/\r?\n/)
      .filter((line) => line.startsWith('file:'))
      .map((line) => fileURLToPath(line)),
  writeFiles: (paths: string[]) =>
    write(URIS, Buffer.from(paths.map((path) => `${pathToFileURL(path).href}\r\n`).join(''))),
}
