/** How Node.js says that a line can't be had, or has broken. */
const LINE = /^(fetch failed|terminated)$/

/** What the disk refuses, and what the person can do. */
const disk: Record<string, string> = {
  ENOSPC: '磁盘空间不足，请清理后重试',
  EDQUOT: '磁盘空间不足，请清理后重试',
  EACCES: '没有该位置的访问权限，请选择其他位置',
  EPERM: '没有该位置的访问权限，请选择其他位置',
  EROFS: '该位置不能写入，请选择其他位置',
  ENOENT: '文件或文件夹不存在',
}

export function message(error: unknown) {
  if (error instanceof TypeError && LINE.test(error.message)) return '网络连接中断，请检查网络后重试'
  const reason = disk[(error as NodeJS.ErrnoException | null)?.code ?? '']
  if (reason) return reason
  return error instanceof Error ? error.message : String(error)
}

/** Some pages look for the text in one field, some in the other. */
interface Outcome {
  success: boolean
  error?: string
  message?: string
}

/** What a page gets for a request that may fail: the result's fields, or why there are none. Never rejects. */
export async function answer<T extends object>(work: () => T | Promise<T>): Promise<Outcome & Partial<T>> {
  try {
    return { success: true, ...(await work()) }
  } catch (error) {
    return { success: false, error: message(error), message: message(error) } as Outcome & Partial<T>
  }
}
