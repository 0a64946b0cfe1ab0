/*
 * Asks for a change of department, post, job or contract company for one person, and shows what he
 * has now. `asks.who` looks the person up by the chosen applicant, and its answer fills the
 * read-only fields. The flow and the leaders are both asked for by person and new department, the
 * flow also by kind of change.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { choice, date, department, notes, shown } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { sendAbnormalApproval, type StaffInfo } from '../api.ts'
import { type About, aboutMe, applicant, knownOf } from '../form/about.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface JobChange extends About {
  abnormal_type: Id
  change_department: Id
  change_post: Id
  change_job: Id
  change_customer_contract_company_id: Id
  date: string
  end_date: string
  abnormal_remarks: string
  /** Shown only. */
  old_depart_cn?: undefined
  old_post_cn?: undefined
  old_job_cn?: undefined
  old_company_cn?: undefined
}

/**
 * Named because the option in `MOVES` and the condition on the end date must use the same number.
 */
const SECONDMENT = 385
const MOVES = [
  { value: 81, label: '调岗' },
  { value: 82, label: '晋级' },
  { value: 178, label: '降级' },
  { value: SECONDMENT, label: '借调' },
]
const must = { required: true }

export const jobChange = requestForm<JobChange, { who: StaffInfo }>({
  type: ApprovalType.jobChange,
  name: '异动',
  defaults: () => ({
    ...aboutMe(),
    abnormal_type: '',
    change_department: '',
    change_post: '',
    change_job: '',
    change_customer_contract_company_id: '',
    date: '',
    end_date: '',
    abnormal_remarks: '',
  }),
  asks: {
    who: knownOf(
      ApprovalType.jobChange,
      ({ applicant }) => applicant,
      ({ date }) => date,
    ),
  },
  fields(filling) {
    const { settings, answers } = filling
    // `hrOptions` gets the companies as `contract_company_list`, while the settings hold them
    // under another name.
    const contract_company_list = settings.customer_contract_company_list
    const { posts, jobs, companies } = hrOptions({ ...settings, contract_company_list } as HrLists)
    // Makes a read-only field from the looked-up person. It reads `answers.who` and not the
    // record, and stays blank until there is an answer.
    const now = (key: keyof JobChange, name: string, known: keyof StaffInfo) =>
      shown<JobChange>(key, name, { show: () => answers.who?.[known] ?? '' })
    return [
      applicant(filling, { title: '选择异动人员', wide: true }),
      now('old_depart_cn', '原部门', 'depart_cn'),
      now('old_post_cn', '原岗位', 'post_cn'),
      now('old_job_cn', '原职务', 'job_cn'),
      now('old_company_cn', '原合同公司', 'company_cn'),
      choice('abnormal_type', '异动类型', MOVES, { ...must, wide: true }),
      department('change_department', '新部门'),
      choice('change_post', '新岗位', posts),
      choice('change_job', '新职务', jobs),
      choice('change_customer_contract_company_id', '新合同公司', companies),
      date('date', '生效日期', must),
      date('end_date', '借调结束日期', {
        ...must,
        // The kind may be a number or text, so it is converted first: both 385 and '385' ask for
        // the end date, while 81 or a blank doesn't.
        when: ({ abnormal_type }) => Number(abnormal_type) === SECONDMENT,
      }),
      notes('abnormal_remarks', '备注'),
    ]
  },
  // A blank department or kind becomes undefined, so that '' isn't taken for a chosen value.
  flow: ({ record: { applicant: staff_id, change_department, abnormal_type } }) => ({
    staff_id,
    depart_id: change_department || undefined,
    abnormal_type: abnormal_type || undefined,
  }),
  // Takes the same person and department as the flow, but not the kind of change.
  leaders: ({ record: { applicant: staff_id, change_department } }) => ({
    staff_id,
    depart_id: change_department || undefined,
  }),
  // These two keys have no field in the form; they are set last, so they go out blank whatever the
  // record holds.
  payload: ({ record }) => ({ ...record, shift_transfer_staff_name: '', shift_transfer_staff_id: '' }),
  send: sendAbnormalApproval,
})
