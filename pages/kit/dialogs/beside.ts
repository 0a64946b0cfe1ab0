import { onBeforeUnmount } from 'vue'

/** Calendars and lists of choices lie elsewhere on the page, and belong to what opened them all the same. */
const BELONGING = '.el-popper, .el-overlay'

/**
 * A press beside a part of the page closes it, and so does the keyboard when it goes on there.
 *
 *     onPressBeside(close, () => [panel.value, opener])
 */
export function onPressBeside(close: () => unknown, parts: () => (Element | null | undefined)[]) {
  function look({ target }: Event) {
    const at = target as Element
    if (!at.closest(BELONGING) && !parts().some((part) => part?.contains(at))) close()
  }
  const events = ['pointerdown', 'focusin']
  events.forEach((event) => document.addEventListener(event, look, true))
  onBeforeUnmount(() => events.forEach((event) => document.removeEventListener(event, look, true)))
}
