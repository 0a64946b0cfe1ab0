/*
 * Hands small made-up replies to hrOptions and compares the options that come out. `entry` writes
 * a row as a reply carries it, `option` the value and label it has to become. The api modules are
 * mocked because hr-options.ts pulls in sources.ts, which imports them for its own requests.
 */
import { expect, it, vi } from 'vitest'
import { hrOptions } from './hr-options.ts'

vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/regions.ts')

const entry = (dictionary_id: number, title: string, parent_id = 0) => ({ dictionary_id, title, parent_id })
const option = (value: number, label: string) => ({ value, label })

it('builds the tree of departments without the people among them', () => {
  const depart = (depart_id: number, parent_id: number, type = 'depart') => ({
    depart_id,
    parent_id,
    depart_name: `${type}${depart_id}`,
    type,
  })
  // The member hangs below department 2 and is filtered out before the tree is built, so 2 ends up
  // without children.
  const depart_list = [depart(1, 0), depart(2, 1), depart(3, 2, 'member')]
  expect(hrOptions({ depart_list }).departments).toEqual([
    { ...option(1, 'depart1'), children: [option(2, 'depart2')] },
  ])
})

it('finds a dictionary wherever a reply carries it', () => {
  const types = [entry(43, '全职'), entry(44, '兼职')]
  const wanted = [option(43, '全职'), option(44, '兼职')]
  const among = hrOptions({ dictionary_list: [{ title: '员工类型', dictionary: types }] })
  const own = hrOptions({ employee_type_list: types })
  for (const options of [among, own]) expect(options.dictionary('员工类型')).toEqual(wanted)
  // Without a reply the lists default to an empty object, and a form still gets an empty list to
  // show.
  expect(hrOptions(undefined).dictionary('员工类型')).toEqual([])

  // Newcomers are offered less than there is.
  const both = hrOptions({
    employee_type_list: types.slice(1),
    dictionary_list: [{ title: '员工类型', dictionary: types }],
  })
  // The reply's own list comes before the shared one, so only 44 is left here; `whole` looks past
  // it and finds 43 and 44.
  expect(both.dictionary('员工类型')).toEqual(wanted.slice(1))
  expect(both.whole('员工类型')).toEqual(wanted)
})

it('offers reasons below what they are for, nested or not', () => {
  const own = { ...entry(141, '主动离职'), dictionary: [entry(241, '个人发展', 141)] }
  const wanted = [{ ...option(141, '主动离职'), disabled: true, children: [option(241, '个人发展')] }]
  const nested = hrOptions({ dictionary_list: [{ title: '离职原因', dictionary: [own] }] })
  // Here only parent_id 141 ties the reason to its heading, where the nested entry carries it
  // inside.
  const flat = hrOptions({ dimission_reason_list: [entry(141, '主动离职'), entry(241, '个人发展', 141)] })
  for (const options of [nested, flat]) {
    expect(options.reasons('离职原因')).toEqual(wanted)
    expect(options.dictionary('离职原因')).toEqual([option(141, '主动离职')])
  }
})
