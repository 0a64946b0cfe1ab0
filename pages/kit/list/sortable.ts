import type Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/**
 * Lets a person put a list into his own order: by dragging, or with the arrow keys while Alt is held. `place` is the
 * element whose children are the entries, marked with `data-sorted`; others stay where they are.
 *
 *     const place = useTemplateRef('place')
 *     useSortable(place, (from, to) => list.splice(to, 0, ...list.splice(from, 1)))
 */
export function useSortable(
  place: Readonly<Ref<HTMLElement | null>>,
  move: (from: number, to: number) => unknown,
) {
  let sortable: Sortable | undefined
  let gone = false
  let next: Node | null = null
  const entries = () => [...(place.value?.querySelectorAll<HTMLElement>(':scope > [data-sorted]') ?? [])]

  function step(event: KeyboardEvent) {
    const by = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key]
    const from = entries().findIndex((entry) => entry.contains(event.target as Node))
    if (!event.altKey || !by || from < 0) return
    event.preventDefault()
    if (entries()[from + by]) move(from, from + by)
  }

  onMounted(async () => {
    place.value?.addEventListener('keydown', step)
    const { default: Sortable } = await import('sortablejs')
    if (gone || !place.value) return
    sortable = Sortable.create(place.value, {
      draggable: '[data-sorted]',
      animation: 150,
      onStart: ({ item }) => void (next = item.nextSibling),
      onEnd({ item, from, oldDraggableIndex = 0, newDraggableIndex = 0 }) {
        // The page draws the list itself, so the entry goes back to where it was.
        from.insertBefore(item, next)
        if (oldDraggableIndex !== newDraggableIndex) move(oldDraggableIndex, newDraggableIndex)
      },
    })
  })
  onBeforeUnmount(() => {
    gone = true
    sortable?.destroy()
  })
}
