/*
 * Checks which people the member picker offers, in what order and with which marks, and that a
 * list call is found only under a known family and name. No dialog is opened and no service is
 * asked.
 */
import { expect, it } from 'vitest'
import { memberCall, type MemberPickerProps, offeredMembers } from './members.ts'

const list = [
  { uid: 1, real_name: '周明远' },
  { uid: 2, real_name: '林晓峰' },
  { uid: 3, real_name: '陈思雨' },
]
/**
 * Folds each person into one string, the name, then the mark, then × if he can't be chosen, so a
 * single comparison covers order, mark and state.
 */
const offered = (props: Partial<MemberPickerProps>) =>
  offeredMembers(list, { directory: 'chat', api: 'getGroupMemberList', params: {}, ...props }).map(
    ({ real_name, adminItem = '', unable }) => `${real_name}${adminItem}${unable ? '×' : ''}`,
  )

// In the second case 3 is disabled, so he moves to the front and gets the mark, while 1 is dropped
// as `admin_uid`.
it.each([
  ['handing over as the owner', { params: { admin_uid: '1' }, disabledIds: [1] }, ['林晓峰', '陈思雨']],
  [
    'handing over as somebody else',
    { params: { admin_uid: 1 }, disabledIds: [3] },
    ['陈思雨（群主）×', '林晓峰'],
  ],
  ['removing', { params: { admin_uid: 1 }, isMultiSelect: true }, ['林晓峰', '陈思雨']],
  [
    'looking',
    { params: { admin_uid: 1, is_show_admin: 1 }, isMultiSelect: true, disabledIds: ['2'] },
    ['周明远', '林晓峰×', '陈思雨'],
  ],
])('offers the right people for %s', (_, props, expected) => {
  expect(offered(props)).toEqual(expected)
})

it('calls only what the service offers', () => {
  const call = (directory: string, api: string) =>
    memberCall({ directory, api, params: {} } as MemberPickerProps)
  expect(call('chat', 'getGroupMemberList')).toBeTypeOf('function')
  expect(call('user', 'getFriendList')).toBeTypeOf('function')
  // `hr` is no family at all, so the lookup ends before any name is compared.
  for (const [family, api] of [
    ['chat', 'toString'],
    ['chat', 'nothing'],
    ['hr', 'getFriendList'],
  ] as const)
    expect(call(family, api)).toBeUndefined()
})
