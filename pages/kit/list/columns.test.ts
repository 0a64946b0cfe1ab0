/*
 * Checks with one nested example that `headed` lists the columns in reading order and gives each
 * heading its area in the grid.
 */
import { expect, it } from 'vitest'
import { headed } from './columns.ts'

it('puts each heading above its own columns, down to the rows', () => {
  const column = (key: 'name' | 'plan' | 'work' | 'rest') => ({ key, label: key })
  const { columns, headings } = headed<Record<'name' | 'plan' | 'work' | 'rest', string>>([
    column('name'),
    {
      label: 'days',
      columns: [column('plan'), { label: 'real', columns: [column('work'), column('rest')] }],
    },
    { label: 'none', columns: [] },
  ])
  expect(columns.map(({ key }) => key)).toEqual(['name', 'plan', 'work', 'rest'])
  // First and last line of its rows and columns, as in `grid-area`.
  expect(Object.fromEntries(headings.map(({ column, area }) => [column.label, area]))).toEqual({
    name: '1 / 1 / 4 / 2',
    days: '1 / 2 / 2 / 5',
    plan: '2 / 2 / 4 / 3',
    real: '2 / 3 / 3 / 5',
    work: '3 / 3 / 4 / 4',
    rest: '3 / 4 / 4 / 5',
  })
})
