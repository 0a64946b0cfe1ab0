import { askDecision, requestCardRepair } from '@/approval/open.ts'
import { type ChatSession, closeAside, openAside } from '@/chat/open.ts'
import { alert } from '@/core/message.ts'
import { jumpTime, jumpToModule } from '@/core/windows.ts'
import { writeTab } from '@/journal/open.ts'
import { useAction } from '@/kit/action.ts'
import { openForm } from '@/questionnaire/open.ts'
import { openMyFile } from '@/workbench/open.ts'
import { attendanceConfirm, readNotices } from './api.ts'
import type {
  NoticeAction,
  ApprovalNotice,
  CertificateNotice,
  Exception,
  FormNotice,
  JournalNotice,
  NoticeItem,
} from './cards.ts'
import { takeClicks } from './clicks.ts'
import { noticeKinds } from './kinds.ts'
import NoticePanel from './NoticePanel.vue'

/** What the buttons of the cards do. `changed` runs when the service has something new to tell. */
export function useNoticeActions(session: ChatSession, changed: () => unknown) {
  const kind = noticeKinds[Number(session.notice_type)]!
  const confirm = useAction((notice: NoticeItem) => attendanceConfirm(notice.confirm_send_id as number), {
    ask: { text: '我已知晓，确认该条考勤记录吗?', title: '温馨提示', ok: '确认无误' },
    ok: '确认成功',
    then: changed,
  })

  /** Whoever opens a notice has read it, unless there is a lock before it: then the service knows when it was. */
  function read({ id, is_read }: NoticeItem) {
    if (kind.locked || Number(is_read) === 1) return
    readNotices(session.id, id).then(changed, (error) => console.warn('处理消息未读数失败:', error))
  }
  function openNoticePanel(notice: NoticeItem) {
    if (kind.panel && notice[kind.key])
      openAside(NoticePanel, { key: notice.id, kind, notice, onChanged: changed })
  }

  const decide = (decision: 'agree' | 'refuse', notice: ApprovalNotice) =>
    askDecision({
      decision,
      approval: notice.approval_id,
      title: kind.card(notice).title,
      notice: notice.id,
      onDone: () => (closeAside(), changed()),
    })

  const acts: Partial<Record<NoticeAction, (notice: NoticeItem) => unknown>> = {
    open: openNoticePanel,
    confirm: confirm.run,
    repair: (notice) => repair(notice as Exception),
    reason: (notice) => alert((notice as CertificateNotice).remark ?? '', { title: '拒绝原因' }),
    agree: (notice) => decide('agree', notice as ApprovalNotice),
    refuse: (notice) => decide('refuse', notice as ApprovalNotice),
    archive: openMyFile,
    write: (notice) => writeJournal(notice as JournalNotice),
    fill: (notice) => {
      const { questionnaire_list_id, status } = notice as FormNotice
      openForm(questionnaire_list_id, Number(status) === 1)
    },
  }
  const taken = takeClicks()
  return (act: NoticeAction, notice: NoticeItem) => {
    read(notice)
    if (act === 'reason' || taken()) return acts[act]?.(notice)
  }
}

/** The form begins with the time that is missing. */
function repair({ day, attendance_time = '' }: Exception) {
  const date = String(day ?? '').replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
  requestCardRepair(date && `${date} ${attendance_time}`.trim())
}

/** Begins a journal of the kind that the reminder asks for; the page that writes it finds there what to open. */
function writeJournal({ journal_setting_id }: JournalNotice) {
  const item = JSON.stringify(writeTab('establish', journal_setting_id))
  jumpToModule('knowledgeManagement', { type: 'knowledgeManagement_other', item, time: jumpTime() })
}
