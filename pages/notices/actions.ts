import { askDecision } from '@/approval/open.ts'
import { type ChatSession, closeAside, openAside } from '@/chat/open.ts'
import { alert } from '@/core/message.ts'
import { jumpTime, jumpToModule, openChildWindow } from '@/core/windows.ts'
import { useAction } from '@/kit/action.ts'
import { attendanceConfirm, readNotices } from './api.ts'
import type { Act, ApprovalNotice, Certificate, Exception, Notice } from './cards.ts'
import { kinds } from './kinds.ts'
import NoticePanel from './NoticePanel.vue'

/** What the buttons of the cards do. `changed` runs when the service has something new to tell. */
export function useNoticeActions(session: ChatSession, changed: () => unknown) {
  const confirm = useAction((notice: Notice) => attendanceConfirm(notice.confirm_send_id as number), {
    ask: { text: '我已知晓，确认该条考勤记录吗?', title: '温馨提示', ok: '确认无误' },
    ok: '确认成功',
    then: changed,
  })

  /** Whoever opens a notice has read it. */
  function read({ id, is_read }: Notice) {
    if (Number(is_read) === 1) return
    readNotices(session.id, id).then(changed, (error) => console.warn('处理消息未读数失败:', error))
  }
  const kind = kinds[Number(session.notice_type)]!
  function open(notice: Notice) {
    if (kind.panel && notice[kind.key])
      openAside(NoticePanel, { key: notice.id, kind, notice, onChanged: changed })
  }

  const decide = (decision: 'agree' | 'refuse', { id, approval_id }: ApprovalNotice) =>
    askDecision({ decision, approval: approval_id, notice: id, onDone: () => (closeAside(), changed()) })

  const acts: Partial<Record<Act, (notice: Notice) => unknown>> = {
    open,
    confirm: confirm.run,
    repair: (notice) => repair(notice as Exception),
    reason: (notice) => alert((notice as Certificate).remark ?? '', { title: '拒绝原因' }),
    agree: (notice) => decide('agree', notice as ApprovalNotice),
    refuse: (notice) => decide('refuse', notice as ApprovalNotice),
    archive: () =>
      openChildWindow({
        type: 'ext-internal',
        name: 'MyFile',
        title: '我的档案',
        bounds: { width: 450, height: 660, resizable: false },
      }),
  }
  return (act: Act, notice: Notice) => {
    read(notice)
    return acts[act]?.(notice)
  }
}

/** Asks for the missing punch to be added; the form begins with its time. */
function repair({ day, attendance_time = '' }: Exception) {
  const date = String(day ?? '').replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
  const item = {
    approval_type: 344,
    template_id: 0,
    approval_type_cn: '补卡',
    staff_approval_id: 0,
    timeV: date && `${date} ${attendance_time}`.trim(),
  }
  jumpToModule('approval', { type: 'approval_other', item: JSON.stringify(item), time: jumpTime() })
}
