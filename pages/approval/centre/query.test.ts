/*
 * Checks the helpers that turn the choices above an approval list into service parameters, and a
 * row of the answer into the words shown for it. Nothing is mounted or fetched: each test hands
 * plain objects to one or two helpers and compares what comes back.
 */
import { describe, expect, test } from 'vitest'
import type { ApprovalRow } from '../types.ts'
import { isUnfiltered, kindOptions, noWishes, progressOf, summaryLines, toQuery } from './query.ts'

/**
 * A running approval with blank names; `more` is spread last, so a test states just the fields it
 * is about.
 */
const row = (more: Partial<ApprovalRow>): ApprovalRow => ({
  staff_approval_id: 1,
  approval_title: '',
  promoter_name: '',
  create_time: '',
  approval_status: 329,
  approval_status_cn: '审批中',
  ...more,
})

describe('the lists of the centre', () => {
  test("a company's own form is never taken for the standard kind of the same number", () => {
    const [leave, own] = kindOptions([
      { approval_type: 343, template_id: 0, approval_name: '请假' },
      { approval_type: '', template_id: 343, approval_name: '用车' },
    ])
    const asked = (kind: string) => {
      const { approval_type, template_id } = toQuery({ ...noWishes(), kind })
      return [approval_type, template_id]
    }
    expect(asked(String(leave!.value))).toEqual(['343', ''])
    // "template:343" is split at the colon: the number goes to template_id, and approval_type
    // stays '0'.
    expect(asked(String(own!.value))).toEqual(['0', '343'])
    expect(asked('')).toEqual(['0', ''])
  })
  test('nothing is asked for until something is chosen', () => {
    expect(isUnfiltered(noWishes())).toBe(true)
    expect(isUnfiltered({ ...noWishes(), sent: ['2026-01-01 00:00:00', '2026-01-02 00:00:00'] })).toBe(false)
  })
  test('says who decides now', () => {
    const deciding = (...names: string[]) =>
      row({ curr_approval_list: names.map((real_name) => ({ real_name })) })
    // Beyond two names their number is added, so four names end in 等4人.
    expect(progressOf(deciding('甲', '乙', '丙', '丁'), '3').text).toBe('甲、乙、丙、丁等4人处理中')
    expect(progressOf(deciding('甲'), '2').text).toBe('甲处理中')
    expect(progressOf(deciding(), '4').text).toBe('审批中')
    // Tab '1' reads the person's own part, 330, although the whole still runs at 329.
    expect(progressOf(row({ sa_approval_status: '330', approval_status: '329' }), '1').text).toBe('审批通过')
  })
  test('sums up a request', () => {
    const asked = row({
      field_serialize: ['地区', '天数', '附件', '备注'],
      value_serialize: [['北京', '朝阳'], 3, [{ file_name: '病历.pdf' }]],
    })
    // The fourth label has no value beside it and keeps its place with nothing after the colon.
    expect(summaryLines(asked)).toEqual(['地区: 北京/朝阳', '天数: 3', '附件: 病历.pdf', '备注: '])
    expect(summaryLines(asked, 1)).toHaveLength(1)
  })
})
