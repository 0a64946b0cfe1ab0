/*
 * Describes a person's details twice: `personFields` for editing and `personView` for reading.
 * `personOf` comes before both, for it gathers the separately stored names of places into
 * `native_city_cns` and `city_cns`, which the place fields and the view refer to. In the view,
 * `known` leaves out rows without a value, while the names and the identity document stand there
 * unconditionally.
 */
import { asPlace } from '@/core/utils.ts'
import { choice, city, date, type Field, isEmpty, region, shown, text, yesNo } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'
import { idDocuments } from '../id-documents.ts'
import type { NamedOption } from '../roster/api.ts'

type Place = (number | string)[]

/** Who somebody is. Numbers are 0 where nothing is known. */
export interface PersonalDetails {
  real_name: string
  name_used_before: string
  english_name: string
  id_card_type: number
  id_card_type_name: string
  id_card: string
  id_card_effect: string
  /** 1 where the document never expires. */
  is_long: number
  id_card_validity: string
  sex: number
  birth: string
  age: number
  marriage: number
  marriage_cn: string
  bred: number
  bred_cn: string
  nation: number
  nation_cn: string
  face: number
  face_cn: string
  native_city_ids: Place
  native_city_cns: string[]
  city_ids: Place
  city_cns: string[]
  census_register: number
  census_register_cn: string
  permanent_address: string
  first_working_time: string
  working_years: number
  specialty: string
  health_certificate_start: string
  health_certificate_validity: string
}
/**
 * Places are stored with one name per level, and any level may be missing. `personOf` filters out
 * the missing and empty ones, so a city without a district gives a list of two names, in the order
 * from province down.
 */
type Names = Partial<
  Record<`native_${'province' | 'city'}_cn` | `census_register_${'province' | 'city' | 'area'}_cn`, string>
>

/**
 * 0 is offered as a choice of its own since the record holds 0 where the sex is unknown. Female is
 * 2 here, but 0 in the tax form and in `sexIn`, so values can't be passed between them unchanged.
 */
const SEXES = [
  { value: 0, label: '请设置' },
  { value: 1, label: '男' },
  { value: 2, label: '女' },
]
/**
 * A list that is undefined yields no options instead of an error; both lists of `personFields` are
 * optional.
 */
const named = (list: readonly NamedOption[] = []) => list.map(({ id, name }) => ({ value: id, label: name }))

/** The record as the form needs it, with the names of places as they were stored. */
export const personOf = <P extends PersonalDetails & Names>(info: P): P => ({
  ...info,
  native_city_cns: [info.native_province_cn, info.native_city_cn].filter(Boolean),
  city_cns: [
    info.census_register_province_cn,
    info.census_register_city_cn,
    info.census_register_area_cn,
  ].filter(Boolean),
})

/**
 * The date of expiry is asked for unless `is_long` is 1, and `Number` lets the text '1' count as
 * well. Marital status and children come from `lists`, the other named choices from the
 * dictionary.
 */
export const personFields = (
  { dictionary }: ReturnType<typeof hrOptions>,
  lists: { marriage_list?: NamedOption[]; bred_list?: NamedOption[] } = {},
): Field<PersonalDetails>[] => [
  text('real_name', '姓名', { required: true }),
  text('name_used_before', '曾用名'),
  text('english_name', '英文名'),
  choice('id_card_type', '证件类型', idDocuments(), { required: true }),
  text('id_card', '身份证号'),
  date('id_card_effect', '身份证开始时间'),
  yesNo('is_long', '身份证是否长期'),
  date('id_card_validity', '身份证过期时间', { when: ({ is_long }) => Number(is_long) !== 1 }),
  choice('sex', '性别', SEXES),
  date('birth', '生日'),
  choice('marriage', '婚姻状况', named(lists.marriage_list)),
  choice('bred', '生育状况', named(lists.bred_list)),
  choice('nation', '民族', dictionary('民族')),
  choice('face', '政治面貌', dictionary('政治面貌')),
  city('native_city_ids', '籍贯', { named: 'native_city_cns', placeholder: '请选择省市' }),
  region('city_ids', '户籍城市', { named: 'city_cns', placeholder: '请选择省市' }),
  choice('census_register', '户籍性质', dictionary('户籍性质')),
  text('permanent_address', '户籍详细地址', { placeholder: '请输入详细地址' }),
  date('first_working_time', '参加工作时间'),
  text('specialty', '特长', { placeholder: '' }),
  date('health_certificate_start', '健康证生效日期'),
  date('health_certificate_validity', '健康证截止日期'),
]

/** Shown only where it is known. */
const known = (key: keyof PersonalDetails, label: string, show?: (person: PersonalDetails) => string) =>
  shown<PersonalDetails>(key, label, {
    // Hides 0 and '0' as unknown. A date such as '1990-05-01' becomes NaN, which isn't 0, so it is
    // shown. An empty list of places becomes 0 and is hidden, while a list of names becomes NaN
    // and is shown.
    when: (person) => !isEmpty(person[key]) && Number(person[key]) !== 0,
    ...(show && { show }),
  })
/**
 * The birth stands here twice: the first row cuts off the year, so '1990-05-01' reads '05-01', and
 * the second shows the whole date. Spreading `known` first keeps its condition and adds only the
 * text.
 */
export const personView: Field<PersonalDetails>[] = [
  shown('real_name', '姓名'),
  shown('name_used_before', '曾用名'),
  shown('english_name', '英文名'),
  shown('id_card_type_name', '证件类型'),
  shown('id_card', '证件号'),
  known('id_card_effect', '身份证开始时间'),
  known('is_long', '身份证是否长期', () => '长期'),
  {
    ...known('id_card_validity', '身份证结束时间'),
    // Must stand after the spread to replace the condition of `known`. For a document that never
    // expires this row vanishes, and the row before it says 长期 instead.
    when: (one) => !isEmpty(one.id_card_validity) && !one.is_long,
  },
  known('sex', '性别', ({ sex }) => ['', '男', '女'][sex] ?? ''),
  { ...known('birth', '生日'), show: ({ birth }) => birth.slice(5) },
  known('birth', '出生日期'),
  known('age', '年龄'),
  known('marriage_cn', '婚姻状况'),
  known('bred_cn', '生育状况'),
  known('nation_cn', '民族'),
  known('face_cn', '政治面貌'),
  known('native_city_cns', '籍贯', ({ native_city_cns }) => asPlace(native_city_cns)),
  known('city_cns', '户籍城市', ({ city_cns }) => asPlace(city_cns)),
  known('census_register_cn', '户口性质'),
  known('permanent_address', '户籍详细地址'),
  known('first_working_time', '参加工作时间'),
  known('working_years', '工龄'),
  known('specialty', '特长'),
  known('health_certificate_start', '健康证生效日期'),
  known('health_certificate_validity', '健康证截止日期'),
]
