import { computed, type ComputedRef, onBeforeUnmount, onMounted, type Ref, shallowRef } from 'vue'

/** From the first to behind the last. */
export type DrawnStretch = readonly [from: number, to: number]
export const cutOut = <T>(all: readonly T[], [from, to]: DrawnStretch) => all.slice(from, to)
/** The same, each with its place, and also the one that is `held`, wherever that is. */
export function cutOutWith<T>(all: readonly T[], [from, to]: DrawnStretch, held: number) {
  const places = Array.from({ length: to - from }, (_, index) => from + index)
  if (held < from) places.unshift(held)
  else if (held >= to) places.push(held)
  return places.filter((at) => at in all).map((at) => ({ one: all[at]!, at }))
}

/** More than can be seen, so that scrolling a little draws nothing anew. */
const MORE = 3

/**
 * What can be seen of a table that is larger than its frame, so that nothing else is drawn.
 *
 *     const { view, look, held } = useView(useTemplateRef('frame'))
 *     const rows = reach(() => ({ from: view.value.top, length: view.value.height, size: ROW, count: all.length }))
 *     <div ref="frame" @scroll.passive="look">
 *       <div v-for="{ one, at } in cutOutWith(all, rows, held.row)" :aria-rowindex="at + 2">
 */
export function useView(frame: Readonly<Ref<HTMLElement | null>>) {
  const view = shallowRef({ left: 0, top: 0, width: 1200, height: 600 })
  function look() {
    const { scrollLeft: left, scrollTop: top, clientWidth: width, clientHeight: height } = frame.value!
    view.value = { left, top, width, height }
  }
  const resized = new ResizeObserver(() => frame.value?.clientWidth && look())
  /** Where the keyboard was last, below the heading. It is lost when its place is no longer drawn. */
  const held = shallowRef({ row: -1, column: -1 })
  function hold({ target }: FocusEvent) {
    const placeOf = (attribute: string) =>
      Number((target as Element).closest(`[${attribute}]`)?.getAttribute(attribute))
    held.value = { row: placeOf('aria-rowindex') - 2, column: placeOf('aria-colindex') - 1 }
  }
  onMounted(() => {
    resized.observe(frame.value!)
    frame.value!.addEventListener('focusin', hold)
  })
  onBeforeUnmount(() => resized.disconnect())
  return { view, look, held }
}

/** Which of several things in a row are in view. It stays the same until others come into view. */
export function reach(
  look: () => {
    from: number
    length: number
    /** That of each, or where each begins if they differ. */
    size: number | readonly number[]
    count: number
  },
): ComputedRef<DrawnStretch> {
  return computed<DrawnStretch>((before) => {
    const { from, length, size, count } = look()
    const at = (offset: number) =>
      typeof size === 'number' ? Math.floor(offset / size) : size.findLastIndex((start) => start <= offset)
    const step = (offset: number) => Math.floor(at(offset) / MORE) * MORE
    const now: DrawnStretch = [
      Math.min(Math.max(step(from) - MORE, 0), count),
      Math.min(step(from + length) + 2 * MORE, count),
    ]
    return before && before[0] === now[0] && before[1] === now[1] ? before : now
  })
}
