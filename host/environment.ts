import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { message } from './answer.ts'
import { clientFolder } from './places.ts'

/** Pages come from the local page server, and every window opens with developer tools. */
export const developing = process.argv.includes('--dev')

/** `KEY = value` lines; a line without a key is skipped, quotes stay. */
export function parseEnvironment(text: string): [key: string, value: string][] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => !line.startsWith('#') && line.indexOf('=') > 0)
    .map((line) => {
      const at = line.indexOf('=')
      return [line.slice(0, at).trim(), line.slice(at + 1).trim()]
    })
}

/** Reads `.env.<environment>` beside the client. What the process inherited wins. */
export function loadEnvironment(folder = clientFolder, environment = process.env) {
  try {
    const file = join(folder, `.env.${environment.VELQA_ENV || 'production'}`)
    if (!existsSync(file)) return
    for (const [key, value] of parseEnvironment(readFileSync(file, 'utf8'))) environment[key] ||= value
  } catch (error) {
    console.error('加载 .env 失败:', message(error))
  }
}

export interface BuildInfo {
  buildId?: string
  buildVersion?: string
  buildDate?: string
  /** Which releases the build gets: production, staging or development. */
  buildEnvironment?: string
  buildSuffix?: string
  /** Where updates are announced, unless a setting says otherwise. */
  updateServer?: string
}

/** What the build wrote about itself; nothing in a run from source. */
export function readBuildInfo(folder = clientFolder): BuildInfo {
  try {
    const file = join(folder, 'host/build-info.json')
    return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as BuildInfo) : {}
  } catch (error) {
    console.error('读取 build-info.json 失败，使用默认 buildId:', message(error))
    return {}
  }
}
