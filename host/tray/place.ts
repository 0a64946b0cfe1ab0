import type { ScreenPoint, Rectangle } from '../../desktop/index.ts'

const HEADER = 62
const ROW = 60
const TALLEST = 300
const WIDTH = 240

/** The popup stands above the tray icon, on the icon's display. */
export function popupBounds(entries: number, tray: ScreenPoint, display: Rectangle): Rectangle {
  return {
    x: Math.max(display.x, Math.min(tray.x - 110, display.x + display.width - WIDTH)),
    y: Math.max(display.y, tray.y - Math.min(TALLEST, entries * ROW + ROW) - 10),
    width: WIDTH,
    height: Math.min(TALLEST, entries * ROW + HEADER),
  }
}

export const contains = (area: Rectangle, point: ScreenPoint, margin = 0) =>
  point.x >= area.x - margin &&
  point.x < area.x + area.width + margin &&
  point.y >= area.y - margin &&
  point.y < area.y + area.height + margin
