/*
 * Supplies the wording of the approval statistics: period names, labels for both sides,
 * explanatory notes and the sentence that compares a period with the one before. comparison()
 * picks the side's label from sides and joins it with the change and a piece of advice.
 */
import type { ApprovalStats } from './api.ts'

export const StatisticsSide = { sent: 1, handled: 2 } as const
export type StatisticsSide = (typeof StatisticsSide)[keyof typeof StatisticsSide]

/**
 * Both numbers are zero-based positions in periods: 4 is 上周 and 7 is 自定义, so reordering that list
 * would shift their meaning.
 */
export const StatisticsPeriod = { lastWeek: 4, custom: 7 } as const
/** By their numbers on the wire. */
export const periods = ['近7天', '近14天', '近30天', '本周', '上周', '本月', '上月', '自定义'] as const

export const sides = {
  [StatisticsSide.sent]: { tab: '我发起的', title: '我发起的', total: '发起单量', ratio: '发起的审批单量' },
  [StatisticsSide.handled]: {
    tab: '我处理的',
    title: '我审批的',
    total: '审批单量',
    ratio: '审批的审批单量',
  },
} as const

/** How the period compares with the one before. */
export function comparison(
  { ratio_cn, ratio, ratio_type }: Pick<ApprovalStats, 'ratio_cn' | 'ratio' | 'ratio_type'>,
  side: StatisticsSide,
  period: string,
) {
  // The sign is dropped, so "-12.5" gives 12.5; text without a number gives NaN, which becomes 0
  // and reads 与上期持平.
  const share = Math.abs(Number.parseFloat(ratio)) || 0
  const change = share ? `${ratio_cn} ${share}%` : '与上期持平'
  const advice = Number(ratio_type) === 1 ? '请注意效率' : '请继续保持'
  return `${period}${sides[side].ratio}${change}， ${advice}`
}

export const statisticsNotes = [
  [
    '数据计算范围',
    '由于审批单量较大，数据计算范围为4个月内的数据。选中某一个时间段后，数据计算范围为该周期内4个月内创建的累计数据，包含未完成审批单和该周期内已完成的审批单。如选中的近7天的数据(包含进行中的审批单)，则为该7天时间段内累计的数值。',
  ],
  [
    '趋势分析',
    '为提高数据可读性，趋势分析图表中的所有值均为当天的累计数值。如选中的近7天的数据(包含进行中的审批单)，则为该7天时间段内累计的数值。',
  ],
  ['我发起的-已发起单量', '周期内自己发起的所有审批单总数'],
  ['我发起的-未完成单量', '周期内自己发起的历史累计所有进行中(未完成)的审批单总数'],
  ['我发起的-流程平均耗时', '周期内所有进行中和已完成的审批单总耗时计算下的平均单个审批单耗时。'],
  ['企业流程平均耗时', '周期内自己所属组织下所有进行中和已完成的审批单总耗时计算下的平均单个审批单耗时。'],
  ['我审批的-已审批单量', '周期内自己所有已处理完成的审批单总数'],
  ['我审批的-待处理单量', '周期内所有历史累计还未处理的审批单总数'],
  [
    '我审批的-审批平均耗时',
    '周期内所有已处理或还未处理的审批单所属的节点总耗时计算下的平均单个审批单节点耗时',
  ],
  [
    '企业审批平均耗时',
    '周期内自己所属组织下所有进行中或已完成的审批单总耗时计算下的平均单个审批单节点耗时。',
  ],
] as const
