/*
 * Gives eight numbered images an icon each, drawn in the theme's primary colour on its faint
 * ground; the number in the name is what ties them to a screen.
 */
import type { IconTable } from '../tints.ts'

export default {
  'icon_q1.png': ['textbox-20-filled', 'soft-primary'],
  'icon_q2.png': ['text-paragraph-20-filled', 'soft-primary'],
  'icon_q3.png': ['radio-button-20-filled', 'soft-primary'],
  'icon_q4.png': ['checkbox-checked-20-filled', 'soft-primary'],
  'icon_q5.png': ['chevron-circle-down-20-filled', 'soft-primary'],
  'icon_q6.png': ['image-20-filled', 'soft-primary'],
  'icon_q7.png': ['attach-20-filled', 'soft-primary'],
  'icon_q8.png': ['signature-20-filled', 'soft-primary'],
} satisfies IconTable
