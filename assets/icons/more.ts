/*
 * Holds icons and tints for the screens around questionnaires, journals and the design of forms.
 * The image plugin turns each row into one drawing for each theme, found by folder and stem.
 */
import type { IconTable } from '../tints.ts'

/**
 * A stem may return in another folder with another look: 'icon_1' is a radio button here and a zip
 * folder among the messages. The folder is part of the lookup and of the output path, so the two
 * don't collide. Within this table 'copy', 'copy_1' and 'icon_copy' are three different files, and
 * renaming one breaks the screens that ask for it.
 */
export default {
  'phone.png': ['open-16-regular', 'faded'],
  'list3.png': ['form-20-filled', 'primary'],
  'list23.png': ['form-new-20-filled', 'primary'],
  'list24.png': ['data-bar-vertical-20-filled', 'primary'],
  'list28.png': ['notepad-edit-20-filled', 'primary'],
  'more.png': ['more-horizontal-20-regular', 'muted'],
  'copy_1.png': ['link-20-regular', 'primary'],
  'code.png': ['qr-code-20-regular', 'primary'],
  'reminder.png': ['info-20-regular', 'primary'],
  'customer_journal.png': ['notepad-20-filled', 'primary'],
  'icon_look.png': ['eye-20-regular', 'muted'],
  'edit.png': ['signature-20-regular', 'muted'],

  // What can be done with a questionnaire.
  'view.png': ['eye-20-regular', 'muted'],
  'change.png': ['edit-20-regular', 'muted'],
  'copy.png': ['copy-20-regular', 'muted'],
  'statistics.png': ['data-bar-vertical-20-regular', 'muted'],
  'share.png': ['share-20-regular', 'muted'],
  'del.png': ['delete-20-regular', 'red'],

  // Lists of journals.
  'receive.png': ['mail-inbox-20-regular', 'muted'],
  'emit.png': ['send-20-regular', 'muted'],
  'chaoSong.png': ['people-20-regular', 'muted'],
  'datas.png': ['data-bar-vertical-20-regular', 'muted'],
  'template.png': ['document-table-20-regular', 'muted'],
  'timing.png': ['clock-20-regular', 'orange'],

  // Designing forms: what can be done with a question, and the kinds of questions.
  'icon_copy.png': ['copy-20-regular', 'muted'],
  'ico_del.png': ['delete-20-regular', 'muted'],
  'icon_1.png': ['radio-button-20-filled', 'soft-primary'],
  'icon_2.png': ['checkbox-checked-20-filled', 'soft-primary'],
  'icon_3.png': ['text-paragraph-20-filled', 'soft-primary'],
  'icon_4.png': ['phone-20-filled', 'soft-primary'],
  'icon_5.png': ['contact-card-20-filled', 'soft-primary'],
  'icon_6.png': ['image-20-filled', 'soft-primary'],
  'icon_7.png': ['location-20-filled', 'soft-primary'],
  'icon_8.png': ['calendar-ltr-20-filled', 'soft-primary'],
} satisfies IconTable
