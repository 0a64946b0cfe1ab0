/*
 * Checks how the company's own fields are shown for one part of the file and how their answers go
 * back into the one text that all parts share. The cases pass stored text through `companyFields`,
 * then look at what `take` writes.
 */
import { expect, it, vi } from 'vitest'
import { fieldText } from '@/kit/form/fields.ts'
import { companyFields, type CustomFieldEntry } from './company-fields.ts'

vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/regions.ts')

const seat: CustomFieldEntry = { k: 1, l: 'post', n: '工位号', t: 'input', h: 1, v: '' }
const way: CustomFieldEntry = {
  k: 2,
  l: 'contact',
  n: '通勤方式',
  t: 'checkbox',
  i: ['地铁', '公交'],
  h: 1,
  v: [],
}
/**
 * Has no definition any more, so its stored entry alone must keep it alive.
 */
const gone: CustomFieldEntry = { k: 9, l: 'post', n: '旧字段', t: 'input', h: 1, v: '旧值' }
const definitions = { post: [seat], contact: [way] }

it('asks for one part and keeps what was answered in the others', () => {
  const stored = JSON.stringify([gone, { ...way, n: '交通', v: ['公交'] }])
  const { fields, values, take } = companyFields('post', definitions, stored)
  expect(fields.map(({ label }) => label)).toEqual(['工位号', '旧字段'])
  const { custom, ...others } = take({ code: '7', ...values, company_1: ' A12 ' })
  expect(others).toEqual({ code: '7' })
  // Defined fields come first, under their present names, so 交通 is 通勤方式 again; the field without a
  // definition follows. ' A12 ' is trimmed.
  expect(JSON.parse(custom)).toEqual([{ ...seat, v: 'A12' }, { ...way, v: ['公交'] }, gone])

  const contact = companyFields('contact', definitions, custom)
  expect(fieldText(contact.fields[0]!, contact.values as never)).toBe('公交')
})

it('puts only what was changed here into what others have stored meanwhile', () => {
  const { take, values } = companyFields('post', definitions, JSON.stringify([{ ...seat, v: 'A1' }]))
  const newest = JSON.stringify([
    { ...seat, v: 'B2' },
    { ...way, v: ['地铁'] },
  ])
  const stored = (given: object) =>
    (JSON.parse(take(given, newest).custom) as CustomFieldEntry[]).map(({ v }) => v)
  // Unchanged values leave the newer 'B2' in place, although this form opened with 'A1'.
  expect(stored(values)).toEqual(['B2', ['地铁']])
  expect(stored({ company_1: 'C3' })).toEqual(['C3', ['地铁']])
  // An emptied answer is a change too and must not fall back to 'B2'.
  expect(stored({ company_1: '' })).toEqual(['', ['地铁']])
})

it.each(['', '[]', '[{}]'])('begins with empty answers where none are stored: %s', (stored) =>
  expect(companyFields('post', definitions, stored).values).toEqual({ company_1: '' }),
)
// 'null' parses but is no list, '{' does not parse; both come back untouched.
it.each(['null', '{'])('leaves alone what it cannot read: %s', (stored) => {
  const { fields, take } = companyFields('post', definitions, stored)
  expect(fields).toEqual([])
  expect(take({ code: '7' })).toEqual({ code: '7', custom: stored })
})
it('hides what was hidden for this person', () =>
  expect(companyFields('post', definitions, JSON.stringify([{ ...seat, h: 0 }])).fields).toEqual([]))
