import { describe, expect, it } from 'vitest'
import type { TrayMessage } from '../../bridge/index.ts'
import { handleMessageMerge, namesSession, trayMessageMatchesSession } from './merge.ts'

const merge = (...records: TrayMessage[]) => records.reduce<TrayMessage[]>(handleMessageMerge, [])
const chat = (chat_id: number, content: string): TrayMessage => ({ show_bb_type: 1, chat_id, content })
const notice = (more: Partial<TrayMessage>): TrayMessage => ({
  show_bb_type: 2,
  notice_type: 6,
  customer_id: 1,
  title: '公告（甲公司）',
  notice_base_title: '公告',
  ...more,
})

describe('merging tray records', () => {
  it.each<[string, TrayMessage[], Partial<TrayMessage>]>([
    ['a first chat message shows its text', [chat(1, '在吗')], { content: '在吗' }],
    [
      'three of one chat are counted',
      [chat(1, '在吗'), chat(1, '在吗？'), chat(1, '急')],
      { content: '3条新消息' },
    ],
    [
      'a picture without text is counted too',
      [chat(1, ''), chat(1, ''), chat(1, '')],
      { content: '3条新消息' },
    ],
    [
      'a text that looks like a count is none',
      [chat(1, '有条新闻'), chat(1, '看了吗')],
      { content: '2条新消息' },
    ],
    ['a first notice is worded as one', [notice({})], { content: '1条新的公告消息', tray_notice_count: 1 }],
    ['a notice may bring its count', [notice({ tray_notice_count: 4 })], { content: '4条新的公告消息' }],
    ['a notice may say its count', [notice({ content: '5条新的公告' })], { content: '5条新的公告消息' }],
    [
      'two notices of one type and company',
      [notice({}), notice({ title: '别的' })],
      { content: '2条新的公告消息', tray_notice_count: 2, title: '公告（甲公司）' },
    ],
    [
      'approvals of different people',
      ['王子轩的请假申请', '陈思雨的加班申请', '陈思雨的加班申请'].map((title) =>
        notice({ notice_type: 1, notice_base_title: title, title: `${title}（甲公司）` }),
      ),
      { content: '3条新的审批消息', title: '审批（甲公司）' },
    ],
    [
      'notices without a company or a title',
      [
        notice({ customer_id: '', title: '', notice_base_title: '' }),
        notice({ customer_id: null, title: '', notice_base_title: '' }),
      ],
      { content: '2条新的通知消息', new_M_id: 'type_2_6_unknown' },
    ],
    [
      'added to a group twice',
      [
        { show_bb_type: 4, group_id: 7, content: '' },
        { show_bb_type: 4, group_id: '7', content: '' },
      ],
      { content: '2条新的群聊消息', tray_notice_count: 2, new_M_id: 'type_4_7' },
    ],
    [
      'a repeated friend request keeps its text',
      [
        { show_bb_type: 3, uid: 5, content: '您有一条新的加好友请求' },
        { show_bb_type: 3, uid: 5, content: '您有一条新的加好友请求' },
      ],
      { content: '您有一条新的加好友请求', new_M_id: 'type_3_5' },
    ],
  ])('%s', (_name, records, expected) => {
    const list = merge(...records)
    expect(list).toHaveLength(1)
    expect(list[0]).toMatchObject(expected)
  })

  it('keeps the order of first arrival and never merges requests to join a group', () => {
    const request = { show_bb_type: 5, group_id: 1, name: '新的入群申请' }
    const list = merge(chat(1, 'a'), request, notice({}), request, notice({ customer_id: 2 }), chat(1, 'b'))
    expect(list.map((entry) => entry.show_bb_type)).toEqual([1, 5, 2, 5, 2])
    expect(new Set(list.map((entry) => entry.new_M_id)).size).toBe(5)
  })
})

describe('records of an opened session', () => {
  it.each([
    [{ chat_id: '1' }, chat(1, ''), true],
    [{ chat_id: 2 }, chat(1, ''), false],
    [{ notice_type: 6, customer_id: 1 }, notice({}), true],
    [{ notice_type: 6, customer_id: 2 }, notice({}), false],
    [{ notice_type: 6, customer_id: '' }, notice({ notice_type: null, type: '6' }), true],
    [{ uid: 5 }, { show_bb_type: 3, uid: '5' }, true],
    [{ group_id: 7 }, { show_bb_type: 5, group_id: 7 }, true],
    [{ chat_id: 1, group_id: 7 }, { show_bb_type: 4, group_id: 8, chat_id: 1 }, false],
    [{ chat_id: 1 }, { show_bb_type: 4, group_id: 8, chat_id: 1 }, true],
    [{ group_id: 7 }, chat(1, ''), false],
  ])('%o against %o', (session, record, expected) => {
    expect(trayMessageMatchesSession(record, session)).toBe(expected)
  })

  it('needs a key', () => {
    expect([{}, { customer_id: 1 }, { chat_id: '' }].map(namesSession)).toEqual([false, false, false])
    expect(namesSession({ uid: 0 })).toBe(true)
  })
})
