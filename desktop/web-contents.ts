import { EventEmitter } from 'node:events'
import type { NativeImage } from './native-image.ts'
import { pending } from './pending.ts'
import type { Rectangle } from './screen.ts'

interface ContentsEvents {
  'dom-ready': []
  'did-start-loading': []
  'did-finish-load': []
  'did-fail-load': [event: object, errorCode: number, errorDescription: string, validatedURL: string]
  'devtools-opened': []
  'devtools-closed': []
  'render-process-gone': [event: object, details: { reason: string }]
  destroyed: []
}

export interface SessionCache {
  /** In bytes. */
  getCacheSize(): Promise<number>
  clearCache(): Promise<void>
}

export class WebContents extends EventEmitter<ContentsEvents> {
  readonly id: number = 0
  readonly session!: SessionCache

  /** Arguments travel as JSON. Nothing happens when the page is gone or not one of our own. */
  send(_channel: string, ..._args: unknown[]): void {
    pending()
  }
  getURL(): string {
    return pending()
  }
  isLoading(): boolean {
    return pending()
  }
  isDestroyed(): boolean {
    return pending()
  }
  /** The script's value, awaited when it is a promise; rejects when the script throws. */
  executeJavaScript(_code: string, _userGesture?: boolean): Promise<unknown> {
    return pending()
  }
  reload(): void {
    pending()
  }
  reloadIgnoringCache(): void {
    pending()
  }
  openDevTools(_options?: { mode?: 'detach' | 'right' | 'bottom' | 'undocked' }): void {
    pending()
  }
  closeDevTools(): void {
    pending()
  }
  isDevToolsOpened(): boolean {
    return pending()
  }
  setZoomFactor(_factor: number): void {
    pending()
  }
  getZoomFactor(): number {
    return pending()
  }
  paste(): void {
    pending()
  }
  capturePage(_rectangle?: Rectangle): Promise<NativeImage> {
    return pending()
  }
}
