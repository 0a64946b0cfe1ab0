/** How Node.js says that a line can't be had, or has broken. */
const LINE = /^(fetch failed|terminated)$/

export function message(error: unknown) {
  if (error instanceof TypeError && LINE.test(error.message)) return '网络连接中断，请检查网络后重试'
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
