// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { init } from 'echarts/core'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import Chart from './Chart.vue'

vi.mock('echarts/core')

it('takes the colours of the theme also while its page is out of the window', async () => {
  const setOption = vi.fn()
  vi.mocked(init).mockReturnValue({ setOption, dispose() {}, resize() {} } as never)
  // The chart is never attached and so inherits nothing from the root; colour('line') must still
  // find the --app-line set here.
  const paint = (colour: string) => document.documentElement.style.setProperty('--app-line', colour)
  paint('#e4e9e8')
  // Without a place in the document.
  const chart = mount(Chart, { props: { draw: (colour) => ({ color: colour('line'), one: 1 }) } })
  // The true is notMerge in ECharts: the new option replaces the old one whole, so `one` can't
  // linger after the second draw.
  expect(setOption).toHaveBeenLastCalledWith({ color: '#e4e9e8', one: 1 }, true)
  paint('#333')
  await chart.setProps({ draw: (colour) => ({ color: colour('line'), two: 2 }) })
  await nextTick()
  expect(setOption).toHaveBeenLastCalledWith({ color: '#333', two: 2 }, true)
})
