/*
 * Builds chart options from the counts of a question's answers, as bars or as a ring. Both
 * builders take the items first and return a function that still needs a colour lookup, so the
 * same data can be drawn again with other theme colours. Nothing is drawn here; the caller gets
 * plain ECharts options.
 */
import type { EChartsCoreOption } from 'echarts/core'
import type { QuestionChartEntry } from '../api.ts'

type Items = QuestionChartEntry['item']
type Draw = (colour: (name: string) => string) => EChartsCoreOption

/** How many chose each answer, of which there can be only one. */
export const bars =
  (items: Items): Draw =>
  (colour) => {
    // Shared by both axes. The category axis adds `interval: 0`, so no label is skipped, and turns
    // them by 30 degrees to make room; `minInterval: 1` keeps the ticks at whole people.
    const text = { color: colour('ink-3') }
    const lineStyle = { color: colour('line') }
    return {
      color: [colour('primary-color')],
      tooltip: { trigger: 'axis', formatter: '{b}: {c}人' },
      grid: { top: 32, left: '3%', right: '4%', bottom: '3%', containLabel: true },
      xAxis: {
        type: 'category',
        data: items.map((item) => item.questionnaire_problem_item_name),
        axisLabel: { ...text, interval: 0, rotate: 30 },
        axisLine: { lineStyle },
      },
      yAxis: { type: 'value', name: '人数', minInterval: 1, axisLabel: text, splitLine: { lineStyle } },
      series: [
        {
          type: 'bar',
          barWidth: '40%',
          data: items.map(({ count }) => count),
          label: { show: true, position: 'top', color: colour('ink-2') },
        },
      ],
    }
  }

/**
 * Follow the theme's primary colour, which makes eight in all; ECharts starts over at the ninth
 * slice.
 */
const OTHERS = ['#3b82d6', '#d9a100', '#7a5bd0', '#2e9e5b', '#e07b1a', '#cf4d8b', '#1593a5']

/** Which part of all choices each answer got. */
export const ring =
  (items: Items): Draw =>
  (colour) => ({
    color: [colour('primary-color'), ...OTHERS],
    tooltip: { trigger: 'item', formatter: '{b}: {c}人 ({d}%)' },
    legend: {
      bottom: 0,
      itemWidth: 12,
      itemHeight: 12,
      textStyle: { color: colour('ink-2'), fontSize: 12 },
    },
    series: [
      {
        type: 'pie',
        stillShowZeroSum: false,
        radius: ['40%', '70%'],
        center: ['50%', '40%'],
        label: { show: false, position: 'center' },
        labelLine: { show: false },
        emphasis: { label: { show: true, fontSize: 14, fontWeight: 'bold' } },
        itemStyle: { borderRadius: 4, borderColor: colour('surface'), borderWidth: 2 },
        data: items.map((item) => ({ name: item.questionnaire_problem_item_name, value: item.count })),
      },
    ],
  })
