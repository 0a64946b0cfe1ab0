import type { IconTable } from '../tints.ts'

export default {
  'close.png': ['dismiss-20-regular', 'ink'],
  'minimize.png': ['subtract-20-regular', 'ink'],
  'maximize.png': ['maximize-20-regular', 'ink'],
  'restore.png': ['square-multiple-20-regular', 'ink'],
} satisfies IconTable
