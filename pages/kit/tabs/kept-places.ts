import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/**
 * Kept pages come back scrolled as they were left, which the browser forgets while they are away. They stand directly in
 * the frame.
 *
 *     useKeptPlaces(useTemplateRef('frame'))
 *     <main ref="frame"><keep-alive>…</keep-alive></main>
 */
export function useKeptPlaces(frame: Readonly<Ref<HTMLElement | null>>) {
  const places = new WeakMap<Element, ScrollToOptions>()
  const note = ({ target }: Event) => {
    const { scrollLeft: left, scrollTop: top } = target as Element
    places.set(target as Element, { left, top })
  }
  const observer = new MutationObserver((changes) => {
    for (const page of changes.flatMap(({ addedNodes }) => [...addedNodes]))
      if (page instanceof Element)
        for (const part of [page, ...page.querySelectorAll('*')])
          if (places.has(part)) part.scrollTo(places.get(part))
  })
  onMounted(() => {
    frame.value!.addEventListener('scroll', note, { capture: true, passive: true })
    observer.observe(frame.value!, { childList: true })
  })
  onBeforeUnmount(() => observer.disconnect())
}
