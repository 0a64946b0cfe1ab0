import { toast } from '@/core/message.ts'

const PAUSE = 800
const MANY = 5
const SILENCE = 2_000

/** Of clicks that follow each other quickly only the first counts; whoever goes on hears why nothing happens. */
export function takeClicks() {
  let taken = -Infinity
  let warned = -Infinity
  let dropped = 0
  return () => {
    const now = performance.now()
    if (now - taken >= PAUSE) {
      taken = now
      dropped = 0
      return true
    }
    if (++dropped >= MANY && now - warned >= SILENCE) {
      warned = now
      toast.warning('点击次数过于频繁 请稍后再试')
    }
    return false
  }
}
