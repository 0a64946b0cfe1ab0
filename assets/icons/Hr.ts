import type { IconTable } from '../tints.ts'

export default {
  'self-application1.png': ['people-add-20-filled', 'tile-sky'],
  'todo.png': ['people-team-20-filled', 'primary'],

  // The menu, each entry when it is chosen and otherwise.
  'icon_left_01_.png': ['people-list-20-filled', 'primary'],
  'icon_left_01.png': ['people-list-20-regular', 'muted'],
  'icon_left_02_.png': ['person-add-20-filled', 'primary'],
  'icon_left_02.png': ['person-add-20-regular', 'muted'],
  'icon_left_3_.png': ['person-available-20-filled', 'primary'],
  'icon_left_03.png': ['person-available-20-regular', 'muted'],
  'icon_left_04_.png': ['people-swap-20-filled', 'primary'],
  'icon_left_04.png': ['people-swap-20-regular', 'muted'],
  'icon_left_05_.png': ['arrow-exit-20-filled', 'primary'],
  'icon_left_05.png': ['arrow-exit-20-regular', 'muted'],
  'icon_left_06_.png': ['heart-20-filled', 'primary'],
  'icon_left_06.png': ['heart-20-regular', 'muted'],
  'icon_left_07_.png': ['document-signature-20-filled', 'primary'],
  'icon_left_07.png': ['document-signature-20-regular', 'muted'],

  // What somebody has registered.
  'V.png': ['shield-checkmark-20-filled', 'green'],
  'upload.svg': ['image-add-20-regular', 'muted'],

  // How people register with a poster: named by a payment app, by a chat app, or by nobody; and the one that is chosen.
  'z.png': ['wallet-credit-card-20-filled', 'tile-sky'],
  'w.png': ['chat-multiple-20-filled', 'tile-green'],
  'm.png': ['qr-code-20-filled', 'tile-muted'],
  'a.png': ['checkmark-circle-20-filled', 'primary'],

  // What the file of an employee begins with.
  'tips-icon.png': ['question-circle-20-regular', 'faded'],
  'situation.png': ['person-20-regular', 'primary'],
  'schoo.png': ['hat-graduation-20-regular', 'primary'],
  'place.png': ['location-20-regular', 'primary'],
  'service.png': ['briefcase-20-regular', 'primary'],
  'baby.png': ['home-heart-20-regular', 'primary'],
  'SiLing.png': ['building-20-regular', 'primary'],
  'jg.png': ['shield-20-regular', 'primary'],
  'wx.png': ['phone-20-regular', 'faded'],
  'wx1.png': ['phone-checkmark-20-filled', 'green'],
  'safe.png': ['checkmark-circle-20-filled', 'green'],
  'risk.png': ['warning-20-filled', 'orange'],

  'picture-icon.png': ['image-20-regular', 'faded'],
  'roster-icon.png': ['re-order-dots-vertical-20-regular', 'faded'],
} satisfies IconTable
