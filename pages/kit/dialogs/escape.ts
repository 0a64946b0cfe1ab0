import { onBeforeUnmount } from 'vue'

const ABOVE = '.el-overlay, .el-popper, .el-image-viewer__wrapper, :popover-open, [role=dialog]'
const WRITABLE = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]'

const isShown = (element: Element) => element.isConnected && element.checkVisibility()
const textOf = (element: Element) => ('value' in element ? element.value : element.textContent)

/**
 * Escape closes a part of the page, but never takes away what somebody typed there, nor acts for what lies above
 * it. Whoever else has a use for the key prevents its default.
 *
 *     onEscape(dismissChildWindow)
 *     onEscape(closeAside, () => aside.value?.$el)
 */
export function onEscape(close: () => unknown, place: () => Element | undefined = () => document.body) {
  const typed = new Set<Element>()
  const type = ({ target }: Event) => {
    const written = (target as Element).closest?.(WRITABLE)
    if (written) typed.add(written)
  }
  // Looks before the same key closes what lies above, and acts after everybody had it.
  function press(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.isComposing) return
    const part = place()
    if (!part || !isShown(part) || [...document.querySelectorAll(ABOVE)].some(isShown)) return
    if ([...typed].some((element) => part.contains(element) && isShown(element) && textOf(element))) return
    setTimeout(() => event.defaultPrevented || close())
  }
  window.addEventListener('input', type, true)
  window.addEventListener('keydown', press, true)
  onBeforeUnmount(() => {
    window.removeEventListener('input', type, true)
    window.removeEventListener('keydown', press, true)
  })
}
