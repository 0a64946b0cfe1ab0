/*
 * Supplies icons and tints for notices, approval badges, the chat input, the head of a
 * conversation and the files in messages. The image plugin reads the rows to list the names and
 * again to draw them. Hand-drawn pictures of the same folder are merged with the rows, and where
 * both hold a stem, the picture is drawn. The moving picture '1.gif' that the tests expect in this
 * folder has no row here, so it has to come from the pictures.
 */
import type { IconTable } from '../tints.ts'

/**
 * Near-identical names are separate rows: 'mes_icon1' is a notice, 'icon_1' a kind of file and
 * 'state_1' a badge. Two rows may share icon and tint, as 'icon_0' and 'icon_9' do; only the stems
 * have to differ. Tile tints colour the ground and leave the icon white, while plain ones such as
 * 'ink' colour the icon and draw no ground.
 */
export default {
  // Notices by type.
  'mes_icon0.png': ['rocket-20-filled', 'tile-sky'],
  'mes_icon1.png': ['clipboard-checkmark-20-filled', 'tile-primary'],
  'mes_icon2.png': ['wallet-20-filled', 'tile-orange'],
  'mes_icon3.png': ['calendar-error-20-filled', 'tile-red'],
  'mes_icon4.png': ['calendar-checkmark-20-filled', 'tile-green'],
  'mes_icon5.png': ['certificate-20-filled', 'tile-violet'],
  'mes_icon6.png': ['megaphone-20-filled', 'tile-orange'],
  'mes_icon7.png': ['book-20-filled', 'tile-cyan'],
  'mes_icon8.png': ['top-speed-20-filled', 'tile-sky'],
  'mes_icon9.png': ['contact-card-20-filled', 'tile-cyan'],
  'mes_icon10.png': ['gift-20-filled', 'tile-pink'],
  'mes_icon11.png': ['notepad-20-filled', 'tile-green'],
  'mes_icon12.png': ['alert-20-filled', 'tile-primary'],
  'mes_icon13.png': ['form-20-filled', 'tile-violet'],

  // Badges over an avatar in an approval flow, and the flow's own icons.
  'state_1.png': ['clock-20-filled', 'orange'],
  'state_2.png': ['checkmark-circle-20-filled', 'green'],
  'state_3.png': ['dismiss-circle-20-filled', 'red'],
  'chexiao_icon.png': ['arrow-undo-20-filled', 'muted'],
  'approval_icon.png': ['person-clock-20-filled', 'tile-primary'],
  'cc_icon.png': ['send-copy-20-filled', 'tile-sky'],
  'pinglun-icon.png': ['comment-20-filled', 'sky'],

  // The chat input.
  'emo.png': ['emoji-20-regular', 'ink'],
  'at.png': ['mention-20-regular', 'ink'],
  'Aa.png': ['text-font-20-regular', 'ink'],
  'crop.png': ['cut-20-regular', 'ink'],
  'upload.png': ['folder-20-regular', 'ink'],
  'commonly.png': ['comment-quote-20-regular', 'ink'],
  'open.png': ['arrow-maximize-20-regular', 'muted'],
  'close.png': ['arrow-minimize-20-regular', 'muted'],
  'collection.png': ['star-20-filled', 'yellow'],

  // The head of a conversation and its side panel.
  'record.png': ['chat-history-20-regular', 'ink'],
  'set.png': ['more-horizontal-20-regular', 'ink'],
  'icon_rest.png': ['dismiss-20-regular', 'ink'],
  'new_no.png': ['alert-off-20-regular', 'faded'],
  'ewm.png': ['qr-code-20-regular', 'muted'],
  'plus.png': ['add-20-regular', 'muted'],
  'minus.png': ['subtract-20-regular', 'muted'],
  'list27.png': ['book-contacts-20-filled', 'primary'],

  // Files in messages, by kind; what a message shows when its picture fails.
  'icon_0.png': ['image-20-filled', 'tile-cyan'],
  'icon_1.png': ['folder-zip-20-filled', 'tile-yellow'],
  'icon_2.png': ['table-20-filled', 'tile-green'],
  'icon_3.png': ['slide-text-20-filled', 'tile-orange'],
  'icon_4.png': ['document-pdf-20-filled', 'tile-red'],
  'icon_5.png': ['document-text-20-filled', 'tile-muted'],
  'icon_6.png': ['document-20-filled', 'tile-sky'],
  'icon_7.png': ['document-question-mark-20-filled', 'tile-faded'],
  'icon_8.png': ['video-clip-20-filled', 'tile-violet'],
  'icon_9.png': ['image-20-filled', 'tile-cyan'],
  'lh.png': ['gift-20-filled', 'pink'],
  'no_logo.png': ['image-off-24-regular', 'faded'],
  'expired.png': ['video-off-24-regular', 'faded'],
} satisfies IconTable
