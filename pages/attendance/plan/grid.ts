import { onBeforeUnmount, type ShallowRef } from 'vue'

export const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))

/** Where the arrow keys lead on a grid. */
export const ARROWS: Record<string, readonly [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** So near to an edge a drag takes the grid along, and so far in each picture; in pixels. */
const EDGE = 28
const STEP = 12

export type Pointed = Pick<MouseEvent, 'clientX' | 'clientY'>

/** Only towards where the drag goes: one that begins beside an edge stays there. */
function pull(at: number, began: number, from: number, to: number) {
  if (at < began && at < from + EDGE) return -STEP
  return at > began && at > to - EDGE ? STEP : 0
}

/**
 * A drag over a grid, which goes on below the pointer near its edges. `touch` hears where the pointer is, at most once for
 * each picture.
 */
export function useDrag(
  grid: Readonly<ShallowRef<HTMLElement | null>>,
  touch: (at: Pointed) => void,
  /** What stands still at its edges, and `least`, which it isn't scrolled below. */
  still: () => { left: number; top: number; right?: number; least?: number },
) {
  let began: Pointed | undefined
  let pointer: Pointed
  let frameId = 0
  function follow() {
    frameId = 0
    if (!began) return
    touch(pointer)
    const { left, top, right = 0, least = 0 } = still()
    const frame = grid.value!
    const box = frame.getBoundingClientRect()
    const across = pull(pointer.clientX, began.clientX, box.left + left, box.right - right)
    const by = {
      left: Math.max(across, Math.min(0, least - frame.scrollLeft)),
      top: pull(pointer.clientY, began.clientY, box.top + top, box.bottom),
    }
    if (!by.left && !by.top) return
    frame.scrollBy(by)
    frameId = requestAnimationFrame(follow)
  }
  function end() {
    began = undefined
    cancelAnimationFrame(frameId)
    frameId = 0
  }
  onBeforeUnmount(end)
  return {
    begin: (at: Pointed) => void (began = pointer = at),
    move(at: Pointed) {
      pointer = at
      frameId ||= requestAnimationFrame(follow)
    },
    end,
  }
}
