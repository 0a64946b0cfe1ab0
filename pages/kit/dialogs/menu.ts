import { closeOverlays } from '@bridge'
import { hear } from '@/core/host.ts'
import './menu.css'

export interface MenuEntry {
  text: string
  run(): unknown
  /** Takes something away for good. */
  danger?: boolean
  /** The address of a picture before the text. */
  picture?: string
  /** A line parts it from those above. */
  apart?: boolean
}

/** The least distance to the window's edge. */
const MARGIN = 8

/** Keeps a menu of this size inside the window: above the pointer when there is no room below. */
export function clampMenuPosition(
  { x, y }: { x: number; y: number },
  { width, height }: { width: number; height: number },
  room = { width: innerWidth, height: innerHeight },
) {
  return {
    x: x + width > room.width - MARGIN ? Math.max(MARGIN, room.width - width - MARGIN) : x,
    y: y + height > room.height - MARGIN ? Math.max(MARGIN, y - height) : y,
  }
}

let open: HTMLElement | undefined
export const closeMenu = () => open?.hidePopover()
hear(closeOverlays, closeMenu)

let marked: Element | null | undefined
function mark(next?: Element | null) {
  marked?.removeAttribute('data-menu')
  marked = next
  marked?.setAttribute('data-menu', '')
}

/**
 * Opens the menu of whatever was right-clicked. There is one at a time; a click elsewhere, scrolling and
 * the escape key close it. Entries that are false are left out. What it is about can be marked as long as it is
 * open, with the attribute `data-menu`.
 *
 *     <li @contextmenu="openMenu($event, [{ text: '删除', run: () => remove(row), danger: true }])">
 */
export function openMenu(
  event: MouseEvent,
  entries: readonly (MenuEntry | false | undefined)[],
  about?: Element | null,
) {
  event.preventDefault()
  event.stopPropagation()
  closeMenu()
  const offered = entries.filter((entry) => !!entry)
  if (!offered.length) return

  const menu = document.createElement('div')
  menu.className = 'app-menu'
  menu.popover = 'auto'
  menu.role = 'menu'
  menu.tabIndex = -1
  menu.append(
    ...offered.map(({ text, run, danger, picture, apart }) => {
      const button = document.createElement('button')
      button.role = 'menuitem'
      if (picture) button.append(Object.assign(document.createElement('img'), { src: picture, alt: '' }))
      button.append(text)
      button.classList.toggle('danger', Boolean(danger))
      button.classList.toggle('apart', Boolean(apart))
      button.onclick = () => {
        menu.hidePopover()
        run()
      }
      return button
    }),
  )
  const closing = new AbortController()
  menu.addEventListener('toggle', (change) => {
    if ((change as ToggleEvent).newState === 'open') return
    closing.abort()
    menu.remove()
    if (open !== menu) return
    open = undefined
    mark()
  })
  addEventListener('keydown', (key) => press(menu, key), { capture: true, signal: closing.signal })
  menu.addEventListener('contextmenu', (again) => again.preventDefault())
  // What comes in may move the page below; only the person's own scrolling closes the menu.
  addEventListener('wheel', () => menu.hidePopover(), {
    capture: true,
    passive: true,
    signal: closing.signal,
  })
  addEventListener('blur', () => menu.hidePopover(), { signal: closing.signal })

  // Within a panel that lies over the page it belongs to the panel, which stays open with it.
  const panel = event.target instanceof Element && event.target.closest('[popover]')
  ;(panel || document.body).append(menu)
  menu.showPopover()
  const place = clampMenuPosition(event, menu.getBoundingClientRect())
  menu.style.translate = `${place.x}px ${place.y}px`
  // Who writes and opens it by mouse keeps the keyboard where it is: some fields end without it.
  if (event.button > 0 && document.activeElement?.matches(':read-write'))
    menu.onmousedown = (press) => press.preventDefault()
  else menu.focus()
  mark(about)
  open = menu
}

/**
 * The arrows are for the menu, wherever the keyboard is. Any other key of who goes on writing closes it, and Escape and
 * Enter do nothing else: what is half written isn't sent.
 */
function press(menu: HTMLElement, event: KeyboardEvent) {
  // That it has closed is told a moment later: who types quickly means what lies below.
  if (!menu.matches(':popover-open')) return
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const isWriting = !menu.contains(event.target as Node)
  if (step || (isWriting && ['Escape', 'Enter'].includes(event.key))) {
    event.preventDefault()
    event.stopPropagation()
  }
  if (!step) return isWriting && menu.hidePopover()
  const buttons = [...menu.children] as HTMLElement[]
  const at = buttons.indexOf(document.activeElement as HTMLElement)
  buttons.at((at < 0 && step < 0 ? -1 : at + step) % buttons.length)!.focus()
}
