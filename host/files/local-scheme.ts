import { existsSync } from 'node:fs'
import { protocol } from '../../desktop/index.ts'
import { pathOfLocalUrl } from './local-path.ts'

const FILE_NOT_FOUND = -6

/** Pages show pictures of this machine under `local://` and the file's path. */
export function serveLocalFiles() {
  try {
    protocol.registerFileProtocol('local', ({ url }, reply) => {
      try {
        const path = pathOfLocalUrl(url)
        if (existsSync(path)) return reply({ path })
        console.warn('[local 协议] 文件不存在:', path)
      } catch {
        // An address that can't be decoded is no file either.
      }
      reply({ error: FILE_NOT_FOUND })
    })
  } catch (error) {
    console.error('❌ local 协议注册失败:', error)
  }
}
