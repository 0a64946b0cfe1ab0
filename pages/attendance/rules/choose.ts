import type { Id } from '@bridge'
import type { ServiceReply } from '@/core/http.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { mapReply } from '@/kit/form/record.ts'
import { fetchCardReplacementRuleList, fetchOvertimeRuleList, type PageOf } from '../api.ts'

/** A rule for attendance groups, as lists show it. */
export interface Rule {
  id: Id
  name: string
  /** What it says, a line each. */
  rule_content: string[]
}

interface Query {
  name: string
  page: number
  page_size: number
}
type Editor = { default: new () => { $props: { id?: Id; onSaved?: () => unknown; onClose?: () => unknown } } }

export interface RuleKind {
  title: string
  /** The button that makes one. */
  add: string
  load(query: Query): Promise<ServiceReply<PageOf<Rule>>>
  editor(): Promise<Editor>
  /** Who edits one has picked it, and who makes a new one has picked none. */
  picksEdited?: boolean
}

const rulesFrom = <Row>(reply: ServiceReply<PageOf<Row>>, rule: (row: Row) => Rule) =>
  mapReply(reply, ({ data, total }) => ({ data: data.map(rule), total }))

const overtime: RuleKind = {
  title: '选择加班规则',
  add: '新增加班规则',
  load: async ({ name, page, page_size }) =>
    rulesFrom(
      await fetchOvertimeRuleList({ overtime_name: name, page, page_size }),
      ({ overtime_rule_id: id, overtime_name: name, rule_content }) => ({ id, name, rule_content }),
    ),
  editor: () => import('./OvertimeEditor.vue'),
}
const cards: RuleKind = {
  title: '设置补卡规则',
  add: '新增补卡规则',
  load: async ({ name, page, page_size }) =>
    rulesFrom(
      await fetchCardReplacementRuleList({ card_replacement_name: name, page, page_size }),
      ({ card_replacement_rule_id: id, card_replacement_name: name, rule_content }) => ({
        id,
        name,
        rule_content,
      }),
    ),
  editor: () => import('./CardRuleEditor.vue'),
  picksEdited: true,
}

async function choose(kind: RuleKind, current?: Id): Promise<Rule | null> {
  let picked: Rule | null = null
  let now: Rule | null = null
  await showOver(() => import('./RulePicker.vue'), {
    kind,
    current,
    onShown: (rule: Rule) => (now = rule),
    onPicked: (rule: Rule) => (picked = rule),
  })
  return picked ?? now
}

/**
 * The rule that the person picks for a group. When he leaves the list without one it is the current one, which he may have
 * edited there, or null:
 *
 *     const rule = await chooseOvertimeRule(group.overtime_rule_id)
 *     if (rule) group.overtime_rule_id = rule.id
 */
export const chooseOvertimeRule = (current?: Id) => choose(overtime, current)
/** How people make up for missed punches. */
export const chooseCardRule = (current?: Id) => choose(cards, current)
