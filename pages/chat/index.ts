import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('message', 'Message', () => import('./ChatPage.vue'))],
  kept: ['Message'],
  jumps: ['message'],
  navigation: [{ place: 1, path: '/message', name: 'Message', label: '消息', image: '00' }],
  windows: {
    QrCode: () => import('./groups/QrCard.vue'),
    Initiate: () => import('./groups/NewGroup.vue'),
    Person: () => import('./groups/Members.vue'),
    RequestsList: () => import('./groups/JoinRequests.vue'),
    Records: () => import('./records/ChatRecords.vue'),
    Forward: () => import('./forward/Forward.vue'),
    DrawerReplySetting: () => import('./phrases/PhraseSettings.vue'),
  },
  perRecord: {
    QrCode: ['group_id', 'uid', 'staff_id', 'staff_account_id'],
    Records: ['chat_id', 'group_id'],
  },
} satisfies Module
