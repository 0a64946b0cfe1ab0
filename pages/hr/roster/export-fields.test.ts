/*
 * Checks that the two sides of an export's field list stay complete and free of duplicates while
 * fields are added, moved and dropped. Both tests start from a new usualFields(), as the functions
 * change the lists in place.
 */
import { expect, it } from 'vitest'
import { know, matching, moveTicked, place, usualFields } from './export-fields.ts'

const own = [
  { field: 'custom_1', title: '工位号' },
  { field: 'custom_2', title: '工资等级' },
]
const names = (list: { field: string }[]) => list.map(({ field }) => field)

it('loses no field and offers none twice, whatever the company adds and removes meanwhile', () => {
  const fields = usualFields()
  expect([fields.chosen.length, fields.chosen[0]!.title, fields.chosen.at(-1)!.title]).toEqual([
    60,
    '工号',
    '专业',
  ])
  expect(moveTicked(fields, 'chosen')).toBe(false)
  know(fields, own)
  for (const one of [fields.chosen[0]!, fields.left[0]!]) one.ticked = true
  moveTicked(fields, 'left')
  // What has just arrived from the left is unticked, so only code goes over here, behind custom_2.
  moveTicked(fields, 'chosen')
  know(fields, own)
  expect([fields.chosen.at(-1)!.field, names(fields.left)]).toEqual(['custom_1', ['custom_2', 'code']])
  // custom_1 and custom_2 vanish from both sides: 60 less code leaves 59 chosen.
  know(fields, [])
  expect([fields.chosen.length, names(fields.left)]).toEqual([59, ['code']])
})

it('puts a field where it was dropped among those that a search shows', () => {
  const fields = usualFields()
  for (const one of fields.chosen) one.ticked = true
  moveTicked(fields, 'chosen')
  const shown = matching(fields.left, '工资')
  // In the full list bank_name stands between these two; the field still lands right before the
  // first one shown.
  place(fields, shown[1]!.field, 'left', shown[0]!.field)
  expect(names(matching(fields.left, '工资')).slice(0, 2)).toEqual(['bank_card_deposit_bank', 'bank_card_no'])
  place(fields, 'school', 'chosen')
  place(fields, 'mobile', 'chosen', 'school')
  expect([names(fields.chosen), fields.left.length]).toEqual([['mobile', 'school'], 58])
})
