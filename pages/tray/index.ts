/*
 * Registers the message window's page, its component loaded on demand.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('/message-window', 'MessageWindow', () => import('./MessageWindow.vue'))],
} satisfies Module
