/*
 * Keeps the owners of icons and cards by id and shows them in one window, the page of which draws
 * whatever state it is sent. A change to either map goes out through show(); the page answers with
 * its layout, and place() then sizes the window, tells the neighbours and shows or hides it.
 * Events of the page come back with an id and go to the owner found under it.
 */
import { join } from 'node:path'
import { browser } from '../browser/browser.ts'
import { headless } from '../browser/process.ts'
import { OwnWindow } from '../own-window.ts'
import { configFolder, program } from '../program.ts'
import { screen, type Rectangle } from '../screen.ts'
import { openNeighbours } from './neighbours.ts'
import type { CardEvent, IconEvent, PanelCard, PanelIcon, PanelLayout } from './state.ts'

export interface IconOwner {
  icon: PanelIcon
  happened(event: IconEvent): void
  chosen(item: number): void
}
export interface CardOwner {
  card: PanelCard
  happened(event: CardEvent, index: number): void
}

/**
 * Tray icons, their menus and notifications have no place in a browser. They stand in a small window at
 * the lower left corner of the screen, where windows that fill it have the least to click.
 */
const icons = new Map<number, IconOwner>()
const cards = new Map<number, CardOwner>()
let lastId = 0
let window: OwnWindow | undefined
let bounds: Rectangle = { x: 0, y: 0, width: 56, height: 56 }
let layout: PanelLayout['icons'] = []
let visible = false

export const panel = {
  nextId: () => ++lastId,

  putIcon(owner: IconOwner) {
    icons.set(owner.icon.id, owner)
    show()
  },
  removeIcon(id: number) {
    icons.delete(id)
    show()
  },
  /** Where an icon is on the screen. */
  boundsOf(id: number): Rectangle {
    const { x, y } = corner()
    // Until the page has reported this icon, a square of 40 at the panel's corner stands in for
    // it.
    const icon = layout.find((place) => place.id === id) ?? { x: 0, y: 0, width: 40, height: 40 }
    return { x: x + icon.x, y: y + icon.y, width: icon.width, height: icon.height }
  },

  putCard(owner: CardOwner) {
    cards.set(owner.card.id, owner)
    show()
  },
  removeCard(id: number) {
    if (cards.delete(id)) show()
  },
}

browser.keepAlive = () => open().opened

/** Other programs on the same screen; without one, each has its own. */
const neighbours = headless
  ? undefined
  : openNeighbours(
      join(configFolder(), program.name.toLowerCase(), `panels${process.env.DISPLAY ?? ''}`),
      () => visible && void window?.frame.place({ ...bounds, ...corner() }),
    )

/**
 * Counts up from the bottom: with a work area 1040 high from 0, a panel of 56 and 52 taken below,
 * y is 1040 - 56 - 52 = 932. A pile too high stops at the top edge.
 */
function corner() {
  const { workArea } = screen.getPrimaryDisplay()
  return {
    x: workArea.x,
    y: Math.max(workArea.y, workArea.y + workArea.height - bounds.height - (neighbours?.below() ?? 0)),
  }
}

/**
 * For a new window visible goes back to false, or place() would take it for shown and return
 * before showing it.
 */
function open(): OwnWindow {
  if (window && !window.page.closed) return window
  visible = false
  window = new OwnWindow('panel', { ...bounds, ...corner() }, false, {
    drawn: show,
    layout: place,
    icon: (id: number, event: IconEvent) => icons.get(id)?.happened(event),
    menu: (id: number, item: number) => icons.get(id)?.chosen(item),
    card: (id: number, event: CardEvent, index: number) => cards.get(id)?.happened(event, index),
  })
  browser.opener = window.page
  return window
}

/** The program's own first window comes first. */
function show() {
  // The maps are read after the wait, so changes made meanwhile are in what is sent.
  void browser.settled.then(() =>
    open().tell('state', {
      icons: [...icons.values()].map(({ icon }) => icon),
      cards: [...cards.values()].map(({ card }) => card),
    }),
  )
}

async function place(wanted: PanelLayout) {
  layout = wanted.icons
  const { width, height } = wanted
  // While hidden the window doesn't follow its neighbours, so it is placed again before it shows,
  // even at the same size.
  if (width !== bounds.width || height !== bounds.height || !visible) {
    bounds = { ...bounds, width, height }
    await window?.frame.place({ ...bounds, ...corner() })
  }
  const used = icons.size + cards.size > 0
  neighbours?.stand(used ? height : 0)
  if (used === visible) return
  visible = used
  await (used ? window?.frame.show('normal') : window?.frame.hide())
}
