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
const gone: CustomFieldEntry = { k: 9, l: 'post', n: '旧字段', t: 'input', h: 1, v: '旧值' }
const definitions = { post: [seat], contact: [way] }

it('asks for one part and keeps what was answered in the others', () => {
  const stored = JSON.stringify([gone, { ...way, n: '交通', v: ['公交'] }])
  const { fields, values, take } = companyFields('post', definitions, stored)
  expect(fields.map(({ label }) => label)).toEqual(['工位号', '旧字段'])
  const { custom, ...others } = take({ code: '7', ...values, company_1: ' A12 ' })
  expect(others).toEqual({ code: '7' })
  expect(JSON.parse(custom)).toEqual([{ ...seat, v: 'A12' }, { ...way, v: ['公交'] }, gone])

  const contact = companyFields('contact', definitions, custom)
  expect(fieldText(contact.fields[0]!, contact.values as never)).toBe('公交')
})

it.each(['', 'null', '{', '[{}]'])(
  'begins with empty answers where nothing sensible is stored: %s',
  (stored) => expect(companyFields('post', definitions, stored).values).toEqual({ company_1: '' }),
)
it('hides what was hidden for this person', () =>
  expect(companyFields('post', definitions, JSON.stringify([{ ...seat, h: 0 }])).fields).toEqual([]))
