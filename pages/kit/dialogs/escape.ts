import { onBeforeUnmount } from 'vue'

const ABOVE = '.el-overlay, .el-popper, .el-image-viewer__wrapper, :popover-open, [role=dialog]'
const WRITABLE = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]'

const isShown = (element: Element) => element.isConnected && element.checkVisibility()
const textOf = (element: Element) => ('value' in element ? element.value : element.textContent)
const shown = (what: string) => [...document.querySelectorAll(what)].filter(isShown)

/** What somebody has written in, as opposed to what stood there from the start. */
const typed = new WeakSet<Element>()
const holdsTyped = (part: Element) =>
  [...part.querySelectorAll(WRITABLE)].some((one) => typed.has(one) && isShown(one) && textOf(one))

globalThis.addEventListener?.(
  'input',
  ({ target }) => {
    const written = (target as Element).closest?.(WRITABLE)
    if (written) typed.add(written)
  },
  true,
)

const heightOf = (overlay: Element) => Number(getComputedStyle(overlay).zIndex) || 0
/**
 * The component kit, which listens on the document, closes its dialogs and drawers on Escape by itself. It doesn't
 * hear of the key while something typed stands in the topmost of them; a list of choices in there still does.
 */
globalThis.document?.body.addEventListener('keydown', (event) => {
  // Whoever composes a word drops only that with it.
  if (event.isComposing && event.code === 'Escape') event.stopPropagation()
  if (event.key !== 'Escape') return
  const [top] = shown('.el-overlay').sort((a, b) => heightOf(b) - heightOf(a))
  if (top && holdsTyped(top)) event.stopPropagation()
})

/** A closed list of choices has no use for the key, and would keep it from what lies around it. */
function passOn(event: KeyboardEvent) {
  const field = event.target as Element
  const around = field.closest('.el-select')?.parentElement
  if (event.key !== 'Escape' || !around || field.getAttribute('aria-expanded') !== 'false') return
  event.preventDefault()
  event.stopImmediatePropagation()
  around.dispatchEvent(new KeyboardEvent('keydown', event))
}
globalThis.document?.body.addEventListener('keydown', passOn, true)

/** The component kit closes a menu only with the keyboard in it; a click leaves that with the button. */
function closeMenu(event: KeyboardEvent) {
  const opener = document.querySelector<HTMLElement>('.el-dropdown [aria-haspopup=menu][aria-expanded=true]')
  if (event.key !== 'Escape' || !opener) return
  event.preventDefault()
  event.stopImmediatePropagation()
  opener.click()
  opener.focus()
}
globalThis.document?.body.addEventListener('keydown', closeMenu, true)

/**
 * Escape closes a part of the page, but never takes away what somebody typed there, nor acts for what lies above
 * it. Whoever else has a use for the key prevents its default.
 *
 *     onEscape(dismissChildWindow)
 *     onEscape(closeAside, () => aside.value?.$el)
 *
 * With `keeps`, what was typed is still there when the part opens again, so that it can be closed all the same.
 */
export function onEscape(
  close: () => unknown,
  place: () => Element | null | undefined = () => document.body,
  { keeps = false } = {},
) {
  // Looks before the same key closes what lies above, and acts after everybody had it.
  function press(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.isComposing) return
    const part = place()
    if (!part || !isShown(part) || shown(ABOVE).length || (!keeps && holdsTyped(part))) return
    setTimeout(() => event.defaultPrevented || close())
  }
  window.addEventListener('keydown', press, true)
  onBeforeUnmount(() => window.removeEventListener('keydown', press, true))
}
