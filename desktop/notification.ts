import { EventEmitter } from 'node:events'
import type { NativeImage } from './native-image.ts'
import { pending } from './pending.ts'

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
  constructor(_options: NotificationOptions = {}) {
    super()
  }
  static isSupported(): boolean {
    return true
  }
  show(): void {
    pending()
  }
  close(): void {
    pending()
  }
}
