/** What the panel shows. The runtime sends the whole of it whenever something changes. */
export interface PanelState {
  icons: PanelIcon[]
  cards: PanelCard[]
}
export interface PanelIcon {
  id: number
  image: string
  tip: string
  menu: PanelMenuItem[]
}
export interface PanelMenuItem {
  label: string
  separator: boolean
  enabled: boolean
  /** Nothing for an entry that can't be ticked. */
  checked?: boolean
}
export interface PanelCard {
  id: number
  title: string
  body: string
  image: string
  buttons: string[]
}

/** What happens to an icon or a card. */
export type IconEvent = 'click' | 'right-click' | 'double-click' | 'mouse-enter' | 'mouse-leave'
export type CardEvent = 'click' | 'close' | 'action'

/** How much room the panel needs, and where its icons are in it. */
export interface PanelLayout {
  width: number
  height: number
  icons: { id: number; x: number; y: number; width: number; height: number }[]
}
