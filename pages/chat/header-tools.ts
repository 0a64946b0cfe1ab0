import { openChildWindow } from '@/core/windows.ts'
import { openChatSettings } from './groups/settings.ts'
import type { ChatSession } from './types.ts'

/** A button at the right of an open chat's head. */
export interface HeaderToolbarEntry {
  /** Picture of the folder "message". */
  icon: string
  text: string
  run(session: ChatSession): unknown
}

export const headerTools: readonly HeaderToolbarEntry[] = [
  { icon: 'record.png', text: '聊天记录和文件', run: openRecords },
  { icon: 'set.png', text: '聊天设置', run: openChatSettings },
]

/** Everything that was said and sent in a chat, in a window of its own. */
export function openRecords({ name, group_id, id }: ChatSession) {
  openChildWindow({
    type: 'ext-internal',
    name: 'Records',
    winId: 'record',
    title: `${name}-聊天记录`,
    props: { group_id, chat_id: id },
    bounds: { width: 680, height: 760, resizable: true },
  })
}
