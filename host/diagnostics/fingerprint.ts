import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Whether the client was installed anew since its last start: its executable moved or changed. The current
 * fingerprint is written for the next start, also over one that can't be read.
 */
export function checkInstallFingerprint(folder: string, execPath: string): boolean {
  const file = join(folder, 'install_fingerprint.json')
  try {
    const current = { execPath, mtimeMs: statSync(execPath).mtimeMs }
    const known = readFingerprint(file)
    const same = known?.execPath === current.execPath && known.mtimeMs === current.mtimeMs
    if (!same) {
      mkdirSync(folder, { recursive: true })
      writeFileSync(file, JSON.stringify(current))
    }
    return known !== undefined && !same
  } catch (error) {
    console.error('安装指纹检查失败:', error)
    return false
  }
}

function readFingerprint(file: string): { execPath?: string; mtimeMs?: number } | undefined {
  try {
    return (JSON.parse(readFileSync(file, 'utf8')) as { execPath?: string } | null) ?? undefined
  } catch {
    return undefined
  }
}
