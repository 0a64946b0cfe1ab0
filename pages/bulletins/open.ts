import { defineAsyncComponent } from 'vue'

/**
 * What other modules may show of notices and institutions: one of them in a tab of a module, opened with
 * `{ ty: 'customer_notice', id }`, and in a column of another page:
 *
 *     <BulletinPanel field="customer_notice" :item-id="notice.relation_id" @changed="list.reload" />
 */
export const BulletinTab = defineAsyncComponent(() => import('./BulletinTab.vue'))
export const BulletinPanel = defineAsyncComponent(() => import('./BulletinPanel.vue'))
