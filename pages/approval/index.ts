/*
 * Declares the page, menu entry and windows of approvals to the module kit, with views behind
 * dynamic imports so that they don't load along with this declaration.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('approval', 'Approval', () => import('./workspace/ApprovalWorkspace.vue'))],
  jumps: ['approval'],
  navigation: [{ place: 3, path: '/approval', name: 'Approval', label: 'OA审批', image: '03' }],
  windows: {
    Approval: () => import('./detail/ApprovalWindow.vue'),
    RelationApproval: () => import('./related/RelationApproval.vue'),
    Myhistoryapproval: () => import('./history/MonthHistory.vue'),
  },
  perRecord: {
    Approval: ['staff_approval_id', 'approval_id', 'id'],
    Myhistoryapproval: ['uid', 'staff_id', 'staff_account_id'],
  },
  // Imported inside the function, so the sending code loads only once this is called.
  catchUp: async () => (await import('./form/sending.ts')).finishSendings(),
} satisfies Module
