import type { IconTable } from '../tints.ts'

/** The corner that switches between the form and the QR code. */
export default {
  'icon_cm_1.png': ['desktop-24-regular', 'primary'],
  'icon_cm_2.png': ['qr-code-24-regular', 'primary'],
} satisfies IconTable
