/*
 * Builds the options of a line chart in two stages: the data first, then a function that is handed
 * the colours, so the same data can be drawn again in others. Days and values are copied, so the
 * options don't share the caller's arrays.
 */
import type { EChartsCoreOption } from 'echarts/core'

/** Lines over the same days, as a chart in the colours of the theme. */
export const trend =
  (days: readonly string[], lines: readonly { name: string; values: readonly number[] }[]) =>
  (colour: (name: string) => string): EChartsCoreOption => {
    const text = { color: colour('ink-3') }
    const lineStyle = { color: colour('line') }
    return {
      color: [colour('primary-color'), '#52C41A'],
      tooltip: { trigger: 'axis' },
      legend: { top: 0, right: 0, textStyle: text },
      grid: { top: 32, right: 16, bottom: 24, left: 36 },
      xAxis: {
        type: 'category',
        data: [...days],
        boundaryGap: false,
        axisLabel: text,
        axisLine: { lineStyle },
      },
      yAxis: { type: 'value', minInterval: 1, axisLabel: text, splitLine: { lineStyle } },
      series: lines.map(({ name, values }) => ({ name, type: 'line', smooth: true, data: [...values] })),
    }
  }
