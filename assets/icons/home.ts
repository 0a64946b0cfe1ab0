import type { IconTable } from '../tints.ts'

/** The main navigation: here `_a` is the entry at rest, the plain name the chosen one. */
export default {
  'icon_left_00_a.png': ['chat-20-regular', 'muted'],
  'icon_left_00.png': ['chat-20-filled', 'primary'],
  'icon_left_01_a.png': ['apps-20-regular', 'muted'],
  'icon_left_01.png': ['apps-20-filled', 'primary'],
  'icon_left_02_a.png': ['person-board-20-regular', 'muted'],
  'icon_left_02.png': ['person-board-20-filled', 'primary'],
  'icon_left_03_a.png': ['clipboard-checkmark-20-regular', 'muted'],
  'icon_left_03.png': ['clipboard-checkmark-20-filled', 'primary'],
  'icon_left_05_a.png': ['calendar-clock-20-regular', 'muted'],
  'icon_left_05.png': ['calendar-clock-20-filled', 'primary'],
  'icon_left_06_a.png': ['book-contacts-20-regular', 'muted'],
  'icon_left_06.png': ['book-contacts-20-filled', 'primary'],
  'icon_left_07_a.png': ['more-circle-20-regular', 'muted'],
  'icon_left_07.png': ['more-circle-20-filled', 'primary'],
  'xx_index.png': ['chat-multiple-20-filled', 'primary'],
  'xx.png': ['chat-20-regular', 'white'],
  'menu_card.png': ['contact-card-20-regular', 'muted'],
  'menu_code.png': ['qr-code-20-regular', 'muted'],
  'menu_join.png': ['building-people-20-regular', 'muted'],
  'menu_settings.png': ['settings-20-regular', 'muted'],
  'menu_leave.png': ['sign-out-20-regular', 'muted'],
  'menu_console.png': ['desktop-flow-20-regular', 'muted'],
  'warning.png': ['warning-20-filled', 'orange'],
  'swap.png': ['chevron-up-down-16-regular', 'muted'],
} satisfies IconTable
