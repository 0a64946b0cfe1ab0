import { type BoxOptions, choose, toast } from '@/core/message.ts'

/** Asks, and says so when the person would rather not. */
export async function agree(text: string, { ok = '确定', cancel = '取消', ...options }: BoxOptions = {}) {
  const answer = await choose(text, { ...options, ok, cancel })
  if (answer === 'cancel') toast.info('已取消')
  return answer === 'ok'
}
