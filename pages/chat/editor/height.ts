import { computed, ref } from 'vue'
import { secureStorage } from '@/core/storage.ts'

const KEY = 'chat.messageInputHeight'
const LEAST = 60
const USUAL = 120

const most = () => Math.max(LEAST, innerHeight - 270)
function stored() {
  const height = Number(secureStorage.get(KEY))
  return height >= LEAST ? height : USUAL
}

/** How high the input is: as the person dragged it, or nearly the whole window while it is expanded. */
export function useInputHeight() {
  const height = ref(stored())
  const expanded = ref(false)

  /** Follows the pointer, which the bar keeps until it is released. */
  function drag(event: PointerEvent) {
    if (event.button !== 0) return
    event.preventDefault()
    const bar = event.currentTarget as HTMLElement
    expanded.value = false
    const bottom = Math.min(height.value, most()) + event.clientY
    bar.setPointerCapture(event.pointerId)
    bar.onpointermove = ({ clientY }) =>
      (height.value = Math.round(Math.min(most(), Math.max(LEAST, bottom - clientY))))
    bar.onlostpointercapture = () => {
      bar.onpointermove = null
      secureStorage.set(KEY, height.value)
    }
  }

  return {
    expanded,
    drag,
    style: computed(() => ({
      height: expanded.value
        ? 'calc(100vh - 220px)'
        : `min(${height.value}px, max(${LEAST}px, 100vh - 270px))`,
    })),
  }
}
