/*
 * Describes the form for moving somebody to another department, post, job or contract company. The
 * old place isn't fixed: it is looked up for the day on which the change takes effect, so the
 * fields that show it and the suggested new place both depend on `date`. `newChange` gives the
 * starting values, `changeFields` the questions, and `followDay` brings untouched answers into
 * line after the day has moved. Days are compared as YYYY-MM-DD strings, which sort in order of
 * time.
 */
import type { Id } from '@bridge'
import dayjs from 'dayjs'
import {
  choice,
  date,
  type Field,
  notes,
  type Option,
  person,
  radio,
  shown,
  tree,
  yesNo,
} from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Workplace, Workplaces } from './api.ts'
import { reasonsFor } from './changes.ts'

/**
 * The kind of change with which a new form begins.
 */
const TRANSFER = 81
export const SECONDMENT = 385
/**
 * Matched against the dictionary's labels letter for letter; a kind under another label isn't
 * offered.
 */
const OFFERED = ['调岗', '晋升', '降级', '借调']

/** A change as its form holds it. */
export interface HandleAbnormalForm {
  abnormal_type: Id
  abnormal_reason: Id
  change_department: Id
  change_post: Id
  change_job: Id
  change_customer_contract_company_id: Id
  date: string
  is_sync: 0 | 1
  end_date: string
  abnormal_remarks: string
  shift_transfer_staff_id: Id
  shift_transfer_staff_name: string
  /** Shown only. */
  old_department?: undefined
  old_post?: undefined
  old_job?: undefined
  old_company?: undefined
}

/** Where he works on the day from which a change counts, before it. */
const placeOn = (now: Workplaces, day = ''): Workplace =>
  (day && now.places?.findLast(({ from }) => from <= day)) || now

/** The new place begins as the one that he has. */
const asBefore = ({ department, post, job, customerContractCompany }: Workplace) => ({
  change_department: department?.depart_id ?? '',
  change_post: post?.post_id ?? '',
  change_job: job?.job_id ?? '',
  change_customer_contract_company_id: customerContractCompany?.customer_contract_company_id ?? '',
})
export const newChange = (now: Workplace): Partial<HandleAbnormalForm> => ({
  abnormal_type: TRANSFER,
  ...asBefore(now),
})
/** What nobody has chosen yet goes with the day; `before` is the one that was chosen until now. */
export function followDay(change: HandleAbnormalForm, now: Workplaces, before: string) {
  // `placeOn` takes the last entry of `places` that began on or before the day, so the entries
  // must run from oldest to newest. With no day, or one before them all, it falls back to the
  // present place.
  const was = asBefore(placeOn(now, before))
  const is = asBefore(placeOn(now, change.date))
  // Each part is judged by itself, and as a string, since a form may hold "5" where the place has
  // 5. Say the department was 5 on the earlier day and is 8 on the new one: a form that still
  // holds 5 gets 8, while one in which 9 was picked keeps 9.
  for (const key of Object.keys(is) as (keyof typeof is)[])
    if (String(change[key] ?? '') === String(was[key])) change[key] = is[key]
}

const today = () => dayjs().format('YYYY-MM-DD')
/**
 * Today isn't past, and neither is a day that hasn't been chosen.
 */
const isPast = ({ date }: HandleAbnormalForm) => date !== '' && date < today()
const isSecondment = ({ abnormal_type }: HandleAbnormalForm) => Number(abnormal_type) === SECONDMENT

/**
 * `dated` is called with the form after its day has changed and isn't told the earlier day.
 * Whoever passes it must have kept that day in order to call `followDay`.
 */
export function changeFields(
  options: HrOptions,
  staff_id: Id,
  now: Workplaces,
  dated: (change: HandleAbnormalForm) => void,
): Field<HandleAbnormalForm>[] {
  const types: Option[] = options.dictionary('异动类型').filter(({ label }) => OFFERED.includes(label))
  // Looks the place up each time it is shown, so the old department, post, job and company follow
  // the chosen day.
  const was = (
    key: keyof HandleAbnormalForm,
    label: string,
    nameOf: (place: Workplace) => string | undefined,
  ) => shown<HandleAbnormalForm>(key, label, { show: ({ date }) => nameOf(placeOn(now, date)) || '未选择' })
  return [
    radio<HandleAbnormalForm>('abnormal_type', '异动类型', types, {
      required: '请选择异动类型',
      wide: true,
      // Reasons belong to one kind of change, so a reason chosen for the former kind must not
      // stay.
      changed: (change) => void (change.abnormal_reason = ''),
      hint: () => '用人单位与劳动者协商一致，方可以变更劳动合同，建议采用书面形式进行确认',
    }),
    choice<HandleAbnormalForm>(
      'abnormal_reason',
      '异动原因',
      (change) => reasonsFor(options, change.abnormal_type),
      {
        when: (change) => !isSecondment(change),
        wide: true,
      },
    ),
    was('old_department', '原部门', ({ department }) => department?.depart_name),
    tree('change_department', '异动后部门', options.departments, { required: '请选择异动后部门' }),
    was('old_post', '原岗位', ({ post }) => post?.post_name),
    choice('change_post', '异动后岗位', options.posts),
    was('old_job', '原职务', ({ job }) => job?.job_name),
    choice('change_job', '异动后职务', options.jobs),
    was('old_company', '原合同公司', ({ customerContractCompany: company }) => company?.company_name),
    choice('change_customer_contract_company_id', '异动后合同公司', options.companies),
    date<HandleAbnormalForm>('date', '生效日期', {
      required: '请选择生效日期',
      placeholder: '请选择生效日期',
      // Sets the answer in both directions. The question is asked for past days only, so without
      // the 0 a yes would linger unseen once the day is moved to today or later.
      changed(change) {
        // What is past is usually in his file already.
        change.is_sync = isPast(change) ? 1 : 0
        dated(change)
      },
    }),
    date<HandleAbnormalForm>('end_date', '借调结束日期', {
      required: '请选择借调结束日期',
      placeholder: '请选择借调结束日期',
      when: isSecondment,
      // A secondment may end on the day it begins: only an earlier end is refused.
      check: (_, { date, end_date }) => (date > end_date ? '借调截止日期必须大于等于生效日期' : undefined),
    }),
    yesNo<HandleAbnormalForm>('is_sync', '同步修改变更后的信息至员工在职信息', { when: isPast, wide: true }),
    notes('abnormal_remarks', '备注'),
    person<HandleAbnormalForm>('shift_transfer_staff_id', '排班权限转让', {
      title: '选择转让人员',
      placeholder: '选择转让人员',
      named: 'shift_transfer_staff_name',
      // Compared as strings, because one id may be a number and the other text.
      accept: ({ staff_id: picked }) =>
        String(picked) === String(staff_id) ? '不能转让给异动人员本人' : undefined,
    }),
  ]
}
