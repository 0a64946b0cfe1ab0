/*
 * Sends a first release notice to the people one can sign in as, unless the database already holds
 * a notice session.
 */
import type { House } from '../house.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { NoticeType } from './kinds.ts'

/**
 * The outer `content` is the plain preview. In a list entry the card is spread over it, so readers
 * get the HTML there.
 */
const RELEASE = {
  notice_type: NoticeType.systemUpdate,
  title: 'Velqa桌面端1.0正式发布',
  content: '聊天、通讯录和审批，在一个窗口里完成。',
  card: {
    short_content: '聊天、通讯录和审批，在一个窗口里完成。',
    content: `
      <p>感谢使用Velqa桌面端，这一版带来：</p>
      <ul>
        <li><b>聊天</b>：历史消息随时翻看，断网时写下的内容会在恢复后自动发出。</li>
        <li><b>通讯录</b>：按组织架构找到同事，也可以添加企业外的好友。</li>
        <li><b>通知</b>：审批、公告和工资条各归各处，未读一目了然。</li>
      </ul>
      <p>使用中有任何想法，欢迎告诉我们。</p>`,
  },
}

/** The people one signs in as find a first notice. */
export function seedNotices({ service, people, notices }: House) {
  // A session of any person and kind counts, so a second start on the same data sends nothing.
  if (service.db.prepare('SELECT 1 FROM notice_sessions').get()) return
  notices.send(
    peopleToSignInAs(people).map((one) => one.staff_id),
    RELEASE,
  )
}
