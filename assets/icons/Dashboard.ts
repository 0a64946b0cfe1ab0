import type { IconTable } from '../tints.ts'

/** Applications of the workbench and the tabs that they open in. */
export default {
  'list1.png': ['apps-20-filled', 'primary'],
  'list2.png': ['person-board-20-filled', 'primary'],
  'list3.png': ['apps-list-20-filled', 'primary'],
  'list4.png': ['calendar-clock-20-filled', 'primary'],
  'list5.png': ['people-team-20-filled', 'primary'],
  'list6.png': ['person-add-20-filled', 'primary'],
  'list7.png': ['person-available-20-filled', 'primary'],
  'list8.png': ['person-swap-20-filled', 'primary'],
  'list9.png': ['clipboard-checkmark-20-filled', 'primary'],
  'list10.png': ['person-arrow-right-20-filled', 'primary'],
  'list11.png': ['signature-20-filled', 'primary'],
  'list24.png': ['megaphone-20-filled', 'primary'],
  'list26.png': ['book-20-filled', 'primary'],
  'list28.png': ['notepad-edit-20-filled', 'primary'],
  'list27.png': ['apps-20-filled', 'primary'],

  // Applications by their keys.
  'attendance.png': ['fingerprint-20-filled', 'soft-primary'],
  'attendance_statistics.png': ['data-bar-vertical-20-filled', 'soft-primary'],
  'corporate_book.png': ['book-contacts-20-filled', 'soft-primary'],
  'my_file.png': ['folder-person-20-filled', 'soft-primary'],
  'pay_slip.png': ['receipt-money-20-filled', 'soft-primary'],
  'certificate.png': ['certificate-20-filled', 'soft-primary'],
  'my_growth.png': ['plant-grass-20-filled', 'soft-primary'],
  'my_contract.png': ['document-signature-20-filled', 'soft-primary'],
  'performance.png': ['target-arrow-20-filled', 'soft-primary'],
  'customer_notice.png': ['megaphone-20-filled', 'soft-primary'],
  'customer_institution.png': ['book-20-filled', 'soft-primary'],
  'customer_journal.png': ['notepad-20-filled', 'soft-primary'],
  'questionnaire_fill.png': ['form-20-filled', 'soft-primary'],

  // The workbench: the choice of applications, and what stands beside them.
  'icon_add.png': ['add-20-filled', 'soft-primary'],
  'icon_adds.png': ['subtract-circle-20-filled', 'red'],
  'icon_adds2.png': ['add-circle-20-filled', 'primary'],
  'xx.png': ['chat-20-regular', 'primary'],
  'notice.png': ['megaphone-20-filled', 'primary'],
  'todo.png': ['task-list-square-ltr-20-filled', 'primary'],
} satisfies IconTable
