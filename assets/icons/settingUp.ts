import type { IconTable } from '../tints.ts'

/** Window buttons, and the sections of the settings page (`_a` marks the active one). */
export default {
  'close.png': ['dismiss-20-regular', 'ink'],
  'minimize.png': ['subtract-20-regular', 'ink'],
  'maximize.png': ['maximize-20-regular', 'ink'],
  'restore.png': ['square-multiple-20-regular', 'ink'],
  'camera.png': ['camera-20-filled', 'white'],
  'icon_01.png': ['shield-person-20-regular', 'muted'],
  'icon_01_a.png': ['shield-person-20-filled', 'primary'],
  'icon_02.png': ['options-20-regular', 'muted'],
  'icon_02_a.png': ['options-20-filled', 'primary'],
  'icon_03.png': ['alert-20-regular', 'muted'],
  'icon_03_a.png': ['alert-20-filled', 'primary'],
  'icon_04.png': ['keyboard-20-regular', 'muted'],
  'icon_04_a.png': ['keyboard-20-filled', 'primary'],
  'icon_05.png': ['arrow-sync-circle-20-regular', 'muted'],
  'icon_05_a.png': ['arrow-sync-circle-20-filled', 'primary'],
  'icon_06.png': ['info-20-regular', 'muted'],
  'icon_06_a.png': ['info-20-filled', 'primary'],
} satisfies IconTable
