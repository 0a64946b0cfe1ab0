import type { IconTable } from '../tints.ts'

export default {
  'phone.png': ['open-16-regular', 'faded'],
  'list3.png': ['form-20-filled', 'primary'],
  'list28.png': ['notepad-edit-20-filled', 'primary'],
  'customer_journal.png': ['notepad-20-filled', 'primary'],
  'icon_look.png': ['eye-20-regular', 'muted'],
  'edit.png': ['signature-20-regular', 'muted'],
} satisfies IconTable
