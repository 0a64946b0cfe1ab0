import type { EChartsCoreOption } from 'echarts/core'

/** The chart as its library takes it, in the colours of the theme. */
export function drawn(
  days: readonly string[],
  lines: readonly { name: string; values: readonly number[] }[],
  style: Pick<CSSStyleDeclaration, 'getPropertyValue'>,
): EChartsCoreOption {
  const colour = (name: string, usual: string) => style.getPropertyValue(name).trim() || usual
  const text = { color: colour('--app-ink-3', '#5f697d') }
  const lineStyle = { color: colour('--app-line', '#e3e7ef') }
  return {
    color: [colour('--app-primary-color', '#409eff'), '#52C41A'],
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
