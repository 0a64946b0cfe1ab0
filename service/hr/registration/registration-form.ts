/*
 * Works out which questions a person answers when registering, by laying a company's decisions
 * over a fixed catalogue of parts and adding the company's own fields. `entries` does the merging
 * for one part; the settings page shows its result with hidden fields included, while `of` drops
 * those and gives each remaining field a kind of control and its choices. Saving on the settings
 * page writes the decisions that `entries` reads next time, and hands the company's own fields to
 * `customFields`. The parts that `of` returns serve both to show the form and to check and read
 * what was sent, so a hidden field is neither asked nor taken.
 */
import { array, looseObject, optional } from 'valibot'
import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import { json, orNum, orText } from '../../input.ts'
import {
  choicesOf,
  type EmployeeField,
  employeeFields,
  type FieldForm,
  YES_NO,
} from '../employees/employee-fields.ts'
import { askedFields } from '../employees/further-fields.ts'
import { registeredDocuments } from '../employees/id-documents.ts'
import type { Brought } from '../entry/candidate-fields.ts'
import type { CustomFields } from './custom-fields.ts'
import { DOCUMENTS } from '../file/documents.ts'
import type { PersonnelSettings } from '../settings.ts'

/** How something is asked for. */
type Kind = FieldForm | 'picture'
/** What files keep too is asked for as it is filled in there. */
type Asked = Record<string, string | [label: string, kind: Kind]>

/**
 * Shared by the lists for education, work and training. Each entry brings its own kind, because a
 * bare label takes the kind of the employee field with the same name, and `is_long` in the base
 * part is about the identity document.
 */
const period: Asked = {
  start_date: ['开始时间', 'date'],
  end_date: ['结束时间', 'date'],
  is_long: ['是否长期', YES_NO],
}

/** All that candidates can be asked for, part by part; a part with a list holds any number of lines. */
const PARTS: Record<string, { title: string; list?: Brought; fields: Asked }> = {
  post: {
    title: '岗位信息',
    fields: { expect_entry_date: ['预计入职日期', 'date'], employee_remark: '备注' },
  },
  base: {
    title: '基本信息',
    fields: {
      real_name: '姓名',
      id_card_type: ['证件类型', registeredDocuments],
      id_card: '证件号码',
      id_card_effect: '证件生效日',
      id_card_validity: '证件到期日',
      is_long: '证件是否长期',
      sex: '性别',
      birth: '生日',
      nation: '民族',
      face: '政治面貌',
      marriage: '婚姻状况',
      bred: '生育状况',
      education: '学历',
      first_working_time: '参加工作时间',
      native_city_ids: '籍贯',
      census_register: '户口性质',
      city_ids: '户籍城市',
      permanent_address: '户籍地址',
      domicile_address: '户口所在地',
      height: '身高',
      weight: '体重',
      health_certificate_start: '健康证生效日期',
      health_certificate_validity: '健康证到期日期',
      social_risk_info: '社会风险记录',
    },
  },
  card: {
    title: '工资卡',
    fields: { bank_card_no: '工资卡卡号', bank_name: '银行名称', bank_card_deposit_bank: '工资卡开户行' },
  },
  social: {
    title: '社保公积金',
    fields: {
      personal_social_security_account: '个人社保账户',
      is_local_first_payment: '是否本地首次缴纳',
      personal_provident_fund_account: '个人公积金账户',
      is_local_first_payment_of_provident_fund: '公积金是否本地首次缴纳',
    },
  },
  contact: {
    title: '联系信息',
    fields: {
      mobile: '手机号码',
      qq: 'QQ号',
      wechat_number: '微信号',
      mailbox: '个人邮箱',
      urgent_contact: '紧急联系人',
      urgent_contact_number: '紧急联系人联系方式',
      current_address: '现居住地',
    },
  },
  education: {
    title: '教育经历',
    list: 'staffEducation',
    fields: { school: '毕业院校', major: '专业', education: ['学历', '学历'], scholar: ['学位', '学位'], ...period, remarks: '教育备注' }, // prettier-ignore
  },
  work: {
    title: '工作经历',
    list: 'staffWork',
    fields: {
      work_unit: '工作单位',
      job: '职务',
      ...period,
      witness: '证明人',
      witness_phone: '证明人联系电话',
      quit_reason: '离职原因',
      quit_amount: '离职薪资',
      remarks: '工作备注',
    },
  },
  family: {
    title: '家庭成员',
    list: 'staffFamily',
    fields: { full_name: '成员姓名', self_relation: '关系', telephone: '成员电话', work_unit: '工作单位', take_office: '任职职位' }, // prettier-ignore
  },
  training: {
    title: '培训经历',
    list: 'staffTraining',
    fields: {
      training_name: '培训名称',
      training_unit: '培训单位',
      ...period,
      training_hours: '培训总学时',
      training_score: '培训成绩',
      training_certificate_name: '培训证书名称',
      remarks: '培训备注',
    },
  },
  annex: {
    title: '附件材料',
    fields: Object.fromEntries(
      Object.entries(DOCUMENTS).map(([name, title]) => [name, [title, 'picture'] as [string, Kind]]),
    ),
  },
}

/**
 * Builds an object with one entry for each part, under the same names and in the same order as
 * `PARTS`, so titles, configuration and accepted input can't drift apart.
 */
const each = <V>(value: (part: (typeof PARTS)[string], name: string) => V) =>
  Object.fromEntries(Object.entries(PARTS).map(([name, part]) => [name, value(part, name)]))

/** Nobody is taken on without these. */
const LOCKED = ['real_name', 'id_card_type', 'id_card']
/** What is required as long as the company hasn't decided otherwise, by part. */
const REQUIRED: Record<string, string[]> = {
  base: LOCKED,
  contact: ['mobile', 'urgent_contact', 'urgent_contact_number'],
  education: ['school'],
  work: ['work_unit'],
  family: ['full_name'],
  training: ['training_name'],
}

/** What a company decided about a field: shown, required, and what is said beside it. */
interface Setting {
  h: number
  r: number
  p: string
}
/**
 * By part first and then by field, since names repeat: `education` is a field of the base part and
 * also of the education list, and each has its own setting.
 */
type Decided = Record<string, Record<string, Setting>>
/**
 * The key under which the decisions are stored. With another one, every company would be back at
 * the usual settings.
 */
const SETTING = 'registration form'

/**
 * What people are asked when they register. Each company hides fields, requires others, explains them, and adds its own:
 *
 *     for (const { title, list, fields } of form.of(me)) …
 */
export function openRegistrationForm(
  { service }: House,
  { settings, customFields }: { settings: PersonnelSettings; customFields: CustomFields },
) {
  const { get, post } = service.for('entry_employee')

  function entries(me: Pick<Member, 'customer_id'>, part: string) {
    const decided = settings.get<Decided>(me.customer_id, SETTING, {})
    // Further fields come after those of the catalogue. One with a name that is already there
    // would keep the old place but take the new title.
    const further = askedFields.flatMap(([name, { part: own, title }]) =>
      own === part ? [[name, title]] : [],
    )
    return Object.entries({ ...PARTS[part]!.fields, ...(Object.fromEntries(further) as Asked) }).map(
      ([f, asked]) => {
        // Not every name is an employee field; a bare label without one is asked for as plain
        // text.
        const kept = employeeFields[f as EmployeeField]
        const [n, kind] = typeof asked === 'string' ? [asked, (kept?.form ?? 'text') as Kind] : asked
        const usual = { h: 1, r: Number(REQUIRED[part]?.includes(f) ?? false), p: '' }
        // A decision replaces all three usual values together. Without one, `mobile` in the
        // contact part has h 1, r 1 and an empty p, while `qq` has r 0.
        return { f, n, kind, ...(decided[part]?.[f] ?? usual) }
      },
    )
  }

  const call = 'desktop/hr.StaffEmployeeConfig/edit'
  // Hidden fields stay in this answer, with h 0, so that they can be shown again.
  const configuration = get(call, {}, (me) => ({
    header: { ...each(({ title }) => title), custom: '自定义字段' },
    config: {
      ...each((_, part) => entries(me, part).map(({ kind: _kind, ...entry }) => entry)),
      custom: customFields.all(me).map(({ v: _, ...field }) => field),
    },
  }))
  // Optional, so that a part that isn't sent keeps its decisions. The object is loose because the
  // company's own fields pass through here with further properties, which `customFields.save`
  // needs.
  const list = optional(json(array(looseObject({ f: orText(), h: orNum(), r: orNum(), p: orText() }))))
  post(call, { ...each(() => list), custom: list }, (me, { custom, ...given }) => {
    // A copy, so that replacing parts below doesn't alter the object that the settings gave.
    const decided = { ...settings.get<Decided>(me.customer_id, SETTING, {}) }
    // A part that is sent is replaced whole: a field left out of its list returns to the usual
    // setting. Locked fields stay shown and required whatever was sent, and only their p is taken.
    // For the others a hidden field can't be required: h 0 with r 1 is stored as r 0.
    for (const [part, fields] of Object.entries(
      given as Record<string, (Setting & { f: string })[] | undefined>,
    ))
      if (fields)
        decided[part] = Object.fromEntries(
          fields.map(({ f, h, r, p }) => [f, LOCKED.includes(f) ? { h: 1, r: 1, p } : { h, r: h && r, p }]),
        )
    settings.set(me.customer_id, SETTING, decided)
    // Nothing sent leaves the company's own fields alone, but an empty list counts as sent, and
    // `save` then removes them all.
    if (custom) customFields.save(me, custom)
  })

  // Pictures are no form of an employee field, so they are sorted out before `choicesOf` is asked.
  const optionsOf = (kind: Kind) => (kind === 'picture' ? undefined : choicesOf(kind))

  return {
    /** What is asked now, without what the company has hidden. Who isn't known yet must say how he is reached. */
    of(me: Pick<Member, 'staff_id' | 'customer_id'>, isKnown = true) {
      const own = customFields.all(me)
      // The order of steps matters for `mobile`: h and r are set to 1 for somebody unknown before
      // hidden fields are filtered out, so he is asked for it even where the company hid it. The
      // company's own fields follow in each part under names such as `custom_7` for number 7, by
      // which their answers are found again. A part whose fields are all hidden still appears,
      // with an empty list.
      return Object.entries(PARTS).map(([part, { title, list }]) => ({
        part,
        title,
        list,
        fields: [
          ...entries(me, part).map(({ kind, ...entry }) => ({
            ...entry,
            ...(entry.f === 'mobile' && !isKnown && { h: 1, r: 1 }),
            kind: typeof kind === 'string' && !optionsOf(kind) ? kind : 'choice',
            options: optionsOf(kind),
          })),
          ...own
            .filter(({ l }) => l === part)
            .map(({ k, t, i, n, h, r, p }) => ({
              f: `custom_${k}`,
              ...{ n, h, r, p },
              kind: { input: 'text', select: 'choice', checkbox: 'boxes' }[t] ?? 'text',
              options: i.map((one): [string, string] => [one, one]),
            })),
        ].filter(({ h }) => h),
      }))
    },
    configuration,
  }
}
export type RegistrationForm = ReturnType<typeof openRegistrationForm>
