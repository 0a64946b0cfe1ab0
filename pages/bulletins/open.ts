import { defineAsyncComponent } from 'vue'

/**
 * What other modules may show of notices and institutions: one of them in a tab of a module, opened with
 * `{ ty: 'customer_notice', id }`, and in a column of another page, which has a title and can be closed:
 *
 *     openAside(BulletinPanel, { field: 'customer_notice', itemId: notice.relation_id, onChanged: loadSessions })
 */
export const BulletinTab = defineAsyncComponent(() => import('./BulletinTab.vue'))
export const BulletinPanel = defineAsyncComponent(() => import('./BulletinPanel.vue'))
