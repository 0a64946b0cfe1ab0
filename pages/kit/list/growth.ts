import { onBeforeUnmount, type Ref, watch } from 'vue'

/** How far from the end the next rows are wanted. */
const AHEAD = 200

interface Growing {
  rows: readonly unknown[]
  loading: boolean
  error: string
  more(): unknown
}

/**
 * A list that goes on as it is scrolled, and by itself as long as it doesn't fill its window:
 *
 *     useGrowth(useTemplateRef('scroll'), list)
 *     <div ref="scroll"><section v-for="row in list.rows" …
 */
export function useGrowth(frame: Readonly<Ref<HTMLElement | null>>, list: Growing) {
  function look() {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = frame.value ?? {}
    if (clientHeight && scrollTop + clientHeight > scrollHeight - AHEAD) void list.more()
  }
  // What has failed is asked for again by whoever scrolls on.
  const lookAgain = () => list.error || look()
  const resized = new ResizeObserver(lookAgain)
  watch(
    frame,
    (now, before) => {
      before?.removeEventListener('scroll', look)
      resized.disconnect()
      now?.addEventListener('scroll', look, { passive: true })
      if (now) resized.observe(now)
    },
    { flush: 'post' },
  )
  watch(() => [list.rows, list.loading], lookAgain, { flush: 'post' })
  onBeforeUnmount(() => resized.disconnect())
}
