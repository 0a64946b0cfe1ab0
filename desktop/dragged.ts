import type { Edge } from './page/messages.ts'
import type { Rectangle } from './screen.ts'

/** Where a window is after the pointer that holds it by its title bar or an edge has moved. */
export function dragged(
  { bounds: { x, y, width, height }, edge }: { bounds: Rectangle; edge: Edge },
  [dx, dy]: [dx: number, dy: number],
  { minWidth = 100, minHeight = 100 }: { minWidth?: number; minHeight?: number },
): Rectangle {
  if (!edge) return { x: x + dx, y: y + dy, width, height }
  const wider = edge.includes('e') ? dx : edge.includes('w') ? -dx : 0
  const higher = edge.includes('s') ? dy : edge.includes('n') ? -dy : 0
  const size = { width: Math.max(minWidth, width + wider), height: Math.max(minHeight, height + higher) }
  // The opposite edge stays where it is.
  return {
    x: edge.includes('w') ? x + width - size.width : x,
    y: edge.includes('n') ? y + height - size.height : y,
    ...size,
  }
}
