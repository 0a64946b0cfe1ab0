import type { ScreenInfo } from './page/messages.ts'

export interface ScreenPoint {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export interface Rectangle extends ScreenPoint, Size {}
export interface Display {
  id: number
  bounds: Rectangle
  workArea: Rectangle
  scaleFactor: number
}

/** The displays on which windows have been seen; the first one counts as the primary. */
const displays: Display[] = []
const unseen: Display = displayOf({ left: 0, top: 0, width: 1920, height: 1080, scale: 1 })
let cursor: ScreenPoint = { x: 0, y: 0 }

function displayOf({ left: x, top: y, width, height, scale }: ScreenInfo): Display {
  const area = { x, y, width, height }
  return { id: displays.length + 1, bounds: area, workArea: area, scaleFactor: scale }
}

/** A window reports the display that it stands on. */
export function seeDisplay(info: ScreenInfo) {
  const known = displays.findIndex(({ bounds }) => bounds.x === info.left && bounds.y === info.top)
  if (known < 0) displays.push(displayOf(info))
  else displays[known] = { ...displayOf(info), id: displays[known]!.id }
}
export function seeCursor(point: ScreenPoint) {
  cursor = point
}

/** Whether any display is known. Until then, places are guesses. */
export const hasSeenDisplay = () => displays.length > 0

/** The window as near to its place as it can be seen whole, and no larger than the area. */
export function fittedInto(area: Rectangle, { x, y, ...size }: Rectangle): Rectangle {
  const width = Math.min(size.width, area.width)
  const height = Math.min(size.height, area.height)
  return {
    x: Math.max(area.x, Math.min(x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(y, area.y + area.height - height)),
    width,
    height,
  }
}
export const centred = (area: Rectangle, { width, height }: Size): Rectangle =>
  fittedInto(area, {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  })

const distance = (area: Rectangle, { x, y }: ScreenPoint) =>
  Math.hypot(
    Math.max(area.x - x, 0, x - area.x - area.width),
    Math.max(area.y - y, 0, y - area.y - area.height),
  )

export const screen = {
  getPrimaryDisplay: () => displays[0] ?? unseen,
  getAllDisplays: () => (displays.length > 0 ? [...displays] : [unseen]),
  getDisplayNearestPoint: (point: ScreenPoint): Display =>
    screen
      .getAllDisplays()
      .reduce((best, display) =>
        distance(display.bounds, point) < distance(best.bounds, point) ? display : best,
      ),
  getDisplayMatching: ({ x, y, width, height }: Rectangle): Display =>
    screen.getDisplayNearestPoint({ x: x + width / 2, y: y + height / 2 }),
  /** Where the pointer was last seen coming to, or leaving, one of our windows. */
  getCursorScreenPoint: (): ScreenPoint => ({ ...cursor }),
}
