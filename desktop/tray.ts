import { EventEmitter } from 'node:events'
import type { Menu } from './menu.ts'
import type { NativeImage } from './native-image.ts'
import { pending } from './pending.ts'
import type { Rectangle } from './screen.ts'

interface TrayEvents {
  click: [event: object, bounds: Rectangle]
  'right-click': [event: object, bounds: Rectangle]
  'double-click': [event: object, bounds: Rectangle]
  'mouse-enter': [event: object]
  'mouse-leave': [event: object]
  'balloon-click': []
}

export class Tray extends EventEmitter<TrayEvents> {
  constructor(_image: NativeImage | string) {
    super()
  }
  setImage(_image: NativeImage | string): void {
    pending()
  }
  setToolTip(_text: string): void {
    pending()
  }
  setContextMenu(_menu: Menu | null): void {
    pending()
  }
  popUpContextMenu(): void {
    pending()
  }
  displayBalloon(_options: { title: string; content: string; icon?: NativeImage | string }): void {
    pending()
  }
  removeBalloon(): void {
    pending()
  }
  getBounds(): Rectangle {
    return pending()
  }
  destroy(): void {
    pending()
  }
  isDestroyed(): boolean {
    return pending()
  }
}
