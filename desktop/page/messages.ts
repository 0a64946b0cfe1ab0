/** What a page of ours tells the runtime. It travels as a JSON list. */
export type FromPage =
  | ['ready', frame: { width: number; height: number }, screen: ScreenInfo]
  | ['send', channel: string, args: unknown[]]
  | ['invoke', call: number, channel: string, args: unknown[]]
  | ['path', call: number, file: number]
  | ['focus']
  | ['blur']
  | ['changed']
  | ['pointer', x: number, y: number]
  | ['grab']
  | ['drag', dx: number, dy: number]
  | ['toggle-maximize']
  | ['shortcut', keys: string]

/** What the runtime calls in a page of ours. */
export interface ToPage {
  push(channel: string, args: unknown[]): void
  reply(call: number, error: string | null, value: unknown): void
  file(file: number): File | undefined
  shortcuts(keys: string[]): void
}

export interface ScreenInfo {
  left: number
  top: number
  width: number
  height: number
  scale: number
}
