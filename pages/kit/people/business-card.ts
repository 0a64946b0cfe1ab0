import type { Id } from '@bridge'
import { openChildWindow } from '@/core/windows.ts'

/** Shows a person's card in a window of its own. */
export const openBusinessCard = (uid: Id, more: { customer_id?: Id; my_chat_id?: Id } = {}) =>
  openChildWindow({
    type: 'ext-internal',
    name: 'BusinessCard',
    winId: 'business-card',
    props: { uid, type: 'add-friend', ...more },
    bounds: { width: 320, height: 440, resizable: false },
  })
