import { onBeforeUnmount, onMounted } from 'vue'

interface Deeds {
  /** He takes the list back, which hasn't moved yet. */
  back(): void
  /** He moves it in some other way, perhaps on by so many points. */
  on(by?: number): void
}

/** After he has let go of it, the list glides on for a moment. */
const GLIDES_MS = 300

/**
 * What the person does with a list that also moves by itself, whenever something is measured or loaded: where it stands
 * tells nothing of him, and a click into it takes it nowhere.
 */
export function useHand(list: () => HTMLElement, { back, on }: Deeds) {
  const gone = new AbortController()
  const hear = <K extends keyof WindowEventMap>(name: K, heard: (event: WindowEventMap[K]) => void) =>
    onMounted(() => addEventListener(name, heard, { passive: true, signal: gone.signal }))
  onBeforeUnmount(() => gone.abort())
  const isIn = ({ target }: Event) => list().contains(target as Node)

  let heldUntil = 0
  function hold() {
    heldUntil = Infinity
    on()
  }
  const letGo = () => (heldUntil = Math.min(heldUntil, performance.now() + GLIDES_MS))

  hear('wheel', (event) => {
    if (!isIn(event) || event.ctrlKey || !event.deltaY) return
    if (event.deltaY < 0) back()
    else on(event.deltaY)
  })

  /** Keys that no field or button takes go to where he has last pressed. */
  let isPressed = false
  hear('keydown', (event) => {
    const { key, shiftKey, target, defaultPrevented } = event
    if (defaultPrevented || !(isIn(event) || (isPressed && target === document.body))) return
    if (/^(PageUp|ArrowUp|Home)$/.test(key) || (key === ' ' && shiftKey)) back()
    else if (/^(PageDown|ArrowDown|End| )$/.test(key)) on(key === 'End' ? Infinity : 0)
    else if (key === 'Tab') {
      // It may lead to a button further up.
      hold()
      letGo()
    }
  })

  hear('pointerdown', (event) => {
    isPressed = isIn(event)
    const isOnBar = event.offsetX >= list().clientWidth
    if (isPressed && isOnBar) hold()
  })
  hear('pointermove', (event) => {
    const selects = event.buttons > 0 && !getSelection()?.isCollapsed
    if (selects && isIn(event)) hold()
  })
  hear('touchmove', (event) => isIn(event) && hold())
  for (const name of ['pointerup', 'pointercancel', 'touchend', 'touchcancel'] as const) hear(name, letGo)

  return {
    /** Whether the list goes where he takes it: by its bar, with a finger, or by text that he selects. */
    holds: () => performance.now() < heldUntil,
  }
}
