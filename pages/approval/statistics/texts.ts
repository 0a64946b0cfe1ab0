import type { ApprovalStats } from './api.ts'

export const StatisticsSide = { sent: 1, handled: 2 } as const
export type StatisticsSide = (typeof StatisticsSide)[keyof typeof StatisticsSide]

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
  const share = Math.abs(Number.parseFloat(ratio)) || 0
  const advice = Number(ratio_type) === 1 ? '请注意效率' : '请继续保持'
  return `${period}${sides[side].ratio}${ratio_cn} ${share}%，${advice}`
}

const SCOPE = '统计所选时间段内创建的审批，且创建时间在该时间段的4个月以内。'
export const statisticsNotes = [
  ['数据计算范围', SCOPE],
  ['趋势分析', '图中数值按天累计，并与上一个相同长度的时间段比较。'],
  ['我发起的-已发起单量', '所选时间段内由我发起的审批数量。'],
  ['我发起的-未完成单量', '由我发起、尚在审批中的审批数量。'],
  ['我发起的-流程平均耗时', '由我发起并已结束的审批，从发起到结束平均所用的小时数。'],
  ['企业流程平均耗时', '企业全部已结束的审批，从发起到结束平均所用的小时数。'],
  ['我审批的-已审批单量', '所选时间段内由我同意或拒绝的审批数量。'],
  ['我审批的-待处理单量', '轮到我处理、尚未处理的审批数量。'],
  ['我审批的-审批平均耗时', '由我处理的审批平均所用的小时数。'],
  ['企业审批平均耗时', '企业全部审批人处理审批平均所用的小时数。'],
] as const
