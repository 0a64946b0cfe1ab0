/*
 * Serves the workbench's applications and the daily choice of each person. List joins a fixed
 * catalogue with the approval kinds offered to the caller's company, and adds the choice as one
 * string. Edit replaces that string whole, and List falls back to `USUAL` until a first Edit has
 * stored a row.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { text } from '../input.ts'

/** What launches an entry in the workbench. */
const Launch = { attendance: 1, approval: 2, knowledge: 3, micro: 4, personal: 6, link: 7, later: 8 } as const

const entries = (type: number, names: Record<string, string>) =>
  Object.entries(names).map(([field, field_name]) => ({ field, field_name, type, icon: '', icon_path: '' }))

/** The applications of the workbench by category, in the order in which they are shown. */
const catalogue = (origin: string) => ({
  attendance: entries(Launch.attendance, { attendance: '考勤打卡', attendance_statistics: '考勤统计' }),
  knowledge: entries(Launch.knowledge, {
    customer_notice: '企业公告',
    customer_institution: '企业制度',
    customer_journal: '日志汇报',
  }),
  micro: entries(Launch.micro, { questionnaire_fill: '智能填表' }),
  personnel: entries(Launch.personal, {
    corporate_book: '通讯录',
    my_file: '我的档案',
    pay_slip: '加密工资条',
    certificate: '开具证明',
    my_growth: '我的成长',
    my_contract: '我的合同',
  }),
  performance: entries(Launch.later, { performance: '目标绩效' }),
  caidan: [
    link('console', '管理后台', `${origin}/console/?#/`),
    link('shifts', '考勤后台', `${origin}/console/?#/workAttendance/basic/classes`),
    link('agreement', '服务协议', `${origin}/agreement/service.html`),
  ],
})

const link = (field: string, field_name: string, redirct_url: string) => ({
  field,
  field_name,
  type: Launch.link,
  icon: `icons/${field}.svg`,
  icon_path: `icons/${field}.svg`,
  redirct_url,
})

/**
 * The names are `field` values of the lists below: `approval_343` is what `requests` makes of a
 * kind whose `approval_type` is 343.
 */
const USUAL = 'attendance,approval_343,approval_366,corporate_book,pay_slip'

/** The applications of a company, and which of them a person uses every day, in his order. */
export function applications({ service, approvals }: House) {
  const { db } = service
  /** Whatever can be asked for is an application too. */
  const requests = (customer_id: number) =>
    approvals.offered(customer_id).map((kind) => ({
      ...approvals.kinds.entry(kind),
      field: kind.approval_type ? `approval_${kind.approval_type}` : 'approval_custom',
      type: Launch.approval,
    }))
  service.steps('daily applications', [
    `CREATE TABLE IF NOT EXISTS daily_applications (
      staff_id INTEGER PRIMARY KEY REFERENCES staff, used_list TEXT NOT NULL)`,
  ])

  // The catalogue is built anew for every request, because `service.origin` is set only once the
  // server listens, after this handler is registered. `??` falls back only when the person has no
  // row.
  const list = service.get('desktop/staff.IconSetting/List', {}, (me) => ({
    all_list: { approval: requests(me.customer_id), ...catalogue(service.origin) },
    used_list:
      db
        .prepare<[number], { used_list: string }>(
          'SELECT used_list FROM daily_applications WHERE staff_id = ?',
        )
        .get(me.staff_id)?.used_list ?? USUAL,
  }))

  // The names in the list are stored as sent, without a look at the catalogue; only the length is
  // limited, to 4,000 characters.
  service.post('desktop/staff.IconSetting/Edit', { used_list: text }, (me, { used_list }) => {
    if (used_list.length > 4_000) refuse('选择的应用过多')
    db.prepare('INSERT OR REPLACE INTO daily_applications (staff_id, used_list) VALUES (?, ?)').run(
      me.staff_id,
      used_list,
    )
    // The row belongs to the `staff_id`, but the push is addressed to the account.
    service.push(me.staff_account_id, { action: 'icon_setting' })
    return { used_list }
  })

  return { list }
}
