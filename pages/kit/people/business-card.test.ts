// @vitest-environment happy-dom
import { writeChildWindowQuery } from '@bridge'
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { keepSession } from '@/core/session.ts'
import { fakeHost } from '@/core/testing.ts'
import BusinessCard from './BusinessCard.vue'

vi.mock('@/core/message.ts')
afterEach(() => {
  // The hash belongs to the document that all cases share. Left in place, it would give the case
  // of one's own card, which sets none, the window query of the case before.
  location.hash = ''
})

/** The card of somebody else, in a window that was opened with these props; without any, the own card. */
async function card(person: object, props?: object) {
  fakeHost()
  keepSession({ staff: { staff_account_id: 10007 } as never })
  // `{}` is truthy, so a plain stranger's window gets a query too. Only `undefined` leaves the
  // hash alone and makes the card one's own.
  if (props)
    location.hash = `#/child-window?${writeChildWindowQuery({
      component: 'BusinessCard',
      title: '',
      winId: 'card',
      resizable: false,
      props: { uid: 10008, ...props },
    })}`
  // Without props the uid is 10007, the same as in the session above, which makes the person
  // oneself. `person` comes last and may override any field.
  const data = {
    uid: props ? 10008 : 10007,
    real_name: '李四',
    online_state_info: { name: '忙碌' },
    ...person,
  }
  // A body can be read only once, so each call gets a new `Response`.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ code: 200, data })))
  const shown = mount(BusinessCard)
  await flushPromises()
  return shown
}
const search = { type: 'add-friend' }

it.each<[who: string, person: object, props: object | undefined, actions: string[], state: boolean]>([
  ['a stranger', { is_friend: 0, is_colleague: 0 }, {}, [], true],
  ['a friend', { is_friend: 1, is_colleague: 0 }, {}, ['发送消息'], true],
  ['a friend who was searched for', { is_friend: 1 }, search, ['发送消息', '删除好友'], false],
  ['a stranger who was searched for', { is_friend: 0 }, search, ['添加好友'], false],
  ['oneself', { is_friend: 0, is_colleague: 1 }, undefined, [], true],
])('offers what fits %s', async (_who, person, props, actions, state) => {
  const shown = await card(person, props)
  expect(shown.findAll('footer button').map((button) => button.text())).toEqual(actions)
  expect(shown.text().includes('忙碌')).toBe(state)
})

it.each([
  ['13812345678', '138****5678'],
  ['+8613812345678', '+861****345678'],
  ['', ''],
])('shows the number "%s" as "%s"', async (mobile, masked) => {
  // Three digits stay, the next four become stars and the rest is left: of +8613812345678 the card
  // keeps +861, hides 3812 and shows 345678.
  expect((await card({ mobile }, {})).findAll('dd').at(-1)!.text()).toBe(masked)
})
