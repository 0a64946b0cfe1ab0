import { ApprovalType } from '../approval/codes.ts'
import { refuse } from '../frame.ts'
import { choiceTitle, dictionary } from '../ground/dictionaries.ts'
import type { House } from '../house.ts'
import { must, num, orDate, orNum, orText } from '../input.ts'
import { PROBATION, type Staff } from '../people/directory.ts'
import { addDays, isDay } from './dates.ts'
import type { Employees } from './employees.ts'
import { openPlannedChanges } from './planned-changes.ts'

const REGULAR = 53
const LEAVING = 54
const LEFT = 55
const SECONDMENT = 385
const MOVES: Record<number, string> = { 81: '调岗', 82: '晋级', 178: '降级', [SECONDMENT]: '借调' }
const BLACKLIST: Record<number, string> = { 1: '加入黑名单', 2: '不加入黑名单' }

/** Requests to take people on, make them regular, move them and let them go. */
export function personnelRequests(house: House, employees: Employees) {
  const { service, people, options, approvals } = house
  const planned = openPlannedChanges(house, employees)

  const lists = (me: Staff) => {
    const { contract_company_list, ...others } = options.dropDown(
      me,
      'post_list',
      'job_list',
      'contract_company_list',
      'dictionary_list',
    )
    return { ...others, customer_contract_company_list: contract_company_list }
  }
  const named = {
    depart: (id: number) => people.department(id)?.depart_name ?? '',
    post: (me: Staff, id: number) =>
      lists(me).post_list.find(({ post_id }) => post_id === id)?.post_name ?? '',
    job: (me: Staff, id: number) => lists(me).job_list.find(({ job_id }) => job_id === id)?.job_name ?? '',
    company: (me: Staff, id: number) =>
      lists(me).customer_contract_company_list.find((one) => one.id === id)?.company_name ?? '',
  }
  const about = (me: Staff, staff_id: number) => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('请选择申请人')
  }
  /** What the forms show of somebody. */
  function known(me: Staff, staff_id: number) {
    const employee = employees.one(me, about(me, staff_id).staff_id)
    return {
      staff_id,
      real_name: employee.real_name,
      entry_time: employee.entry_time,
      expect_to_formal_time:
        employee.employee_status === PROBATION && isDay(employee.to_formal_time)
          ? employee.to_formal_time
          : '0000-00-00',
      to_formal_time: employee.to_formal_time,
      depart_cn: employee.depart_name,
      post_cn: employee.post_name,
      job_cn: named.job(me, employee.job_id),
      company_cn: named.company(me, employee.customer_contract_company_id),
    }
  }
  service.get('desktop/approval.StaffApproval/staffInfo', { staff_id: num }, (me, { staff_id }) =>
    known(people.staff(me.staff_id)!, staff_id),
  )

  approvals.register({
    type: ApprovalType.onboarding,
    call: 'sendEmployeeApproval',
    fields: {
      applicant_name: must('请输入申请人（员工姓名）'),
      mobile: must('请输入手机号'),
      sex: num,
      depart_id: orNum(),
      post_id: orNum(),
      employee_type: orNum(),
      entry_date: must('请选择入职日期'),
      probation_type: orNum(),
      expect_to_formal_time: orDate,
      customer_contract_company_id: orNum(),
      post_duty: orText(),
    },
    settings: (me) => ({
      ...lists(me),
      probation_type_list: Object.fromEntries(
        dictionary('试用时间').map(({ dictionary_id }, months) => [dictionary_id, months]),
      ),
    }),
    read(form, me) {
      employees.checkNew(me, { real_name: form.applicant_name, mobile: form.mobile })
      return {
        condition: { depart_id: form.depart_id },
        lines: [
          ['applicant_name', '姓名', form.applicant_name],
          ['mobile', '手机号', form.mobile],
          ['sex', '性别', form.sex === 2 ? '女' : '男'],
          ['depart_id', '入职部门', named.depart(form.depart_id)],
          ['post_id', '入职岗位', named.post(me, form.post_id)],
          ['employee_type', '员工类型', choiceTitle('员工类型', form.employee_type)],
          ['entry_date', '入职日期', form.entry_date],
          ['probation_type', '试用期', choiceTitle('试用时间', form.probation_type)],
          ['expect_to_formal_time', '转正日期', form.expect_to_formal_time],
          ['customer_contract_company_id', '合同公司', named.company(me, form.customer_contract_company_id)],
          ['post_duty', '岗位职责', form.post_duty],
        ],
      }
    },
    approved(id, { applicant_name, entry_date, expect_to_formal_time, post_duty: _duty, ...form }, me) {
      planned.join(id, me, entry_date, {
        ...form,
        real_name: applicant_name,
        entry_time: entry_date,
        to_formal_time: expect_to_formal_time,
      })
    },
    undone: planned.undo,
  })

  approvals.register({
    type: ApprovalType.regularisation,
    call: 'sendFormalApproval',
    fields: {
      applicant: num,
      to_formal_time: must('请选择实际转正日期'),
      work_and_achievement: orText(),
      problems_and_improvement: orText(),
      comments_and_suggestions: orText(),
    },
    read(form, me) {
      const staff = about(me, form.applicant)
      if (staff.staff_status !== PROBATION) refuse(`${staff.real_name}不在试用期，无需转正`)
      const { entry_time, expect_to_formal_time } = known(me, staff.staff_id)
      return {
        staff_id: staff.staff_id,
        condition: { staff_id: staff.staff_id },
        lines: [
          ['applicant', '申请人', staff.real_name],
          ['entry_time', '入职日期', entry_time],
          [
            'expect_to_formal_time',
            '计划转正日期',
            isDay(expect_to_formal_time) ? expect_to_formal_time : '',
          ],
          ['to_formal_time', '实际转正日期', form.to_formal_time],
          ['work_and_achievement', '试用期内主要的工作和成绩', form.work_and_achievement],
          ['problems_and_improvement', '存在问题及改进意见', form.problems_and_improvement],
          ['comments_and_suggestions', '对公司的意见和建议', form.comments_and_suggestions],
        ],
      }
    },
    approved: (id, { applicant, to_formal_time }, me) =>
      planned.change(id, me, to_formal_time, applicant, { employee_status: REGULAR, to_formal_time }),
    undone: planned.undo,
  })

  approvals.register({
    type: ApprovalType.jobChange,
    call: 'sendAbnormalApproval',
    fields: {
      applicant: num,
      abnormal_type: num,
      change_department: orNum(),
      change_post: orNum(),
      change_job: orNum(),
      change_customer_contract_company_id: orNum(),
      date: must('请选择生效日期'),
      end_date: orDate,
      abnormal_remarks: orText(),
    },
    settings: lists,
    read(form, me) {
      const { applicant: staff_id, change_department: depart_id, abnormal_type, date, end_date } = form
      const before = known(me, staff_id)
      const isSecondment = abnormal_type === SECONDMENT
      if (isSecondment && end_date <= date) refuse('借调结束日期必须晚于生效日期')
      return {
        staff_id,
        condition: { staff_id, depart_id, abnormal_type },
        lines: [
          ['applicant', '申请人', before.real_name],
          ['old_depart_cn', '原部门', before.depart_cn],
          ['old_post_cn', '原岗位', before.post_cn],
          ['old_job_cn', '原职务', before.job_cn],
          ['old_company_cn', '原合同公司', before.company_cn],
          ['abnormal_type', '异动类型', MOVES[abnormal_type] ?? refuse('请选择异动类型')],
          ['change_department', '新部门', named.depart(depart_id)],
          ['change_post', '新岗位', named.post(me, form.change_post)],
          ['change_job', '新职务', named.job(me, form.change_job)],
          [
            'change_customer_contract_company_id',
            '新合同公司',
            named.company(me, form.change_customer_contract_company_id),
          ],
          ['date', '生效日期', date],
          ...(isSecondment ? [['end_date', '借调结束日期', end_date] as [string, string, string]] : []),
          ['abnormal_remarks', '备注', form.abnormal_remarks],
        ],
      }
    },
    approved(id, form, me) {
      const { applicant, abnormal_type, date, end_date } = form
      const place = {
        depart_id: form.change_department,
        post_id: form.change_post,
        job_id: form.change_job,
        customer_contract_company_id: form.change_customer_contract_company_id,
      }
      const keys = (Object.keys(place) as (keyof typeof place)[]).filter((key) => place[key])
      const those = (from: typeof place) => Object.fromEntries(keys.map((key) => [key, from[key]]))
      planned.change(id, me, date, applicant, those(place))
      if (abnormal_type === SECONDMENT)
        planned.change(id, me, addDays(end_date, 1), applicant, those(employees.one(me, applicant)))
    },
    undone: planned.undo,
  })

  approvals.register({
    type: ApprovalType.resignation,
    call: 'sendDimissionApproval',
    fields: {
      applicant: num,
      mobile: orText(),
      expect_dimission_date: must('请选择计划离职日期'),
      dimission_reason_type: orNum(),
      dimission_reason: num,
      is_black: orNum(),
      inherit_staff_id: orNum(),
      remarks: orText(),
    },
    settings: (me) => ({
      info: known(me, me.staff_id),
      open_black_list: 1,
      dimission_reason_list: options.dropDown(me, 'dimission_reason_list').dimission_reason_list,
    }),
    read(form, me) {
      const staff = about(me, form.applicant)
      if (staff.role === 'owner') refuse('超级管理员不能离职，请先转让企业')
      const heir = form.inherit_staff_id ? about(me, form.inherit_staff_id) : undefined
      if (heir?.staff_id === staff.staff_id) refuse('离职转让人不能是离职人员')
      return {
        staff_id: staff.staff_id,
        condition: { staff_id: staff.staff_id },
        lines: [
          ['applicant', '申请人', staff.real_name],
          ['depart_cn', '所在部门', staff.depart_name],
          ['entry_time', '入职日期', staff.entry_date],
          ['expect_dimission_date', '计划离职日期', form.expect_dimission_date],
          [
            'dimission_reason',
            '离职原因',
            choiceTitle('离职原因', form.dimission_reason) || refuse('请选择离职原因'),
          ],
          ['is_black', '离职黑名单', BLACKLIST[form.is_black] ?? ''],
          ['inherit_staff_id', '离职转让人', heir?.real_name ?? ''],
          ['remarks', '备注', form.remarks],
        ],
      }
    },
    approved(id, form, me) {
      const { applicant, expect_dimission_date: date, dimission_reason, inherit_staff_id } = form
      planned.change(id, me, service.clock.today(), applicant, { employee_status: LEAVING })
      const is_black = Number(form.is_black === 1)
      const left = { employee_status: LEFT, dimission_time: date, dimission_reason, is_black }
      planned.change(id, me, date, applicant, left, inherit_staff_id)
    },
    undone: planned.undo,
  })
}
