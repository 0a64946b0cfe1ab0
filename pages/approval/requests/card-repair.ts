/*
 * Asks which missing punch is to be made up, and why. `load` puts the missing times under
 * `answers.missing`, `fields` turns them into options, and the chosen time also goes to the flow.
 */
import { choice, notes } from '@/kit/form/fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import { fetchLackOfCardsList, senRepairApproval } from '../api.ts'
import { mustHave } from '../form/must-have.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface CardRepair {
  /** The missing punch, as the service lists it. */
  repair_time: string
  remarks: string
}
const must = { required: true }
/**
 * Stands alone in the list when there is no time to offer; being disabled, its `-` can't be picked
 * as a time.
 */
const NONE = { value: '-', label: '暂无缺卡记录', disabled: true }

export const cardRepair = requestForm<CardRepair, { missing: string[] }>({
  type: ApprovalType.cardRepair,
  name: '补卡',
  defaults: () => ({ repair_time: '', remarks: '' }),
  load: async () => mapReply(await fetchLackOfCardsList(), (missing) => ({ missing })),
  fields(filling) {
    const { record, answers, settings } = filling
    // A draft, or whoever sent the person here, may bring one that isn't in the list.
    const times = new Set([...(answers.missing ?? []), record.repair_time].filter(Boolean))
    // The set drops blanks and duplicates, so a restored time that is also in the list appears
    // once.
    const options = times.size ? [...times].map((time) => ({ value: time, label: time })) : [NONE]
    const rule = String(settings.info?.card_replacement_rule_describe ?? '')
    return [
      choice('repair_time', '补卡时间', options, { ...must, wide: true, hint: () => rule }),
      ...mustHave(filling, [notes<CardRepair>('remarks', '补卡理由', must)], (name) => `请填写${name}`),
    ]
  },
  // Until a time is chosen the flow gets undefined instead of a blank `card_time`.
  flow: ({ record }) => (record.repair_time ? { card_time: record.repair_time } : undefined),
  send: senRepairApproval,
})
