import { pending } from './pending.ts'

export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export interface Rectangle extends Point, Size {}
export interface Display {
  id: number
  bounds: Rectangle
  workArea: Rectangle
  scaleFactor: number
}

/** Known once the application is ready. */
export const screen = {
  getPrimaryDisplay: (): Display => pending(),
  getAllDisplays: (): Display[] => pending(),
  getDisplayNearestPoint: (_point: Point): Display => pending(),
  getDisplayMatching: (_rectangle: Rectangle): Display => pending(),
  /** Where the pointer was last seen over, or leaving, one of our windows. */
  getCursorScreenPoint: (): Point => pending(),
}
