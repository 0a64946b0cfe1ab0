import type Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

type Place = Readonly<Ref<HTMLElement | null>>

const SORTED = '[data-sorted]'

function useDragging(place: Place, options: Sortable.Options) {
  let sortable: Sortable | undefined
  let gone = false
  onMounted(async () => {
    const { default: Sortable } = await import('sortablejs')
    if (!gone && place.value)
      sortable = Sortable.create(place.value, { draggable: SORTED, animation: 150, ...options })
  })
  onBeforeUnmount(() => {
    gone = true
    sortable?.destroy()
  })
}

/**
 * Lets a person put a list into his own order: by dragging, or with the arrow keys while Alt is held. `place` is the
 * element whose children are the entries, marked with `data-sorted`; others stay where they are.
 *
 *     const place = useTemplateRef('place')
 *     useSortable(place, (from, to) => list.splice(to, 0, ...list.splice(from, 1)))
 *
 * With a `handle`, only what matches it can be dragged. `takes` hears of what comes from a `useDragSource`.
 */
export function useSortable(
  place: Place,
  move: (from: number, to: number) => unknown,
  { handle, takes }: { handle?: string; takes?(entry: HTMLElement, at: number): unknown } = {},
) {
  let next: Node | null = null
  useDragging(place, {
    handle,
    group: takes && { name: 'taken', pull: false, put: ['given'] },
    onAdd: ({ item, newDraggableIndex = 0 }) => takes?.(item, newDraggableIndex),
    onStart: ({ item }) => void (next = item.nextSibling),
    onEnd({ item, from, oldDraggableIndex = 0, newDraggableIndex = 0 }) {
      // The page draws the list itself, so the entry goes back to where it was.
      from.insertBefore(item, next)
      if (oldDraggableIndex !== newDraggableIndex) move(oldDraggableIndex, newDraggableIndex)
    },
  })

  const entries = () => [...(place.value?.querySelectorAll<HTMLElement>(`:scope > ${SORTED}`) ?? [])]
  function step(event: KeyboardEvent) {
    const by = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key]
    const from = entries().findIndex((entry) => entry.contains(event.target as Node))
    // A list within an entry has moved its own already.
    if (!event.altKey || !by || from < 0 || event.defaultPrevented) return
    event.preventDefault()
    if (entries()[from + by]) move(from, from + by)
  }
  onMounted(() => place.value?.addEventListener('keydown', step))
}

/** Entries that can be dragged into a sorted list, and stay here all the same. */
export const useDragSource = (place: Place) =>
  useDragging(place, {
    sort: false,
    group: { name: 'given', pull: 'clone', put: false },
    // The page draws both lists itself: what was dropped comes back for what stood in for it.
    onEnd: ({ item, clone, to, from }) => void (to !== from && clone.replaceWith(item)),
  })
