/*
 * Shows a notification as a card in the runtime's panel and passes on as events what happens to
 * it. `show` takes an id from the panel and `close` gives it up, so the id also tells whether the
 * card is there. After `close` the same object can be shown again, under a new id.
 */
import { EventEmitter } from 'node:events'
import { imageOf, type NativeImage } from './native-image.ts'
import { panel } from './panel/panel.ts'

export interface NotificationOptions {
  title?: string
  body?: string
  silent?: boolean
  icon?: NativeImage | string
  actions?: { type: 'button'; text: string }[]
}

interface NotificationEvents {
  show: []
  click: []
  close: []
  action: [event: object, index: number]
}

export class Notification extends EventEmitter<NotificationEvents> {
  #id: number | undefined
  #options: NotificationOptions

  constructor(options: NotificationOptions = {}) {
    super()
    this.#options = options
  }
  static isSupported(): boolean {
    return true
  }

  show(): void {
    if (this.#id) return
    const { title = '', body = '', icon, actions = [] } = this.#options
    const id = panel.nextId()
    this.#id = id
    panel.putCard({
      card: { id, title, body, image: imageOf(icon).toDataURL(), buttons: actions.map(({ text }) => text) },
      // Whatever happens to the card also closes it, so listeners hear `click` or `action` before
      // `close`.
      happened: (event, index) => {
        if (event === 'click') this.emit('click')
        if (event === 'action') this.emit('action', {}, index)
        this.close()
      },
    })
    this.emit('show')
  }
  close(): void {
    if (!this.#id) return
    panel.removeCard(this.#id)
    // Cleared before `close` is emitted, so a listener may call `show` or `close` again.
    this.#id = undefined
    this.emit('close')
  }
}
