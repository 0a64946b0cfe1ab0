/*
 * Shows an icon with a tooltip and a menu in the program's own panel and reports what the person
 * does with it as events. The setters go through one redraw, which merges the change into the icon
 * kept here and hands the panel the whole icon again with two callbacks. These turn panel events
 * into emitted ones and menu picks into clicks on the current menu.
 */
import { EventEmitter } from 'node:events'
import type { Menu } from './menu.ts'
import { imageOf, type NativeImage } from './native-image.ts'
import { panel } from './panel/panel.ts'
import type { PanelIcon } from './panel/state.ts'
import type { Rectangle } from './screen.ts'

interface TrayEvents {
  click: [event: object, bounds: Rectangle]
  'right-click': [event: object, bounds: Rectangle]
  'double-click': [event: object, bounds: Rectangle]
  'mouse-enter': [event: object, bounds: Rectangle]
  'mouse-leave': [event: object, bounds: Rectangle]
}

export class Tray extends EventEmitter<TrayEvents> {
  #icon: PanelIcon
  #menu: Menu | null = null
  #destroyed = false

  constructor(image: NativeImage | string) {
    super()
    this.#icon = { id: panel.nextId(), image: imageOf(image).toDataURL(), tip: '', menu: [] }
    this.#draw({})
  }

  #draw(change: Partial<PanelIcon>) {
    if (this.#destroyed) return
    this.#icon = { ...this.#icon, ...change }
    panel.putIcon({
      icon: this.#icon,
      happened: (event) => this.emit(event, {}, this.getBounds()),
      // The panel names an item by its position, so setContextMenu has to pass on separators and
      // disabled items too: leaving one out would shift every later pick.
      chosen: (item) => this.#menu?.items[item]?.click?.(),
    })
  }

  setImage(image: NativeImage | string): void {
    this.#draw({ image: imageOf(image).toDataURL() })
  }
  setToolTip(tip: string): void {
    this.#draw({ tip })
  }
  setContextMenu(menu: Menu | null): void {
    this.#menu = menu
    this.#draw({
      menu: (menu?.items ?? []).map(({ label = '', type = 'normal', enabled = true, checked }) => ({
        label,
        separator: type === 'separator',
        enabled,
        checked: type === 'checkbox' ? Boolean(checked) : undefined,
      })),
    })
  }

  getBounds(): Rectangle {
    return panel.boundsOf(this.#icon.id)
  }
  destroy(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    panel.removeIcon(this.#icon.id)
  }
  isDestroyed(): boolean {
    return this.#destroyed
  }
}
