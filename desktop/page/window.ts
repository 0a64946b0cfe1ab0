import { keysOf } from './keys.ts'
import type { Edge, FromPage, ScreenInfo } from './messages.ts'

type Post = (...message: FromPage) => void

const THICKEST = 100
const around = (outer: number, inner: number) =>
  outer > inner && outer - inner < THICKEST ? outer - inner : 0
/** What the system draws around the page. A window that has only just opened may not have its size yet. */
export const border = () => ({
  width: around(outerWidth, innerWidth),
  height: around(outerHeight, innerHeight),
})
/** The screen that the page is on, as far as windows may fill it. */
export function display(): ScreenInfo {
  const { availLeft = 0, availTop = 0 } = screen as { availLeft?: number; availTop?: number }
  const { availWidth, availHeight } = screen
  return { left: availLeft, top: availTop, width: availWidth, height: availHeight, scale: devicePixelRatio }
}

/** Makes a browser window behave like a window of its own program, and tells what happens to it. */
export function behaveAsWindow(post: Post, hasCloseButton: boolean) {
  watchState(post)
  watchPlace(post)
  // The question that a browser asks here lets the program decide about its own windows.
  if (hasCloseButton) addEventListener('beforeunload', (event) => event.preventDefault())
  watchPointer(post)
  return { shortcuts: watchKeys(post), edges: watchGrip(post) }
}

const tellChange = (post: Post) => post('changed', border(), display())

function watchState(post: Post) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const changed = () => {
    clearTimeout(timer)
    timer = setTimeout(tellChange, 50, post)
  }
  addEventListener('resize', changed)
  document.addEventListener('visibilitychange', changed)
  addEventListener('focus', () => post('focus'))
  addEventListener('blur', () => post('blur'))
  // Where there is no screen, every window believes to have the keyboard; the one that was last used has it.
  addEventListener('pointerdown', () => post('focus'), { capture: true })
}

/** No page hears that the system moved its window. It sees so as soon as the person comes back to it. */
function watchPlace(post: Post) {
  let [x, y] = [screenX, screenY]
  const look = () => {
    if (x === screenX && y === screenY) return
    ;[x, y] = [screenX, screenY]
    tellChange(post)
  }
  addEventListener('mouseover', (event) => event.buttons === 0 && look())
  addEventListener('keydown', look, { capture: true })
}

/** Only where the pointer comes and goes: between the two it is inside. */
function watchPointer(post: Post) {
  addEventListener('mouseover', (event) => {
    if (!event.relatedTarget) post('pointer', event.screenX, event.screenY)
  })
  addEventListener('mouseout', (event) => {
    if (event.relatedTarget) return
    const inside =
      event.clientX >= 0 && event.clientY >= 0 && event.clientX < innerWidth && event.clientY < innerHeight
    post('pointer', inside ? screenX - 1 : event.screenX, inside ? screenY - 1 : event.screenY)
  })
}

function watchKeys(post: Post) {
  let registered: string[] = []
  addEventListener(
    'keydown',
    (event) => {
      const keys = keysOf(event)
      if (!registered.includes(keys)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      post('shortcut', keys)
    },
    { capture: true },
  )
  return (keys: string[]) => void (registered = keys)
}

/** Pages draw their own title bar, marked by `-webkit-app-region: drag`, and may have to stand in for the frame. */
function watchGrip(post: Post) {
  let hasEdges = false
  let from: { x: number; y: number } | undefined
  let frame = 0
  const cursor = new CSSStyleSheet()
  document.adoptedStyleSheets.push(cursor)
  /** Covers the page while the pointer is on an edge: a scrollbar there would take the press for itself. */
  const point = (edge: Edge) => {
    const rule =
      edge &&
      `html::after { position: fixed; z-index: 2147483647; inset: 0; content: ''; cursor: ${edge}-resize }`
    if (cursor.cssRules.length > 0 || rule) cursor.replaceSync(rule)
  }
  const edgeAt = (event: MouseEvent) => (hasEdges ? edgeOf(event) : '')

  addEventListener(
    'mousedown',
    (event) => {
      if (event.button !== 0) return
      const edge = edgeAt(event)
      if (edge) {
        event.preventDefault()
        event.stopPropagation()
      } else if (!isTitleBar(event.target as Element | null)) return
      else if (event.detail === 2) return post('toggle-maximize')
      from = { x: event.screenX, y: event.screenY }
      post('grab', edge)
    },
    { capture: true },
  )
  addEventListener('mousemove', (event) => {
    if (event.buttons === 0) {
      from = undefined
      return point(edgeAt(event))
    }
    if (!from) return
    const { x, y } = from
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => post('drag', event.screenX - x, event.screenY - y))
  })
  addEventListener('mouseup', () => (from = undefined))
  return (on: boolean) => void (hasEdges = on)
}

const GRIP = 5
/** Leaves enough of a scrollbar to hold it by. */
const GRIP_BESIDE_SCROLLBAR = 2
function edgeOf(event: MouseEvent): Edge {
  const { clientX: x, clientY: y } = event
  const grip = isOnScrollbar(event) ? GRIP_BESIDE_SCROLLBAR : GRIP
  const vertical = y < grip ? 'n' : y >= innerHeight - grip ? 's' : ''
  const horizontal = x < grip ? 'w' : x >= innerWidth - grip ? 'e' : ''
  return `${vertical}${horizontal}`
}
/** Scrollbars belong to their element, but not to the room in it. */
function isOnScrollbar({ target, clientX, clientY }: MouseEvent): boolean {
  if (!(target instanceof HTMLElement) || !target.clientWidth) return false
  const { left, top } = target.getBoundingClientRect()
  const { clientLeft, clientTop, clientWidth, clientHeight } = target
  return clientX >= left + clientLeft + clientWidth || clientY >= top + clientTop + clientHeight
}

function isTitleBar(element: Element | null): boolean {
  for (let at = element; at; at = at.parentElement) {
    const region = getComputedStyle(at).getPropertyValue('-webkit-app-region')
    if (region === 'drag' || region === 'no-drag') return region === 'drag'
  }
  return false
}
