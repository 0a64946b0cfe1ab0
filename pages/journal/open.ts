import { defineAsyncComponent } from 'vue'
import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'

/** What other modules may show of journals: one of them in a column of their own, or over the window. */
export const JournalDetail = defineAsyncComponent(() => import('./detail/JournalDetail.vue'))
export const showJournal = (journalId: Id) =>
  showOver(() => import('./detail/JournalDrawer.vue'), { journalId })
export { findJournals, type JournalListRow } from './api.ts'
export { writeTab } from './tabs.ts'
