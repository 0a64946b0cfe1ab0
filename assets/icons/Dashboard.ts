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
  'customer_journal.png': ['notepad-20-filled', 'primary'],
} satisfies IconTable
