/*
 * Gives a column a reactive width that follows a pointer drag and stays between 150 and 500.
 */
import { ref } from 'vue'

const LEAST = 150
const MOST = 500

/** The width of a column that a person can drag, within sensible bounds. */
export function useWidth(start: number) {
  const width = ref(start)
  function drag(event: PointerEvent) {
    const handle = event.currentTarget as HTMLElement
    // Constant for one drag: a 200 wide column grabbed at x 300 gives -100, so x 350 makes 250.
    const from = width.value - event.clientX
    handle.setPointerCapture(event.pointerId)
    const move = ({ clientX }: PointerEvent) =>
      void (width.value = Math.min(MOST, Math.max(LEAST, from + clientX)))
    handle.addEventListener('pointermove', move)
    handle.addEventListener('lostpointercapture', () => handle.removeEventListener('pointermove', move), {
      once: true,
    })
  }
  return { width, drag }
}
