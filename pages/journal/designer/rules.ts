/*
 * Builds the forms in which a template's rules are edited and converts between the stored rules
 * and those forms. readRules gathers the cycle under one key and turns comma-joined ids into
 * lists; writeRules flattens both again before saving. The cycle has its own fields, whose options
 * and visibility follow the rules chosen so far, and the outer form holds it as a single answer.
 */
import { defineAsyncComponent } from 'vue'
import { audience, idsOf } from '@/kit/form/audience.ts'
import { choice, type Field, own, people, radio, time, yesNo } from '@/kit/form/fields.ts'
import type { CycleRules, JournalFillSettings } from '../api.ts'
import { CycleType, deadlineDays, everies, everyOf } from '../cycle.ts'

/**
 * Besides giving the defaults, its keys tell readRules what belongs to the cycle: a rule missing
 * here would not reach the cycle's form.
 */
export const CYCLE: CycleRules = {
  type: CycleType.daily,
  end_time_type: 1,
  end_time: '10:00',
  end_time_day: 1,
  is_remind: 0,
  remind_time: '10:00',
  remind_time_day: 1,
  skip_weekend: 1,
  skip_festival: 1,
}
export const newRules = (): JournalFillSettings => ({
  ...CYCLE,
  written_by_staff_id: '',
  written_by_depart_id_for_front_end: '',
  white_list_for_staff_id: '',
  white_list_for_depart_id_for_front_end: '',
  is_multiple: 1,
  is_modify: 1,
  is_notice: 1,
  icon: '',
  recipient_staff_id: '',
  cc_staff_id: '',
})

/** Days belong to weeks and months, free days to daily journals. */
function changeType(rules: CycleRules) {
  // The days start again because their ranges differ: the 31st of a month is no weekday, so going
  // from monthly to weekly sets 1. Daily journals have no day, hence the empty text.
  const isDaily = rules.type === CycleType.daily
  Object.assign(rules, { end_time_day: isDaily ? '' : 1, remind_time_day: isDaily ? '' : 1 })
  // These two questions are hidden for longer cycles, so a yes left from a daily one would be
  // stored unseen. Going back to daily leaves them at no.
  if (!isDaily) Object.assign(rules, { skip_weekend: 0, skip_festival: 0 })
}
const isLong = ({ type }: CycleRules) => type !== CycleType.daily
const isDaily = ({ type }: CycleRules) => type === CycleType.daily
const days = ({ type }: CycleRules) => deadlineDays(type)
const onOff = [
  { value: 1, label: '开启' },
  { value: 0, label: '关闭' },
]
const yes = [
  { value: 1, label: '是' },
  { value: 0, label: '否' },
]
export const cycleFields: Field<CycleRules>[] = [
  radio('type', '重复周期', everies, { required: '请选择重复周期', changed: changeType }),
  radio('end_time_type', '汇报截止时间', ({ type }) =>
    [1, 2].map((value) => ({ value, label: `${value === 1 ? '当' : '次'}${everyOf(type)?.unit ?? ''}` })),
  ),
  choice('end_time_day', '截止日期', days, {
    placeholder: '选择日期',
    when: isLong,
    required: '请选择截止日期',
  }),
  time('end_time', '截止时分', { placeholder: '选择时分', required: '请选择截止时间' }),
  radio('is_remind', '填写提醒', onOff),
  choice('remind_time_day', '提醒日期', days, {
    placeholder: '选择日期',
    required: '请选择提醒日期',
    // Compares strictly, so a '1' would hide the question; readRules makes a number of it first.
    when: (rules) => isLong(rules) && rules.is_remind === 1,
  }),
  time('remind_time', '提醒时间', {
    placeholder: '选择时分',
    required: '请选择提醒时间',
    when: ({ is_remind }) => is_remind === 1,
  }),
  radio('skip_weekend', '跳过周末', yes, { when: isDaily }),
  radio('skip_festival', '跳过节假日', yes, { when: isDaily }),
]

/** The rules as a form holds them: the cycle as one answer, people as lists. */
export interface RulesForm extends Omit<
  JournalFillSettings,
  keyof CycleRules | 'recipient_staff_id' | 'cc_staff_id'
> {
  cycle: CycleRules
  recipients: number[]
  copies: number[]
}
const cycle = own(defineAsyncComponent(() => import('./CycleInput.vue')))
const icon = own(defineAsyncComponent(() => import('./IconInput.vue')))

export const ruleFieldsOf = ({ is_default }: Pick<RulesForm, 'is_default'>): Field<RulesForm>[] => [
  audience('written_by_staff_id', 'written_by_depart_id_for_front_end', '提交人', {
    // Everybody may write on those of the system.
    required: !is_default,
  }),
  audience('white_list_for_staff_id', 'white_list_for_depart_id_for_front_end', '白名单', {
    hint: () => '白名单内的成员无需汇报',
  }),
  cycle('cycle', '汇报方式'),
  yesNo('is_multiple', '允许提交多份'),
  yesNo('is_modify', '允许修改结果'),
  people('recipients', '接收人', { title: '请选择接收人' }),
  people('copies', '抄送人', { title: '请选择抄送人' }),
  yesNo('is_notice', '收到汇报时立即通知'),
  icon('icon', '汇报图标'),
]

/**
 * The cycle's old values also stay at the top level of the result, since only the two id texts are
 * taken out of the rest.
 */
export function readRules({ recipient_staff_id, cc_staff_id, ...rules }: JournalFillSettings): RulesForm {
  const own = Object.fromEntries(
    Object.keys(CYCLE).map((name) => [name, rules[name as keyof CycleRules]]),
  ) as unknown as CycleRules
  // Some of them travel as texts.
  const numbers = {
    type: Number(own.type),
    end_time_type: Number(own.end_time_type),
    is_remind: Number(own.is_remind),
  }
  return {
    ...rules,
    cycle: { ...own, ...numbers },
    recipients: idsOf(recipient_staff_id),
    copies: idsOf(cc_staff_id),
  }
}
/**
 * The cycle is spread after the rest because readRules leaves its old values there; in the other
 * order they would overwrite what was just chosen.
 */
export const writeRules = ({ cycle, recipients, copies, ...rules }: RulesForm): JournalFillSettings => ({
  ...rules,
  ...cycle,
  recipient_staff_id: recipients.join(','),
  cc_staff_id: copies.join(','),
})
