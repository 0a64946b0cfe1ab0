/*
 * Moves a test house's clock through its control calls, checks what they answer, run and push, and
 * that a house opened without `control` has no such routes.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

it('lets tests move the clock and do what no screen does, and nobody else', async () => {
  const house = openTestHouse({ control: true })
  const me = house.as(3)
  let done = ''
  house.jobs.later('bell', (text: string) => (done = text)).at('2026-03-12 09:00', 'ring')
  expect((await me.post('control/clock', { to: '2026-03-12 09:30' })).data).toEqual({
    now: '2026-03-12 09:30:00',
  })
  expect(done).toBe('ring')
  // One day and 30 minutes on from 09:30; the minutes may come as text.
  expect((await me.post('control/clock', { days: 1, minutes: '30' })).data).toEqual({
    now: '2026-03-13 10:00:00',
  })
  // Parses to NaN, which is refused before the clock moves.
  expect((await me.post('control/clock', { to: 'soon' })).code).toBe(422)
  await me.post('control/notice', { notice_type: 2, title: '3月工资条' })
  expect(me.pushed.at(-1)).toMatchObject({ action: 'message_notice', notice_data: { title: '3月工资条' } })

  expect([...openTestHouse().service.routes.keys()].filter((key) => key.includes('control'))).toEqual([])
})
