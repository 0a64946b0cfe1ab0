import { fittedInto, screen, type Rectangle, type Size } from '../../desktop/index.ts'

/** The place in the middle of another window, none of it outside the screen; without one the system chooses. */
export function centredOn(bounds: Rectangle | undefined, size: Size): Size & Partial<Rectangle> {
  if (!bounds) return size
  return fittedInto(screen.getDisplayMatching(bounds).workArea, {
    x: Math.round(bounds.x + (bounds.width - size.width) / 2),
    y: Math.round(bounds.y + (bounds.height - size.height) / 2),
    ...size,
  })
}
