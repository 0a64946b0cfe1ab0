import { onBeforeUnmount, onMounted, type Ref, watch } from 'vue'

const CHOSEN = ':scope > :is([aria-selected=true], :has([aria-selected=true]))'

/**
 * A row of tabs that may be longer than its place: the chosen one comes into view whole, and the wheel moves the others in.
 *
 *     const roll = useStrip(useTemplateRef('strip'), () => chosen.value)
 *     <div ref="strip" role="tablist" @wheel="roll">
 */
export function useStrip(strip: Readonly<Ref<HTMLElement | null>>, chosen: () => unknown) {
  const reveal = () =>
    strip.value?.querySelector(CHOSEN)?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const resized = new ResizeObserver(reveal)
  onMounted(() => resized.observe(strip.value!))
  onBeforeUnmount(() => resized.disconnect())
  watch(chosen, reveal, { flush: 'post' })
  return ({ deltaX, deltaY }: WheelEvent) => strip.value?.scrollBy({ left: deltaX + deltaY })
}
