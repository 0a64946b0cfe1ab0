import type { IconTable } from '../tints.ts'

/** Tools over a picture that fills the window. */
export default {
  'zoom-out.png': ['zoom-out-20-regular', 'white'],
  'zoom-in.png': ['zoom-in-20-regular', 'white'],
  'turn-left.png': ['arrow-rotate-counterclockwise-20-regular', 'white'],
  'turn-right.png': ['arrow-rotate-clockwise-20-regular', 'white'],
  'save.png': ['arrow-download-20-regular', 'white'],
  'copy.png': ['copy-20-regular', 'white'],
  'close-white.png': ['dismiss-20-regular', 'white'],
} satisfies IconTable
