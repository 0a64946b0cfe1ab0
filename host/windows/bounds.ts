import type { Rectangle, Size } from '../../desktop/index.ts'

/** The place in the middle of another window; without one the system chooses. */
export const centredOn = (bounds: Rectangle | undefined, size: Size): Size & Partial<Rectangle> =>
  bounds
    ? {
        x: Math.round(bounds.x + (bounds.width - size.width) / 2),
        y: Math.round(bounds.y + (bounds.height - size.height) / 2),
        ...size,
      }
    : size
