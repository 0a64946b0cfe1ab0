import { ipcRenderer } from '../renderer.ts'
import type {
  CardEvent,
  IconEvent,
  PanelCard,
  PanelIcon,
  PanelLayout,
  PanelMenuItem,
  PanelState,
} from './state.ts'

const CARD_MS = 8000
/** How long a menu waits for the pointer to come back. */
const AWAY_MS = 800

const tellIcon = (id: number, event: IconEvent) => ipcRenderer.send('icon', id, event)
const tellCard = (id: number, event: CardEvent, index = 0) => ipcRenderer.send('card', id, event, index)

function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: Node[]
): HTMLElementTagNameMap[K] {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...children)
  return made
}

let menuOf: number | undefined
let state: PanelState = { icons: [], cards: [] }

function drawIcon(icon: PanelIcon): HTMLElement {
  const button = element('button', { title: icon.tip }, element('img', { src: icon.image, alt: icon.tip }))
  button.dataset.icon = String(icon.id)
  button.onclick = () => {
    menuOf = undefined
    tellIcon(icon.id, 'click')
    draw()
  }
  button.ondblclick = () => tellIcon(icon.id, 'double-click')
  button.oncontextmenu = (event) => {
    event.preventDefault()
    tellIcon(icon.id, 'right-click')
    menuOf = icon.id
    draw()
  }
  // The menu moves the icon under the pointer. Whoever has it open doesn't come anew.
  button.onmouseenter = () => menuOf === undefined && tellIcon(icon.id, 'mouse-enter')
  button.onmouseleave = () => tellIcon(icon.id, 'mouse-leave')
  return button
}

function drawMenuItem(icon: number, item: PanelMenuItem, index: number): HTMLElement {
  if (item.separator) return element('hr')
  const tick = item.checked ? '✓ ' : ''
  return element('button', {
    textContent: tick + item.label,
    disabled: !item.enabled,
    onclick: () => {
      menuOf = undefined
      ipcRenderer.send('menu', icon, index)
      draw()
    },
  })
}

/** A card stays as it is until it goes: drawing it anew would take the pointer off its buttons. */
const cards = new Map<number, HTMLElement>()

function drawCard({ id, title, body, image, buttons }: PanelCard): HTMLElement {
  const known = cards.get(id)
  if (known) return known
  const button = (textContent: string, event: CardEvent, index?: number) =>
    element('button', {
      textContent,
      onclick: (click) => {
        click.stopPropagation()
        tellCard(id, event, index)
      },
    })
  const close = button('×', 'close')
  close.ariaLabel = '关闭'
  const card = element(
    'div',
    { role: 'alert', onclick: () => tellCard(id, 'click') },
    element('img', { src: image, alt: '' }),
    element('strong', { textContent: title, title }),
    close,
    element('p', { textContent: body }),
  )
  if (buttons.length > 0)
    card.append(element('footer', {}, ...buttons.map((text, index) => button(text, 'action', index))))
  let timer = setTimeout(() => tellCard(id, 'close'), CARD_MS)
  card.onmouseenter = () => clearTimeout(timer)
  card.onmouseleave = () => (timer = setTimeout(() => tellCard(id, 'close'), CARD_MS))
  cards.set(id, card)
  return card
}

function draw() {
  const menu = document.querySelector('menu')!
  const owner = state.icons.find((icon) => icon.id === menuOf)
  const entries = JSON.stringify([owner?.id, owner?.menu])
  if (entries !== menu.dataset.entries)
    menu.replaceChildren(...(owner?.menu ?? []).map((item, index) => drawMenuItem(owner!.id, item, index)))
  menu.dataset.entries = entries
  menu.hidden = !owner
  const icons = document.querySelector('#icons')!
  fill(icons, drawIcons(icons))
  for (const id of cards.keys()) if (!state.cards.some((card) => card.id === id)) cards.delete(id)
  fill(document.querySelector('#cards')!, state.cards.map(drawCard))
  tellLayout()
}

function drawIcons(box: Element) {
  const shown = [...box.children] as HTMLElement[]
  return state.icons.map((icon) => {
    const button = shown.find((known) => known.dataset.icon === String(icon.id))
    if (!button) return drawIcon(icon)
    button.title = icon.tip
    Object.assign(button.firstElementChild!, { src: icon.image, alt: icon.tip })
    return button
  })
}

/** What is there already stays untouched: put in anew, it would count as entered again, and a click would miss it. */
function fill(box: Element, wanted: Element[]) {
  const { children } = box
  if (wanted.length !== children.length || wanted.some((one, at) => one !== children[at]))
    box.replaceChildren(...wanted)
}

function tellLayout() {
  const { width, height } = document.querySelector('#panel')!.getBoundingClientRect()
  const icons = [...document.querySelectorAll<HTMLElement>('[data-icon]')].map((icon) => {
    const { x, y, width, height } = icon.getBoundingClientRect()
    // Windows stand on whole pixels, and others are placed beside the icon.
    return { id: Number(icon.dataset.icon), x: Math.round(x), y: Math.round(y), width, height }
  })
  const layout: PanelLayout = { width: Math.ceil(width), height: Math.ceil(height), icons }
  ipcRenderer.send('layout', layout)
}

ipcRenderer.on('state', (_event, next: PanelState) => {
  state = next
  // What comes before the page is there comes once more when it is.
  if (document.readyState !== 'loading') draw()
})
addEventListener('DOMContentLoaded', () => ipcRenderer.send('drawn'))
function closeMenu() {
  if (menuOf === undefined) return
  menuOf = undefined
  draw()
}
addEventListener('blur', closeMenu)
// Without the keyboard the panel doesn't hear of a click elsewhere. Who has gone there doesn't want the menu any more.
let away: ReturnType<typeof setTimeout> | undefined
document.addEventListener('mouseleave', () => (away = setTimeout(closeMenu, AWAY_MS)))
document.addEventListener('mouseenter', () => clearTimeout(away))
