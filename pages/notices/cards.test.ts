/*
 * Checks the card functions as a table: each entry gives a title, a card function, the fields of a
 * notice and what the card has to show. `summary` boils the card down to plain texts, and the one
 * test body compares these with the expectation. A new case is a new entry, with no code of its
 * own.
 */
import { expect, it } from 'vitest'
import * as cards from './cards.ts'

/**
 * Loose on purpose: an entry lists just the fields that matter to its case, not a whole notice.
 */
type Fields = Record<string, unknown>
/**
 * Keeps what a person would see and drops the rest. A live button becomes text and action, such as
 * `同意:agree`, and a disabled one its text alone, so `已同意` without a colon proves that it can't be
 * pressed. The time is left out, so no expectation hangs on how it is worded. Parts that a card
 * doesn't set stay undefined.
 */
const summary = ({ tags, rows, buttons, stamp }: cards.CardContent) => ({
  tags: tags?.map(({ text }) => text),
  rows: rows?.map(({ name = '', value }) => name + value),
  buttons: buttons?.map(({ text, act, disabled }) => (disabled ? text : `${text}:${act}`)),
  stamp,
})
/**
 * The base of the approval cases, already seen. The first case overrides `read_state` with the
 * text `'0'`, which also proves that codes sent as text are understood.
 */
const request = { create_time: 1, title: '请假申请', action: 'approve_audit', read_state: 1 }

// The parameter is `never` because the card functions take different notices: a function of any
// parameter type fits it, so they can stand in one table.
it.each<[string, (notice: never) => cards.CardContent, Fields, Partial<ReturnType<typeof summary>>]>([
  [
    'a request to decide on',
    cards.approvalCard,
    {
      ...request,
      read_state: '0',
      deal_state: 0,
      infos: [
        { field: '事由', value: '搬家' },
        { field: '附件', value: 'https://x/1.png' },
        { field: '备注', value: '' },
      ],
      btn_group: [
        { key: 'reject', name: '拒绝' },
        { key: 'approve', name: '同意' },
      ],
    },
    { tags: ['未查看', '处理中'], rows: ['事由：搬家'], buttons: ['拒绝:refuse', '同意:agree'] },
  ],
  [
    'a request that is with others now',
    cards.approvalCard,
    {
      ...request,
      deal_state: 1,
      ext_param: { audit_user: ['周明远', '赵雅婷'] },
      btn_group: [{ key: 'pass', name: '已同意' }],
    },
    { tags: ['已处理', '周明远、赵雅婷处理中'], buttons: ['已同意'], stamp: undefined },
  ],
  [
    'a request that was refused',
    cards.approvalCard,
    {
      ...request,
      deal_state: 1,
      deal_result: 2,
      approval_complete: 1,
      btn_group: [{ key: 'reject', name: '驳回' }],
    },
    { buttons: ['驳回'], stamp: 'approval-refuse.png' },
  ],
  [
    'a request taken back after it was agreed to',
    cards.approvalCard,
    {
      ...request,
      deal_state: 2,
      deal_result: 1,
      approval_complete: 1,
      btn_group: [{ key: 'detail', name: '查看详情' }],
    },
    { tags: ['撤销'], buttons: ['查看详情:open'], stamp: 'approval-revoke.png' },
  ],
  [
    'a pay slip to sign',
    cards.paySlipCard,
    { remind_type: 3, remind_status: 1, remind_status_cn: '未查看' },
    { tags: ['未查看'], buttons: ['查看详情:open', '签收:open'] },
  ],
  [
    'a pay slip just signed',
    cards.paySlipCard,
    { remind_type: 3, remind_status: 3, remind_status_cn: '已查收' },
    { buttons: ['查看详情:open'] },
  ],
  [
    'an exception to handle, though there is a request',
    cards.exceptionCard,
    { processing_status: 1, staff_approval_id: 5 },
    { buttons: ['处理异常:repair'] },
  ],
  [
    'an exception with a request',
    cards.exceptionCard,
    { processing_status: 2, staff_approval_id: 5 },
    { buttons: ['查看详情:open'] },
  ],
  [
    'an exception settled without one',
    cards.exceptionCard,
    { processing_status: 2, staff_approval_id: 0 },
    { buttons: [] },
  ],
  [
    'an exception that nobody can put right any more',
    cards.exceptionCard,
    { processing_status: 3, processing_status_cn: '已过期', staff_approval_id: 0 },
    { tags: ['已过期'], buttons: [] },
  ],
  [
    'a certificate that is being made',
    cards.certificateCard,
    { issue_type: 1, apply_status: 2, apply_status_cn: '通过', issue_status: 1, remark: '在职证明' },
    { tags: ['申请通过'], rows: ['在职证明'], buttons: ['开具中'] },
  ],
  [
    'a refused certificate',
    cards.certificateCard,
    { issue_type: 0, apply_time: '今天', apply_status: 3, apply_reason: '贷款', remark: '请注明银行' },
    { rows: ['申请时间：今天', '申请理由：贷款', '拒绝理由：请注明银行'], buttons: ['查看原因:reason'] },
  ],
  [
    'a deleted journal',
    cards.journalCard,
    { type: 1, is_delete: 1, is_read: 0, content: [{ name: '今日', value: '联调' }, { name: '明日' }] },
    { tags: ['已删除', '未查看'], rows: ['今日：联调'], buttons: [] },
  ],
  [
    'a journal to write',
    cards.journalCard,
    { type: 2, journal_type: 2, status: 0, content: '周报' },
    { tags: ['本周未填写'], rows: ['通知：周报'], buttons: ['去填写:write'] },
  ],
  [
    'a journal that nobody can write any more',
    cards.journalCard,
    { type: 2, journal_type: 1, status: 0, closed: '模板已停用', content: '日报' },
    { tags: ['今日未填写', '模板已停用'], rows: ['通知：日报'], buttons: [] },
  ],
  [
    'a form to fill in',
    cards.formCard,
    { content: '团建意向' },
    { tags: ['待填写'], rows: ['表单：团建意向'], buttons: ['去填写:fill'] },
  ],
  [
    'a form that has ended',
    cards.formCard,
    { content: '团建意向', closed: '表单已结束，无法提交' },
    { tags: ['未填写'], rows: ['表单：团建意向', '说明：表单已结束，无法提交'], buttons: [] },
  ],
  [
    'a deleted form',
    cards.formCard,
    { content: '团建意向', is_delete: 1 },
    { tags: ['已删除'], rows: ['表单：团建意向'], buttons: [] },
  ],
])('shows %s', (_, card, notice, shown) => {
  // `toMatchObject` ignores keys that the expectation leaves out, but a list that is named must
  // match in full, length included. So `buttons: []` proves that there is no button, while an
  // entry without `rows` says nothing about them.
  expect(summary(card(notice as never))).toMatchObject(shown)
})
