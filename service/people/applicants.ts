/*
 * Takes applications to join a company from people who don't work there, and lets those with the
 * right to take on employees list, answer and delete them. An application starts as waiting and is
 * answered once, with accepted or refused; acceptance makes the applicant a member of the company.
 * The checks rely on `refuse` ending the request, since the code after it counts on what was
 * checked. The routes of the personnel side stay within the company of the person who calls.
 */
import { refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, orText, page, text } from '../input.ts'

/**
 * These numbers are stored. The column's default of 1 has to stay the same as `waiting`, because
 * the INSERT below names no status.
 */
const Status = { waiting: 1, accepted: 2, refused: 3 }
/**
 * The words that `expire_days` knows; with any other there is no number of days.
 */
const DAYS: Record<string, number> = { week: 7, month: 30 }

interface Application {
  non_staff_apply_id: number
  staff_account_id: number
  customer_id: number
  apply_status: number
}

/** People who are on no list of a company ask to join it, and its personnel department answers. */
export function applicants({ service, people }: House) {
  const { db, clock } = service
  service.steps('applicants', [
    `CREATE TABLE IF NOT EXISTS applicants (
      non_staff_apply_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
      staff_account_id INTEGER NOT NULL REFERENCES accounts, real_name TEXT NOT NULL, apply_reason TEXT NOT NULL,
      apply_time TEXT NOT NULL, apply_status INTEGER NOT NULL DEFAULT 1, examine_time TEXT NOT NULL DEFAULT '')`,
  ])

  // The applicant may work nowhere yet, so this route goes by his account and not by a staff id.
  service.personal(
    'POST',
    'desktop/staff.Company/nonStaffApplyJoin',
    { customer_id: num, real_name: text, apply_reason: text },
    (me, { customer_id, real_name, apply_reason }) => {
      if (!people.company(customer_id)) refuse('企业不存在')
      if (people.staffOf(me.staff_account_id, customer_id)) refuse('您已加入该企业')
      if (!real_name.trim()) refuse('请输入姓名')
      if (!apply_reason.trim()) refuse('请输入申请理由')
      // Only an open application stands in the way. After a refusal he can apply again, and the
      // old row stays beside the new one.
      const waiting = db
        .prepare(
          'SELECT 1 FROM applicants WHERE customer_id = ? AND staff_account_id = ? AND apply_status = ?',
        )
        .get(customer_id, me.staff_account_id, Status.waiting)
      if (waiting) refuse('您的申请正在审核中，请耐心等待')
      db.prepare(
        `INSERT INTO applicants (customer_id, staff_account_id, real_name, apply_reason, apply_time)
         VALUES (?, ?, ?, ?, ?)`,
      ).run(customer_id, me.staff_account_id, real_name.trim(), apply_reason.trim(), clock.stamp())
      return say('提交成功')
    },
  )

  const needRight = (staff_id: number) => {
    if (!people.may(staff_id, 'entry_employee')) refuse('您没有审核入职申请的权限')
  }
  // Looks up by id and company together, so an application to another company is as good as
  // missing. The whole list is resolved before a caller's loop begins: one unknown id refuses the
  // request before the first row changes.
  const inCompany = (customer_id: number, chosen: number[]) =>
    chosen.map(
      (id) =>
        db
          .prepare<[number, number], Application>(
            'SELECT * FROM applicants WHERE non_staff_apply_id = ? AND customer_id = ?',
          )
          .get(id, customer_id) ?? refuse('申请不存在或已被删除'),
    )

  service.get(
    'desktop/hr.NonStaffApply/list',
    { page, page_size: orNum(10), real_name: orText(), apply_status: orNum(), expire_days: orText() },
    (me, { page, page_size, real_name, apply_status, expire_days }) => {
      needRight(me.staff_id)
      // Keeps a page between 1 and 200 rows: 0 becomes 1 and 500 becomes 200. With a size of 10,
      // page 3 starts at offset 20.
      const size = Math.min(Math.max(page_size, 1), 200)
      const days = DAYS[expire_days]
      // A week back is 7 × 86,400,000 = 604,800,000 ms before now. Times are compared as text,
      // which needs stamps that sort in the order of time.
      const filter = {
        customer_id: me.customer_id,
        real_name,
        apply_status,
        since: days ? clock.stamp(clock.now() - days * 86_400_000) : '',
      }
      // Rows and total share this part, so the total counts what the filter finds and not just the
      // page. A status of 0 lets every state through.
      const from = `FROM applicants p JOIN accounts a USING (staff_account_id)
        WHERE p.customer_id = @customer_id AND instr(p.real_name, @real_name)
          AND (@apply_status = 0 OR apply_status = @apply_status) AND apply_time >= @since`
      return {
        list: {
          data: db
            .prepare(
              `SELECT non_staff_apply_id, 0 AS staff_id, p.real_name, a.avatar, a.mobile, apply_reason, apply_time,
                 CAST(apply_status AS TEXT) AS apply_status, examine_time ${from}
               ORDER BY non_staff_apply_id DESC LIMIT ${size} OFFSET ${(page - 1) * size}`,
            )
            .all(filter),
          total: db.prepare<[object], { total: number }>(`SELECT COUNT(*) AS total ${from}`).get(filter)!
            .total,
        },
      }
    },
  )

  service.post(
    'desktop/hr.NonStaffApply/toExamine',
    { non_staff_apply_id: ids, apply_status: num },
    (me, { non_staff_apply_id, apply_status }) => {
      needRight(me.staff_id)
      // Waiting is no answer, so an application can't be set back to it.
      if (apply_status !== Status.accepted && apply_status !== Status.refused) refuse('请选择审核类型')
      for (const { non_staff_apply_id: id, staff_account_id, ...one } of inCompany(
        me.customer_id,
        non_staff_apply_id,
      )) {
        if (one.apply_status !== Status.waiting) refuse('申请已审核')
        db.prepare(
          'UPDATE applicants SET apply_status = ?, examine_time = ? WHERE non_staff_apply_id = ?',
        ).run(apply_status, clock.stamp(), id)
        // He may have become a member in another way since he applied; then only the application
        // is closed and he isn't joined a second time.
        if (apply_status === Status.accepted && !people.staffOf(staff_account_id, me.customer_id))
          people.join(staff_account_id, me.customer_id, clock.today())
      }
    },
  )

  service.post(
    'desktop/hr.NonStaffApply/delete',
    { non_staff_apply_id: ids },
    (me, { non_staff_apply_id }) => {
      needRight(me.staff_id)
      for (const one of inCompany(me.customer_id, non_staff_apply_id)) {
        // Waiting and refused applications can go. Once a waiting one is deleted, nothing here
        // keeps the person from applying again.
        if (one.apply_status === Status.accepted) refuse('已通过的申请不能删除')
        db.prepare('DELETE FROM applicants WHERE non_staff_apply_id = ?').run(one.non_staff_apply_id)
      }
    },
  )
}
