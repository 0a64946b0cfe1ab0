/*
 * Pairs kinds of files with a white icon on a coloured tile.
 */
import type { IconTable } from '../tints.ts'

/**
 * Stems are compared exactly, so 'PDF' finds its row and 'pdf' does not.
 */
export default {
  'jpg.png': ['image-20-filled', 'tile-cyan'],
  'word.png': ['document-20-filled', 'tile-sky'],
  'excel.png': ['table-20-filled', 'tile-green'],
  'PDF.png': ['document-pdf-20-filled', 'tile-red'],
  'PPT.png': ['slide-text-20-filled', 'tile-orange'],
  'txt.png': ['document-text-20-filled', 'tile-muted'],
  'zip.png': ['folder-zip-20-filled', 'tile-yellow'],
  'no.png': ['document-question-mark-20-filled', 'tile-faded'],
} satisfies IconTable
