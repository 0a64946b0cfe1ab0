import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'

/** Reminds people of a punch that they have missed, and shows there what became of it. Times are `YYYY-MM-DD HH:mm:ss`. */
export function openReminders({ notices }: Pick<House, 'notices'>) {
  const about = (staff_id: number, time: string) => `${staff_id} ${time}`
  const state = (processing_status: 1 | 2, processing_status_cn: string, staff_approval_id = 0) => ({
    processing_status,
    processing_status_cn,
    staff_approval_id,
    approval_id: staff_approval_id,
  })
  const change = (staff_id: number, time: string, card: object) =>
    notices.change(NoticeType.attendanceException, about(staff_id, time), { card: { ...card } })

  return {
    remind(staff_id: number, time: string) {
      const content = `您在${time.slice(0, 16)}缺卡，请及时处理`
      notices.send(staff_id, {
        notice_type: NoticeType.attendanceException,
        title: '考勤异常提醒',
        content,
        about: about(staff_id, time),
        card: {
          ...state(1, '待处理'),
          day: time.slice(0, 10).replaceAll('-', ''),
          attendance_time: time.slice(11, 16),
        },
      })
    },
    asked: (staff_id: number, time: string, staff_approval_id: number) =>
      change(staff_id, time, state(2, '处理中', staff_approval_id)),
    settled: (staff_id: number, time: string) => change(staff_id, time, { processing_status_cn: '已处理' }),
    reopened: (staff_id: number, time: string) => change(staff_id, time, state(1, '待处理')),
  }
}
