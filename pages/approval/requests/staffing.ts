/*
 * Describes the request to recruit for a post. The form holds the category and the place of work
 * as paths through trees, while the service takes a dotted text for the one and separate keys per
 * level for the other. payload converts in that direction and restore in the opposite one, so the
 * two have to be changed together. The start values are derived from the field list itself.
 */
import type { Id } from '@bridge'
import {
  choice,
  date,
  department,
  type Field,
  isEmpty,
  notes,
  number,
  radio,
  region,
  shown,
  text,
  valuesOf,
  yesNo,
} from '@/kit/form/fields.ts'
import { optionTree } from '@/kit/form/sources.ts'
import { sendEmploymentNeeds } from '../api.ts'
import { type About, aboutMe } from '../form/about.ts'
import { optionsFrom } from '../form/options.ts'
import { type Filling, requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface Staffing extends About {
  depart_id: Id
  depart_cn: string
  post_name: string
  organization_type: Id
  post_type: Id
  post_type_cn: string
  /** Paths through their trees, with the names on them. */
  post_category: Id[]
  post_categories: string[]
  work_addr: Id[]
  work_places: string[]
  job_highlights_cn: string
  is_discuss_personally: Id
  min_wage: Id
  max_wage: Id
  education: Id
  education_cn: string
  experience: Id
  experience_cn: string
  sex_cn: string
  recruit_num: Id
  min_age: Id
  max_age: Id
  report_date: string
  position_describe: string
  reasons: string
}

const PLANS = [
  { value: '1', label: '编制内' },
  { value: '2', label: '编制外' },
]
const SEXES = ['男', '女', '不限'].map((value) => ({ value, label: value }))
const must = { required: true }

type Entry = { id: number; pid: number; name: string }
const treeOf = (list: unknown) => optionTree((list ?? []) as Entry[], 'id', 'pid', 'name')
/**
 * The order is that of the levels in the tree: payload pairs each key with the same position in
 * the path.
 */
const PLACE = ['work_province', 'work_city', 'work_area'] as const

/**
 * Takes only the settings and the labels, not the record, so that defaults can call it before any
 * record exists.
 */
function fields({ settings, label }: Pick<Filling<Staffing>, 'settings' | 'label'>): Field<Staffing>[] {
  const pay = '请完成薪资待遇'
  return [
    shown('applicant_name', '申请人（员工姓名）'),
    department('depart_id', '用人部门', { ...must, named: 'depart_cn' }),
    text('post_name', '职位名称', must),
    radio('organization_type', '编制类型', PLANS, must),
    choice('post_type', '职位类型', optionsFrom(settings.jobs_nature), { ...must, named: 'post_type_cn' }),
    region('post_category', '职位类别', {
      ...must,
      options: treeOf(settings.post_category),
      named: 'post_categories',
    }),
    region('work_addr', '工作地区', {
      ...must,
      options: treeOf(settings.category_district),
      named: 'work_places',
    }),
    text('job_highlights_cn', '职位亮点'),
    yesNo('is_discuss_personally', '薪资面议'),
    number('min_wage', `${label('wage', '薪资待遇')}（元/月）`, {
      required: pay,
      placeholder: '请输入',
      min: 0,
      // The upper wage is merely set beside this field, so a missing one is reported here, with
      // the same message as a missing lower one.
      check: (_, { max_wage }) => (isEmpty(max_wage) ? pay : undefined),
      // An unanswered question counts as no, so the wages are asked for unless they are to be
      // discussed in person.
      when: ({ is_discuss_personally }) => !Number(is_discuss_personally),
      beside: number('max_wage', '', { min: 0 }),
    }),
    choice('education', '学历限制', optionsFrom(settings.education), {
      heading: '条件限制',
      named: 'education_cn',
    }),
    choice('experience', '经验限制', optionsFrom(settings.experience), { named: 'experience_cn' }),
    radio('sex_cn', label('sex', '性别'), SEXES),
    number('recruit_num', '招聘人数', { min: 0 }),
    number('min_age', `${label('age', '年龄要求')}（岁）`, {
      placeholder: '请输入',
      min: 0,
      beside: number('max_age', '', { min: 0 }),
    }),
    date('report_date', '到岗时间'),
    notes('position_describe', '职位描述', { ...must, max: 800 }),
    notes('reasons', '招聘原因', { max: 800 }),
  ]
}

export const staffing = requestForm<Staffing>({
  type: ApprovalType.staffing,
  name: '用人需求',
  // Empty settings and the default labels are enough to learn the start values. aboutMe comes last
  // so that the applicant's details win over the blank ones.
  defaults: () => ({ ...valuesOf(fields({ settings: {}, label: (_, own) => own })), ...aboutMe() }),
  fields,
  restore({ record }) {
    const sent = record as object as Record<string, string>
    // An array means the record is already in the form's own shape, and converting it again would
    // spoil the paths.
    if (Array.isArray(record.post_category)) return
    // '12.34.56' becomes [12, 34, 56]. Empty or unreadable parts turn into 0 or NaN and are
    // dropped, so a missing category gives an empty path.
    record.post_category = String(record.post_category).split('.').map(Number).filter(Boolean)
    // Only the last name on the path was sent, so the list has just that one; payload reads the
    // last entry and gets the same name back.
    record.post_categories = [sent.post_category_cn ?? '']
    record.work_addr = PLACE.map((key) => Number(sent[key])).filter(Boolean)
    record.work_places = PLACE.map((key) => sent[`${key}_cn`] ?? '').filter(Boolean)
  },
  flow: ({ record: { depart_id, organization_type } }) => ({ depart_id, organization_type }),
  // Without a department there is nobody to look up yet.
  leaders: ({ record: { depart_id } }) => (depart_id ? { depart_id } : undefined),
  payload({ record }) {
    // The names and places are taken out because they are sent under other keys. A path of two
    // levels [5, 51] gives work_province 5, work_city 51 and an empty work_area, so a level left
    // out is still sent.
    const { post_categories, work_addr, work_places, ...own } = record
    return {
      ...own,
      post_category: own.post_category.join('.'),
      post_category_cn: post_categories.at(-1) ?? '',
      ...Object.fromEntries(
        PLACE.flatMap((key, level) => [
          [key, work_addr[level] ?? ''],
          [`${key}_cn`, work_places[level] ?? ''],
        ]),
      ),
    }
  },
  send: sendEmploymentNeeds,
})
