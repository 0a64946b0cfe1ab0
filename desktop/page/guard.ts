import { isUseful } from './keys.ts'

/**
 * Keeps the browser out of sight, whatever is pressed or dropped: a program's window searches, prints, zooms and leaves
 * its page only when the program does. This holds in every document, also in outside pages that stand in frames.
 */
export function keepBrowserAway(hasTools: boolean) {
  addEventListener('keydown', (event) => isUseful(event, hasTools) || leaveToPage(event), { capture: true })
  // Buttons that go back and forth. A page that has nothing before it would leave for an empty one.
  addEventListener('mouseup', (event) => event.button > 2 && leaveToPage(event), { capture: true })
  for (const type of ['click', 'auxclick'] as const)
    addEventListener(type, (event) => opensWindow(event) && leaveToPage(event), { capture: true })
  keepSize()
  addEventListener('contextmenu', leaveToPage, { capture: true })
  for (const type of ['dragenter', 'dragover', 'drop'] as const) {
    // Whoever listens last hears what nobody took.
    const hearLast = () => addEventListener(type, refuse, { once: true })
    addEventListener(type, hearLast, { capture: true })
  }
}

/**
 * The browser does nothing, and the page doesn't notice: it takes an event that is already prevented for one that
 * somebody has answered.
 */
function leaveToPage(event: Event) {
  event.preventDefault()
  let isAnswered = false
  Object.defineProperties(event, {
    defaultPrevented: { get: () => isAnswered },
    preventDefault: { value: () => (isAnswered = true) },
  })
}

/** The middle button, or a key that is held, opens a link in another window of the browser. */
const opensWindow = ({ target, button, ctrlKey, metaKey, shiftKey, altKey }: MouseEvent) =>
  (button > 0 || ctrlKey || metaKey || shiftKey || altKey) && (target as Element).closest('a[href]')

/** The wheel zooms with Ctrl. Pages scroll more smoothly when nobody waits for it all the time. */
function keepSize() {
  const keep = (event: WheelEvent) => event.ctrlKey && event.preventDefault()
  const watch = ({ ctrlKey }: KeyboardEvent) =>
    ctrlKey ? addEventListener('wheel', keep, { passive: false }) : removeEventListener('wheel', keep)
  for (const type of ['keydown', 'keyup'] as const) addEventListener(type, watch, { capture: true })
}

/** For a link or file that is dropped beside a field, a browser would leave the page. */
function refuse(event: DragEvent) {
  const isFile = event.dataTransfer?.types.includes('Files')
  const field = isFile ? 'input[type=file]' : ':read-write'
  if (event.defaultPrevented || (event.target as Element).matches(field)) return
  event.preventDefault()
  event.dataTransfer!.dropEffect = 'none'
}
