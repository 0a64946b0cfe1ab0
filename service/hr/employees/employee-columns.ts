import { pipe, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { dictionary, type DictionaryTitle } from '../../ground/dictionaries.ts'
import type { House } from '../../house.ts'
import { must, orText } from '../../input.ts'

/** Something that people write as a name, and records keep as a number. */
const named = (what: string, list: () => readonly (readonly [id: number, name: string])[]) =>
  pipe(
    orText(),
    transform((text) => {
      const name = text.trim()
      if (!name) return 0
      return list().find(([, known]) => known === name)?.[0] ?? refuse(`${what}“${name}”不存在`)
    }),
  )
const coded = (title: DictionaryTitle) =>
  named(title, () => dictionary(title).map((choice) => [choice.id, choice.title]))

/** A day, also where somebody has written 2026/1/31. */
export const writtenDay = (what: string) =>
  pipe(
    orText(),
    transform((text) =>
      text
        .trim()
        .replaceAll(/[/.]/g, '-')
        .replace(/-(\d)(?!\d)/g, '-0$1'),
    ),
    transform((text) => (/^(\d{4}-\d\d-\d\d)?$/.test(text) ? text : refuse(`${what}应写成2026-01-31`))),
  )

/** Employees in a workbook. The titles are those of an exported roster, so that it can go out and come back. */
export function employeeColumns({ people, options }: House, me: Member) {
  const departments = people.departments(me.customer_id)
  const posts = people.posts(me.customer_id)
  const { job_list, contract_company_list } = options.dropDown(me, 'job_list', 'contract_company_list')
  return {
    real_name: ['姓名', must('请填写姓名')],
    mobile: ['手机号码', must('请填写手机号码')],
    depart_id: [
      '部门',
      pipe(
        named('部门', () => departments.map((one) => [one.depart_id, one.depart_name])),
        transform((id) => id || refuse('请填写部门')),
      ),
    ],
    code: ['工号', orText(), 'may be missing'],
    id_card: ['证件号码', orText(), 'may be missing'],
    sex: ['性别', named('性别', () => [[1, '男'], [2, '女']]), 'may be missing'], // prettier-ignore
    post_id: [
      '岗位',
      named('岗位', () => posts.map((one) => [one.post_id, one.post_name])),
      'may be missing',
    ],
    job_id: [
      '职务',
      named('职务', () => job_list.map((one) => [one.job_id, one.job_name])),
      'may be missing',
    ],
    employee_type: ['工作性质', coded('员工类型'), 'may be missing'],
    employee_status: ['员工状态', coded('员工状态'), 'may be missing'],
    entry_time: ['入职日期', writtenDay('入职日期'), 'may be missing'],
    probation_type: ['试用期', coded('试用时间'), 'may be missing'],
    to_formal_time: ['转正日期', writtenDay('转正日期'), 'may be missing'],
    customer_contract_company_id: [
      '合同公司',
      named('合同公司', () => contract_company_list.map((one) => [one.id, one.company_name])),
      'may be missing',
    ],
    work_location: ['工作地点', orText(), 'may be missing'],
    mailbox: ['个人邮箱', orText(), 'may be missing'],
    remarks_job: ['备注', orText(), 'may be missing'],
  } as const
}
