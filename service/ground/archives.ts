import JSZip from 'jszip'
import { refuse, type UploadedFile } from '../frame.ts'
import type { Files } from '../storage/files.ts'

/** What fits into memory beside everything else. */
const LARGEST = 500 * 1024 * 1024

/**
 * Stored files in one archive, each under a name of its own, which may lie in folders:
 *
 *     return files.made(me, () => packFiles(files, '合同', [{ name: '陈思雨/劳动合同', key }]))
 *
 * A name needs no ending, and one that is taken gets a number.
 */
export async function packFiles(
  files: Files,
  name: string,
  entries: readonly { name: string; key: string }[],
): Promise<UploadedFile> {
  const found = entries
    .flatMap((entry) => files.find(entry.key) ?? [])
    .reduce((sum, { size }) => sum + size, 0)
  if (found > LARGEST) refuse('文件过多，请分批下载')
  const archive = new JSZip()
  for (const entry of entries) {
    const ending = /\.\w{1,8}$/.exec(entry.key)?.[0] ?? ''
    const safe = entry.name.replace(/[\\:*?"<>|]/g, ' ')
    let path = safe + ending
    for (let again = 2; archive.file(path); again++) path = `${safe}${again}${ending}`
    archive.file(path, await files.read(entry.key))
  }
  // Pictures and documents are compressed already.
  const bytes = await archive.generateAsync({ type: 'nodebuffer', compression: 'STORE' })
  return { name: `${name}.zip`, type: 'application/zip', bytes }
}
