export interface Border {
  width: number
  height: number
}

/** What a page of ours tells the runtime. It travels as a JSON list. */
export type FromPage =
  | ['restore']
  | ['ready', border: Border, screen: ScreenInfo]
  | ['send', channel: string, args: unknown[]]
  | ['invoke', call: number, channel: string, args: unknown[]]
  | ['path', call: number, file: number]
  | ['focus']
  | ['blur']
  | ['changed', border: Border, screen: ScreenInfo]
  | ['pointer', x: number, y: number]
  | ['grab', edge: Edge]
  | ['drag', dx: number, dy: number]
  | ['toggle-maximize']
  | ['shortcut', keys: string]

/** What the runtime calls in a page of ours. */
export interface ToPage {
  push(channel: string, args: unknown[]): void
  reply(call: number, error: string | null, value: unknown): void
  file(file: number): File | undefined
  shortcuts(keys: string[]): void
  /** Whether the window is resized by the edges of its page. */
  edges(on: boolean): void
  /** A call that is too long for one message comes as pieces of its arguments' JSON text, and then its name. */
  piece(text: string): void
  whole(name: keyof ToPage): void
}

/** The sides by which a window is held, as in the names of cursors; none for its title bar. */
export type Edge = '' | 'n' | 's' | 'w' | 'e' | 'nw' | 'ne' | 'sw' | 'se'

export interface ScreenInfo {
  left: number
  top: number
  width: number
  height: number
  scale: number
}
