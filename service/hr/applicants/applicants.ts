/*
 * Takes in requests to join a company and lets its personnel department list, answer and delete
 * them. A request is stored under the company but for an account, because the person is not on its
 * staff yet. Acceptance marks the request and then enters the person as an employee; refusal only
 * marks it. A person can have one waiting request per company, and a request that has been
 * answered cannot be answered again.
 */
import dayjs from 'dayjs'
import { refuse, say } from '../../frame.ts'
import { paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import { records } from '../../ground/records.ts'
import { mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, must, num, orNum, orText } from '../../input.ts'
import type { Employees } from '../employees/employees.ts'

const Status = { waiting: 1, accepted: 2, refused: 3 }

/** The first day of the present week, which begins on Monday, or month; empty for all times. */
const since = (range: string, now: number) => {
  const today = dayjs(now)
  // dayjs counts Sunday as 0, so the shift turns Monday into 0 days back and Sunday into 6.
  // Wednesday 2026-03-11 gives (3 + 6) % 7 = 2, hence 2026-03-09.
  if (range === 'week') return today.subtract((today.day() + 6) % 7, 'day').format('YYYY-MM-DD')
  return range === 'month' ? today.format('YYYY-MM-01') : ''
}

/** People who are on no list of a company ask to join it, and its personnel department answers. */
export function applicants(house: House, employees: Employees) {
  const { service, people } = house
  const { clock } = service
  const applications = records(house, 'join_applications', {
    id: 'non_staff_apply_id',
    fields: {
      staff_account_id: num,
      real_name: mustName('请输入姓名'),
      apply_reason: must('请输入申请理由'),
      apply_status: orNum(Status.waiting),
      examine_time: orText(),
    },
    by: ['staff_account_id', 'apply_status'],
    search: ['real_name'],
  })
  // The order counts: the second step copies the rows of the first step's table, with `apply_time`
  // becoming `create_time`, and then drops that table. The third rewrites only names that
  // `person_name` would alter.
  service.steps('applicants', [
    `CREATE TABLE IF NOT EXISTS applicants (
      non_staff_apply_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
      staff_account_id INTEGER NOT NULL REFERENCES accounts, real_name TEXT NOT NULL, apply_reason TEXT NOT NULL,
      apply_time TEXT NOT NULL, apply_status INTEGER NOT NULL DEFAULT 1, examine_time TEXT NOT NULL DEFAULT '')`,
    `INSERT INTO join_applications (customer_id, create_time, update_time, data)
       SELECT customer_id, apply_time, apply_time, json_object('staff_account_id', staff_account_id,
         'real_name', real_name, 'apply_reason', apply_reason, 'apply_status', apply_status, 'examine_time', examine_time)
       FROM applicants;
     DROP TABLE applicants`,
    `UPDATE join_applications SET data = json_set(data, '$.real_name', person_name(data ->> 'real_name'))
     WHERE data ->> 'real_name' <> person_name(data ->> 'real_name')`,
  ])

  service.personal(
    'POST',
    'desktop/staff.Company/nonStaffApplyJoin',
    { customer_id: num, real_name: mustName('请输入姓名'), apply_reason: must('请输入申请理由') },
    ({ staff_account_id }, { customer_id, apply_reason, ...said }) => {
      if (!people.company(customer_id)) refuse('企业不存在')
      if (people.staffOf(staff_account_id, customer_id)) refuse('您已加入该企业')
      const there = { customer_id, staff_id: 0 }
      // Serves both as the filter for a request that is still open and as the start of the new
      // record, so the two cannot drift apart. A refused request does not match it, so the person
      // may ask again.
      const open = { staff_account_id, apply_status: Status.waiting }
      if (applications.all(there, open).length) refuse('您的申请正在审核中，请耐心等待')
      // Whoever has a name already keeps it in every company.
      const real_name = people.account(staff_account_id)!.real_name || said.real_name
      applications.add(there, { ...open, real_name, apply_reason, examine_time: '' })
      return say('提交成功')
    },
  )

  const { get, post } = service.for('entry_employee')
  const list = get(
    'desktop/hr.NonStaffApply/list',
    { ...paging, real_name: orText(), apply_status: orNum(), expire_days: orText() },
    (me, { real_name, apply_status, expire_days, ...where }) => {
      // A status of 0 is turned into the empty text, so that the list is not narrowed to a status
      // that no application has.
      const found = applications.list(me, {
        ...where,
        search_value: personName(real_name),
        apply_status: apply_status || '',
        create_time: { from: since(expire_days, clock.now()) },
      })
      const data = found.data.map(({ staff_account_id, create_time, ...one }) => {
        const { avatar, mobile } = people.account(staff_account_id)!
        return {
          ...one,
          staff_id: 0,
          avatar,
          mobile,
          apply_time: create_time,
          apply_status: String(one.apply_status),
          /** 1 for somebody who left and is not to come back. */
          is_black: Number(people.isBarred(staff_account_id, me.customer_id)),
        }
      })
      return { list: { ...found, data } }
    },
  )

  post(
    'desktop/hr.NonStaffApply/toExamine',
    { non_staff_apply_id: ids, apply_status: num },
    (me, { non_staff_apply_id: chosen, apply_status }) => {
      // Waiting is a valid status but no answer, so 1 is turned away here along with unknown
      // numbers.
      if (apply_status !== Status.accepted && apply_status !== Status.refused) refuse('请选择审核类型')
      for (const id of chosen) {
        const { staff_account_id, ...one } = applications.one(me, id)
        if (one.apply_status !== Status.waiting) refuse('申请已审核')
        // The mark is written before `employees.add`, which may still refuse, as for somebody on
        // the blacklist. The test then expects the application to be waiting, so a refusal has to
        // undo this change too.
        applications.change(me, { non_staff_apply_id: id, apply_status, examine_time: clock.stamp() })
        // Somebody may have been entered by another way since he applied. His request is then
        // accepted without a second entry.
        if (apply_status === Status.accepted && !people.staffOf(staff_account_id, me.customer_id)) {
          const { real_name, mobile } = people.account(staff_account_id)!
          // The account's name wins over the one in the application, which is written to the
          // account only if that has none.
          if (!real_name) people.changeAccount(staff_account_id, { real_name: one.real_name })
          employees.add(me, { real_name: real_name || one.real_name, mobile })
        }
      }
    },
  )

  post('desktop/hr.NonStaffApply/delete', applications.chosen, (me, chosen) => {
    // The check runs over the whole choice before anything is removed, so one accepted application
    // keeps all the chosen ones. An id that is not found passes it.
    if (chosen.non_staff_apply_id.some((id) => applications.find(me, id)?.apply_status === Status.accepted))
      refuse('已通过的申请不能删除')
    applications.remove(me, chosen)
  })

  return { list }
}
