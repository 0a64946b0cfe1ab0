/*
 * Checks how incoming frames are sorted by what they mean for this client, and which module views
 * they renew. `meaningOf` compares a notice with the client's own ids, so the same type can be an
 * echo of its own action or news from another device. `refreshesView` depends on both the action
 * and the module.
 */
import { expect, it } from 'vitest'
import { meaningOf, refreshesView, type Meaning } from './frames.ts'

/**
 * The ids that mark a company switch or a sign-in as begun by this very client.
 */
const self = { switchId: 'velq_x_1', clientId: 'c1' }
const notice = (notice_data: Record<string, unknown>) => ({ action: 'message_notice', notice_data })

// Type 99 comes as a number and as text, and both must be recognized. Customer 0 means that no
// company is left.
it.each<[what: string, frame: Parameters<typeof meaningOf>[0], Meaning]>([
  ['a message', { action: 'chat_msg', msg: { uid: 10008 } }, 'nothing'],
  ['a switch that began here', notice({ type: 99, request_id: 'velq_x_1' }), 'nothing'],
  ['a switch on another device', notice({ type: '99', request_id: 'velq_x_2' }), 'switched-elsewhere'],
  ['the end in the last company', notice({ type: 99, customer_id: 0 }), 'left'],
  ['the own sign-in', notice({ type: 100, request_client_id: 'c1' }), 'nothing'],
  ['a sign-in elsewhere', notice({ type: 100, request_client_id: 'c2' }), 'signed-in-elsewhere'],
  ['any other notice', notice({ type: 1, notice_type: 1 }), 'badges'],
  ['a friend request', { action: 'add_friend_apply' }, 'badges'],
  ['a friend request that was decided elsewhere', { action: 'chat_apply_deal' }, 'badges'],
  ['a decision of somebody else', { action: 'approval_audit_deal' }, 'badges'],
  ['a heartbeat', { action: 'heartbeat' }, 'nothing'],
])('takes %s for what it is', (_what, frame, meaning) => {
  expect(meaningOf(frame, self)).toBe(meaning)
})

// Here neither side has a usable id. An empty request id and a missing `switchId` must not pass
// for a match.
it('takes a switch that nobody has marked for one elsewhere', () =>
  expect(meaningOf(notice({ type: 99, customer_id: 2, request_id: '' }), {})).toBe('switched-elsewhere'))

it('renews only a module that shows what has changed', () => {
  expect(refreshesView('message_notice', 'Approval')).toBe(true)
  expect(refreshesView('approval_audit_deal', 'Approval')).toBe(true)
  expect(refreshesView('message_notice', 'Message')).toBe(false)
  expect(refreshesView('chat_group_apply', 'AddressBook')).toBe(true)
  expect(refreshesView('chat_group_apply', 'Approval')).toBe(false)
  expect(refreshesView('chat_msg', 'AddressBook')).toBe(false)
})
