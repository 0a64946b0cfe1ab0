/*
 * Gives the images of the approval screens an icon name and a tint. The rows are plain data:
 * `catalogue` in the image plugin lists their names, and `draw` finds a row by its name without
 * the extension and passes both parts to `drawIcon`. The result is written once for each theme, so
 * a tint such as 'primary' follows the theme while 'ink' stays the same.
 */
import type { IconTable } from '../tints.ts'

/**
 * `satisfies` checks each row, so a misspelt tint fails the type check; an icon is any string, and
 * a wrong one shows only when `drawIcon` throws.
 */
export default {
  // Attachments by kind.
  '01.png': ['image-20-filled', 'tile-cyan'],
  '02.png': ['table-20-filled', 'tile-green'],
  '03.png': ['document-pdf-20-filled', 'tile-red'],
  '04.png': ['document-text-20-filled', 'tile-sky'],
  '05.png': ['document-20-filled', 'tile-muted'],

  'icon-link.png': ['link-20-regular', 'primary'],
  'icon_comment1.png': ['attach-20-regular', 'muted'],
  'icon_comment2.png': ['image-add-20-regular', 'muted'],
  'file-del.png': ['dismiss-circle-20-filled', 'red'],
  'place.png': ['location-20-regular', 'muted'],

  // What can be done with an approval.
  'act-rewards.png': ['more-horizontal-20-regular', 'ink'],
  'act-urge.png': ['alert-urgent-20-regular', 'ink'],
  'act-revoke.png': ['arrow-undo-20-regular', 'ink'],
  'act-stopRevoke.png': ['prohibited-20-regular', 'ink'],
  'act-resubmit.png': ['arrow-repeat-all-20-regular', 'ink'],
  'act-comment.png': ['comment-20-regular', 'ink'],
  'act-transfer.png': ['person-arrow-right-20-regular', 'ink'],
  'act-download.png': ['arrow-download-20-regular', 'ink'],

  'drafts.png': ['drafts-20-regular', 'ink'],
  'pp_add.png': ['add-circle-24-regular', 'primary'],
  'pp_close.png': ['dismiss-circle-20-filled', 'muted'],
  'tishi.png': ['lightbulb-20-filled', 'yellow'],

  // Tabs and the counts of one month: leave, card repair, going out, business trip, overtime, attendance.
  'list9.png': ['clipboard-checkmark-20-filled', 'primary'],
  'list18.png': ['beach-20-filled', 'tile-cyan'],
  'list19.png': ['fingerprint-20-filled', 'tile-orange'],
  'list20.png': ['vehicle-car-20-filled', 'tile-green'],
  'list21.png': ['airplane-take-off-20-filled', 'tile-sky'],
  'list22.png': ['weather-moon-20-filled', 'tile-violet'],
  'list27.png': ['calendar-clock-20-filled', 'tile-primary'],
} satisfies IconTable
