/*
 * Checks that the cards take each count from its right place and that the right cards are marked
 * for a query. One set of cards, built from made-up counts, serves both tests.
 */
import { expect, it } from 'vitest'
import type { RosterReply } from './api.ts'
import { cardsOf, isShown } from './cards.ts'
import { everybody } from './query.ts'

/**
 * Counts run upwards, so a number on a card betrays the place it was read from: counts(20, 5)
 * gives 20 to 24, and 待离职23 came from place 3.
 */
const counts = (from: number, length: number) => ({
  list: Array.from({ length }, (_, at) => ({ count: from + at })),
})
const soon = { days: 30, start_date: '2026-03-01', end_date: '2026-03-31' }
const cards = cardsOf({
  employee_type_list: { total_count: 9, ...counts(10, 6) },
  employee_status_list: counts(20, 5),
  retire_count: 30,
  expiration_reminder_list: { list: counts(40, 5).list.map((one) => ({ ...one, ...soon })) },
} as RosterReply).flat()
const find = (label: string) => cards.find((card) => card.label === label)!

it('reads the counts by their places, and leads where they are about', () => {
  expect(cards.map(({ label, count }) => `${label}${count}`).join(' ')).toBe(
    '在职9 全职10 兼职11 实习12 派遣13 外包14 退休返聘15 试用期21 待离职23 待入职20 已离职24 已退休30 ' +
      '即将生日42 即将转正40 合同即将到期43 即将离职41 即将退休44',
  )
  expect(find('即将转正').page).toEqual({
    path: 'straight',
    query: { start_date: '2026-03-01', end_date: '2026-03-31' },
  })
})

it.each([
  [{}, '在职'],
  [{ search_value: '王' }, '在职'],
  [{ employee_type: 43 }, '全职'],
  [{ employee_status: [52], employee_type: 45 }, '实习 试用期'],
  [{ expire_birth_days: 30 }, '即将生日'],
])('marks what is shown: %j', (wanted, labels) => {
  // Starts from the query for everybody, so that only the wanted properties differ.
  const query = Object.assign(everybody(), wanted)
  // The labels of all marked cards are joined, so one marked wrongly fails the test too.
  expect(cards.filter((card) => isShown(card, query)).map(({ label }) => label).join(' ')).toBe(labels) // prettier-ignore
})
