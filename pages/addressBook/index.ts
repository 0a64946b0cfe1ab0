/*
 * Declares the address book as a module; its page and window are imported only when their
 * functions are called.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('addressBook', 'AddressBook', () => import('./AddressBook.vue'))],
  jumps: ['addressBook'],
  navigation: [{ place: 6, path: '/addressBook', name: 'AddressBook', label: '通讯录', image: '06' }],
  windows: { AddFriend: () => import('./AddFriend.vue') },
} satisfies Module
