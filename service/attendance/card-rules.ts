/*
 * Keeps the rules by which people may make up for a missed punch, puts them into words and tests a
 * single missing punch against them. The functions that judge a rule take it together with today's
 * date as text and read neither clock nor store, so the caller decides which state of a rule and
 * which day count. openCardRules builds the store and adds a usual rule for the companies;
 * cardRuleCalls reaches that store through the house and offers it to the desktop. Kinds and
 * limits stay numbers joined by commas from the form to the test, and are split only where they
 * are read.
 */
import dayjs from 'dayjs'
import { object, pipe, transform } from 'valibot'
import { readInput, refuse } from '../frame.ts'
import { withPast } from '../ground/dated-records.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, num, orNum, orText } from '../input.ts'

/**
 * The numbers are what a rule stores, the keys what dayjs subtracts by. The check on saving admits
 * no other number, and the lookups with `!` further down rely on that.
 */
const UNITS: Record<number, { name: string; key: 'day' | 'week' | 'month' }> = {
  1: { name: '天', key: 'day' },
  2: { name: '周', key: 'week' },
  3: { name: '个月', key: 'month' },
}
/** What can be missing. */
const MissingPunch = { coming: '1', leaving: '2' } as const
/**
 * The numbers here are those of MissingPunch: cardFault takes the number from there and the name
 * from here, so a new kind belongs in both.
 */
const KINDS: Record<string, string> = { 1: '上班缺卡', 2: '下班缺卡' }
export const Limit = { onceADay: '1', workdays: '2' } as const
const LIMITS: Record<string, string> = { 1: '每天最多补卡1次', 2: '休息日不可补卡' }

/** Some of these, as their numbers joined by commas. */
const someOf = (known: Record<string, string>) =>
  pipe(
    orText(),
    transform((given) =>
      given
        .split(',')
        .filter((one) => one in known)
        .join(','),
    ),
  )
/**
 * An empty choice comes back as the empty string and not as a list, so callers test it before they
 * join. Splitting it would give one undefined name.
 */
const named = (known: Record<string, string>, chosen: string) =>
  chosen && chosen.split(',').map((one) => known[one])

export interface CardRule {
  allow_card_replacement: number
  card_replacement_number: number
  starting_day: number
  card_replacement_time: number
  card_replacement_time_type: number
  card_replacement_type: string
  card_replacement_limit: string
}

/** A rule in a few words. */
export function cardRuleLines(rule: CardRule): string[] {
  // A rule that is switched on but names no kind permits nothing either, which agrees with
  // cardFault: it finds no kind in an empty list.
  if (!rule.allow_card_replacement || !rule.card_replacement_type) return ['不允许补卡']
  const kinds = named(KINDS, rule.card_replacement_type)
  const limits = named(LIMITS, rule.card_replacement_limit)
  return [
    `每月可提交${rule.card_replacement_number}次补卡，每月${rule.starting_day}日起算`,
    `可申请过去${rule.card_replacement_time}${UNITS[rule.card_replacement_time_type]!.name}内的补卡`,
    ...(kinds ? [`补卡类型：${kinds.join('、')}`] : []),
    ...(limits ? [`补卡限制：${limits.join('、')}`] : []),
  ]
}

/** A punch that somebody owes, `YYYY-MM-DD HH:mm:ss`. */
export interface Missing {
  time: string
  isLeaving: boolean
  isFreeDay: boolean
}

/** The first day of the month in which requests are counted. */
export function countedFrom({ starting_day }: CardRule, today: string) {
  const day = dayjs(today)
  // With starting_day 26, 2026-03-09 comes before the 26th and gives 2026-02-26, while 2026-03-26
  // gives itself. The month is stepped back before the day is set.
  return (day.date() < starting_day ? day.subtract(1, 'month') : day).date(starting_day).format('YYYY-MM-DD')
}

/**
 * Whole entries are compared after splitting, and an empty list contains no limit.
 */
export const hasLimit = ({ card_replacement_limit }: CardRule, limit: string) =>
  card_replacement_limit.split(',').includes(limit)

/** The first day that can still be made up for. */
export const reachesBackTo = (rule: CardRule, today: string) =>
  dayjs(today)
    .subtract(rule.card_replacement_time, UNITS[rule.card_replacement_time_type]!.key)
    .format('YYYY-MM-DD')

/** Why a missed punch can't be made up for, if so. */
export function cardFault(rule: CardRule, { time, isLeaving, isFreeDay }: Missing, today: string) {
  // The first test that fails gives the reason, and undefined means that nothing speaks against
  // it. The number of requests in a month and the limit of one a day are not looked at, because
  // neither argument tells what was requested before.
  if (!rule.allow_card_replacement) return '您的考勤组不允许补卡'
  // Dates written this way sort as text, and the first day itself still passes. With one month
  // back from 2026-04-09, a punch of 2026-03-09 is accepted and one of 2026-03-08 refused.
  if (time.slice(0, 10) < reachesBackTo(rule, today))
    return `只能补过去${rule.card_replacement_time}${UNITS[rule.card_replacement_time_type]!.name}内的卡`
  const kind = isLeaving ? MissingPunch.leaving : MissingPunch.coming
  if (!rule.card_replacement_type.split(',').includes(kind)) return `不允许补${KINDS[kind]}`
  if (isFreeDay && hasLimit(rule, Limit.workdays)) return LIMITS[Limit.workdays]
}

/** How often, how far back and for what people may make up for a punch that they missed. */
export function openCardRules(house: Pick<House, 'service' | 'people'>) {
  const kept = records(house, 'card_replacement_rules', {
    id: 'card_replacement_rule_id',
    fields: {
      card_replacement_name: must('请输入规则名称'),
      allow_card_replacement: orNum(),
      card_replacement_number: orNum(),
      starting_day: orNum(1),
      card_replacement_time: orNum(),
      card_replacement_time_type: orNum(1),
      card_replacement_type: someOf(KINDS),
      card_replacement_limit: someOf(LIMITS),
    },
    search: ['card_replacement_name'],
    order: 'create_time',
    check({ card_replacement_number, card_replacement_time, starting_day, card_replacement_time_type }) {
      if (card_replacement_number < 0) refuse('补卡次数不能小于0')
      if (card_replacement_time < 0) refuse('补卡时限不能小于0')
      // 28 is the last day that every month has, so setting it in countedFrom can't spill over
      // into the next month. Zero is fine for the number and the time above, but not here.
      if (!Number.isInteger(starting_day) || starting_day < 1 || starting_day > 28) refuse('请选择每月起算日')
      if (!(card_replacement_time_type in UNITS)) refuse('请选择补卡时限')
    },
    show: (rule) => ({ rule_content: cardRuleLines(rule) }),
  })
  const rules = withPast(house, 'card_rule_changes', 'card_replacement_rule_id', kept)
  house.service.steps('card_replacement_rules', [
    () => {
      // Three requests a month, reaching one month back, for both kinds. The starting day and the
      // limits are left to the fields.
      const usual = {
        card_replacement_name: '通用补卡规则',
        allow_card_replacement: 1,
        card_replacement_number: 3,
        card_replacement_time: 1,
        card_replacement_time_type: 3,
        card_replacement_type: Object.keys(KINDS).join(','),
      }
      // No person adds these rules, so staff_id is 0. The values go through the same fields as a
      // form does.
      for (const { customer_id } of house.people.companies())
        rules.add({ customer_id, staff_id: 0 }, readInput(object(rules.fields), usual))
    },
  ])
  return rules
}
export type CardRules = ReturnType<typeof openCardRules>

export function cardRuleCalls({ service, attendance }: House) {
  const { cards: rules, groups } = attendance
  const { get, post } = service.for('attendance_group')
  const base = 'desktop/customer.CustomerCardReplacementRule'
  const list = get(
    `${base}/list`,
    { ...rules.query, card_replacement_name: orText() },
    (me, { card_replacement_name, ...query }) =>
      rules.list(me, { ...query, search_value: card_replacement_name }),
  )
  // The form offers what the check and someOf accept; a wider choice here would be refused or
  // dropped on saving.
  const choices = get(`${base}/add`, {}, () => ({
    starting_day: Array.from({ length: 28 }, (_, index) => index + 1),
    card_replacement_time_type: Object.fromEntries(
      Object.entries(UNITS).map(([key, { name }]) => [key, name]),
    ),
    card_replacement_type: KINDS,
    card_replacement_limit: LIMITS,
  }))
  const edit = get(`${base}/edit`, { card_replacement_rule_id: num }, (me, { card_replacement_rule_id }) => ({
    info: {
      ...rules.one(me, card_replacement_rule_id),
      ...groups.suited(me, 'card_replacement_rule_id', card_replacement_rule_id),
    },
  }))
  // The methods are handed over without their object, so they must work without `this`.
  post(`${base}/add`, rules.fields, rules.add)
  post(`${base}/edit`, rules.changes, rules.change)

  return { list, choices, edit }
}
