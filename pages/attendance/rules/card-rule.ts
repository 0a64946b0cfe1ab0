/*
 * Holds what a rule for making up missed punches consists of, how it travels and which fields edit
 * it. While it is edited, its types and limits are lists, but the service gets and gives them as
 * texts with commas: `readCardRule` splits them after loading and `sentCardRule` joins them again
 * before saving. `cardRuleFields` builds the form from the choices it is given and ties the
 * details to `allow_card_replacement`.
 */
import type { Id } from '@bridge'
import { boxes, choice, type Field, own, shown, text, yesNo } from '@/kit/form/fields.ts'
import SentenceInput from './SentenceInput.vue'

/** How often, how far back and for what people may make up for a punch that they missed. */
export interface CardRule {
  card_replacement_name: string
  /** Which groups follow it, as the service keeps it and in words. */
  suit_range?: string | string[]
  suit_range_cn?: string[]
  allow_card_replacement: 0 | 1
  /**
   * Times a month that somebody may hand in such a request.
   */
  card_replacement_number: number
  starting_day: number
  /**
   * How far back a punch may lie, counted in the unit that `card_replacement_time_type` names.
   */
  card_replacement_time: number
  card_replacement_time_type: number
  /**
   * Keys of the choices, kept as strings because they come out of a split text and out of
   * `Object.keys`.
   */
  card_replacement_type: string[]
  card_replacement_limit: string[]
}
/** On its way, lists are texts. */
export type SentCardRule = Omit<CardRule, 'card_replacement_type' | 'card_replacement_limit'> &
  Record<'card_replacement_type' | 'card_replacement_limit', string>

export interface CardRuleRow {
  card_replacement_rule_id: Id
  card_replacement_name: string
  rule_content: string[]
}

type Names = Record<string, string>
/** What there is to choose from. */
export interface CardRuleChoices {
  /**
   * Plain days of the month, whereas the others map a key to its label.
   */
  starting_day: number[]
  card_replacement_time_type: Names
  card_replacement_type: Names
  card_replacement_limit: Names
}

/** Once it is switched on, it is for all that can be missing. */
export const newCardRule = (kinds: Names = {}): CardRule => ({
  card_replacement_name: '',
  allow_card_replacement: 0,
  card_replacement_number: 5,
  starting_day: 1,
  card_replacement_time: 3,
  card_replacement_time_type: 1,
  card_replacement_type: Object.keys(kinds),
  card_replacement_limit: [],
})

/**
 * An empty text needs its own case, since splitting it would give one empty entry instead of none.
 * "1,2" becomes ['1', '2'].
 */
const listOf = (text: string) => (text ? text.split(',') : [])
export const readCardRule = (rule: SentCardRule): CardRule => ({
  ...rule,
  card_replacement_type: listOf(rule.card_replacement_type),
  card_replacement_limit: listOf(rule.card_replacement_limit),
})
/**
 * `suit_range` may be a list or missing: ['7', '8'] goes out as "7,8" and nothing as an empty
 * text. The other values pass through as they are.
 */
export const sentCardRule = (rule: CardRule): SentCardRule => ({
  ...rule,
  suit_range: String(rule.suit_range ?? ''),
  card_replacement_type: rule.card_replacement_type.join(),
  card_replacement_limit: rule.card_replacement_limit.join(),
})

/**
 * The values are strings here, as keys of an object are, which suits the lists of types and
 * limits.
 */
const optionsOf = (names: Names) => Object.entries(names).map(([value, label]) => ({ value, label }))
const sentence = own(SentenceInput)
const amount = { format: '0.00' }

export function cardRuleFields(choices: CardRuleChoices): Field<CardRule>[] {
  // Spread into the fields below, so that they share one condition and appear together once the
  // switch is on.
  const on = { when: ({ allow_card_replacement }: CardRule) => allow_card_replacement === 1 }
  const days = choices.starting_day.map((day) => ({ value: day, label: `每月的${day}日起算` }))
  // The rule keeps its unit as a number, so the keys have to become numbers, or the option "1"
  // wouldn't match a stored 1.
  const units = optionsOf(choices.card_replacement_time_type).map(({ value, label }) => ({
    value: Number(value),
    label: `${label}内的补卡`,
  }))
  return [
    text('card_replacement_name', '规则名称', { required: '请输入规则名称' }),
    shown('suit_range_cn', '考勤适用范围', { when: ({ suit_range_cn }) => Boolean(suit_range_cn?.length) }),
    yesNo('allow_card_replacement', '允许补卡'),
    sentence('card_replacement_number', '补卡次数', {
      ...amount,
      ...on,
      placeholder: '每月可提交…次补卡',
      beside: choice('starting_day', '每月起算日', days),
    }),
    sentence('card_replacement_time', '补卡时限', {
      ...amount,
      ...on,
      placeholder: '可申请过去…',
      beside: choice('card_replacement_time_type', '补卡时限', units),
    }),
    boxes('card_replacement_type', '补卡类型', optionsOf(choices.card_replacement_type), on),
    boxes('card_replacement_limit', '补卡限制', optionsOf(choices.card_replacement_limit), on),
  ]
}
