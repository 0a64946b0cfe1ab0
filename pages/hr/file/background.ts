/*
 * Describes the four lists of an employee's background as data, so that one piece of code can
 * show, save and remove records of any of them. Each kind ties the list's name in the reply to its
 * id key, its change numbers, its part of the company's own fields and its form fields. The small
 * helpers above the table hold what several fields share: the order of two dates, amounts that may
 * be zero, and jobs that still go on.
 */
import { choice, date, type Field, isEmpty, notes, radio, text, yesNo, YES_NO } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'

/** Something that an employee brings with him, such as a former job, with the company's own fields. */
export type BackgroundEntry = Record<string, unknown> & { custom?: string }
/** The lists of such records, by the names under which they come with the file. */
export type BackgroundLists = Record<
  'staffWork' | 'staffEducation' | 'staffFamily' | 'staffTraining',
  BackgroundEntry[]
>

interface Kind {
  list: keyof BackgroundLists
  title: string
  /**
   * The name of the record's own id within the entry; it differs from list to list.
   */
  idKey: string
  /** What its changes are called. */
  save: number
  /**
   * Like `save`, a number for `method` in `modifyStaff`. Work uses 5 and 14, education 6 and 15,
   * family 7 and 16, training 8 and 17; they are written out one by one, so a new kind needs both.
   */
  remove: number
  /** The part of the company's own fields that belongs to it. */
  part: string
  removal: string
  fields: Field<BackgroundEntry>[]
  /** Whoever has none is asked for the first at once. */
  asks?: boolean
}

const narrow = { wide: false, placeholder: '' }
/**
 * Takes 1 and '1' alike; a missing answer becomes NaN and counts as no.
 */
const isSoFar = ({ is_so_far }: BackgroundEntry) => Number(is_so_far) === 1
const dayOf = (day: unknown) => (isEmpty(day) ? '' : String(day))
const inOrder = {
  // Compares the days as text, which is right only while they are written year first with padded
  // months and days. '2021-03-01' to '2020-12-31' gives the message, the same day twice passes,
  // and a missing day leaves nothing to check.
  check: (_: unknown, { start_date, end_date }: BackgroundEntry) =>
    start_date && end_date && String(start_date) > String(end_date) ? '开始时间不能大于结束时间' : undefined,
}
const amount = (key: string, label: string, placeholder: string) =>
  text<BackgroundEntry>(key, label, {
    placeholder,
    // Zero is shown as nothing, whether it comes as 0, '0.00', '' or null. '85.5' stays as it is,
    // and so do words, since they become NaN and not 0.
    show: (entry) => (Number(entry[key]) === 0 ? '' : String(entry[key] ?? '')),
  })

/**
 * A function because the choices for education and family come from the dictionary in the
 * service's lists; it has to be called again when those lists change.
 */
export const backgroundKinds = ({ dictionary }: ReturnType<typeof hrOptions>): Kind[] => [
  {
    list: 'staffWork',
    title: '工作经历',
    idKey: 'staff_work_id',
    save: 5,
    remove: 14,
    part: 'work',
    removal: '此操作将永久删除该条工作经历, 是否继续?',
    asks: true,
    fields: [
      text('work_unit', '工作单位', { required: true }),
      text('job', '职务'),
      date('start_date', '工作开始时间', { required: '请选择日期' }),
      date('end_date', '工作结束时间', {
        disabled: isSoFar,
        // While the job goes on, the end date is locked and reads 至今. Switching `is_so_far`
        // empties the date either way, so no old day is left for the order check to object to.
        show: (job) => (isSoFar(job) ? '至今' : dayOf(job.end_date)),
        ...inOrder,
      }),
      yesNo('is_so_far', '至今', { wide: true, changed: (job) => void (job.end_date = '') }),
      text('witness', '证明人'),
      text('witness_phone', '证明人联系方式', { placeholder: '请输入联系方式' }),
      text('quit_reason', '离职原因', { placeholder: '请输入原因' }),
      amount('quit_amount', '离职薪资', '请输入薪资'),
      notes('duty', '主要职责', narrow),
      notes('achievements', '主要成就', narrow),
      notes('skill', '擅长领域', narrow),
      notes('honor', '获得荣誉', narrow),
      notes('remarks', '工作备注', narrow),
    ],
  },
  {
    list: 'staffEducation',
    title: '教育经历',
    idKey: 'staff_education_id',
    save: 6,
    remove: 15,
    part: 'education',
    removal: '此操作将永久删除该条教育经历, 是否继续?',
    fields: [
      choice('education_type', '学历情况', dictionary('学历情况'), { required: true }),
      text('school', '毕业院校', { required: '请输毕业院校' }),
      text('major', '专业'),
      choice('education', '学历', dictionary('学历')),
      choice('scholar', '学位', dictionary('学位')),
      radio('full_time', '是否全日制', YES_NO),
      date('start_date', '教育开始时间'),
      date('end_date', '教育结束时间', inOrder),
      notes('remarks', '教育备注', { placeholder: '' }),
    ],
  },
  {
    list: 'staffFamily',
    title: '家庭背景',
    idKey: 'staff_family_id',
    save: 7,
    remove: 16,
    part: 'family',
    removal: '此操作将永久删除该条家庭成员信息, 是否继续?',
    fields: [
      text('full_name', '成员姓名', { required: '请输入姓名', placeholder: '请输入姓名' }),
      choice('self_relation_id', '关系', dictionary('关系(家人)')),
      text('work_unit', '工作单位', { placeholder: '请输入单位' }),
      text('take_office', '任职职位', { placeholder: '请输入职位' }),
      text('telephone', '成员电话', { placeholder: '请输入电话' }),
    ],
  },
  {
    list: 'staffTraining',
    title: '培训经历',
    idKey: 'staff_training_id',
    save: 8,
    remove: 17,
    part: 'training',
    removal: '此操作将永久删除该条培训经历, 是否继续?',
    fields: [
      text('training_name', '培训名称', { required: true }),
      text('training_unit', '培训单位'),
      date('start_date', '培训开始时间'),
      date('end_date', '培训结束时间', inOrder),
      text('training_hours', '培训总学时', { placeholder: '请输入总学时' }),
      amount('training_score', '培训成绩', '请输入成绩'),
      text('training_certificate_name', '培训证书名称', { placeholder: '请输入证书名称' }),
      notes('remarks', '培训备注', { placeholder: '' }),
    ],
  },
]
