/*
 * Gives the attendance screens their icons and tints, as rows that the image plugin looks up by
 * name and draws for each theme.
 */
import type { IconTable } from '../tints.ts'

/**
 * The trailing underscore belongs to the name, so 'icon_left_01_' and 'icon_left_01' become two
 * files, filled in primary and regular in muted; a menu entry needs both rows.
 */
export default {
  'log_top.png': ['calendar-clock-20-filled', 'primary'],

  // The menu, each entry when it is chosen and otherwise.
  'icon_left_01_.png': ['beach-20-filled', 'primary'],
  'icon_left_01.png': ['beach-20-regular', 'muted'],
  'icon_left_02_.png': ['clock-20-filled', 'primary'],
  'icon_left_02.png': ['clock-20-regular', 'muted'],
  'icon_left_03_.png': ['people-community-20-filled', 'primary'],
  'icon_left_03.png': ['people-community-20-regular', 'muted'],
  'icon_left_04_.png': ['calendar-person-20-filled', 'primary'],
  'icon_left_04.png': ['calendar-person-20-regular', 'muted'],
  'icon_left_05_.png': ['data-histogram-20-filled', 'primary'],
  'icon_left_05.png': ['data-histogram-20-regular', 'muted'],
  'icon_left_06_.png': ['calendar-error-20-filled', 'primary'],
  'icon_left_06.png': ['calendar-error-20-regular', 'muted'],
  'loading-icon.png': ['spinner-ios-20-filled', 'primary'],
  'more.png': ['open-20-regular', 'muted'],
} satisfies IconTable
