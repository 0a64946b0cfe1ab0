/*
 * Pins down when queued read receipts go out, using fake timers and a mocked send. The async
 * advances also let promise callbacks run between timers.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createReceipts } from './receipts.ts'

beforeEach(() => {
  vi.useFakeTimers()
})

test('a burst makes one receipt, half a second after its last message', async () => {
  const send = vi.fn().mockResolvedValue(undefined)
  const { queueReadReceipt } = createReceipts(send)
  for (let id = 1; id <= 10; id++) {
    queueReadReceipt(7, [id])
    // The number 7 and the string '7' must land in one conversation, and a repeated id is sent
    // once.
    queueReadReceipt('7', [id])
    await vi.advanceTimersByTimeAsync(40)
  }
  // The last id came at 360 ms and the loop ended at 400, so this stops at 859, one short of 360 +
  // 500.
  await vi.advanceTimersByTimeAsync(459)
  expect(send).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(send.mock.calls).toEqual([['7', ['1', '2', '3', '4', '5', '6', '7', '8', '9', '10']]])
})

test('a steady stream sends with the first message that comes a second after the first', async () => {
  const send = vi.fn().mockResolvedValue(undefined)
  const { queueReadReceipt } = createReceipts(send)
  for (let id = 1; id <= 6; id++) {
    queueReadReceipt(7, [id])
    await vi.advanceTimersByTimeAsync(300)
  }
  // Ids come at 0, 300, 600, 900 and 1200 ms; the fifth passes one second and sends at once. Id 6,
  // from 1500, is still waiting at 1800.
  expect(send.mock.calls).toEqual([['7', ['1', '2', '3', '4', '5']]])
})

test('one request at a time for each conversation; a failure blocks nothing and is not repeated', async () => {
  let finish = () => {}
  const send = vi
    .fn()
    .mockImplementationOnce(
      () => new Promise((_resolve, reject) => (finish = () => reject(new Error('away')))),
    )
    .mockResolvedValue(undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { queueReadReceipt } = createReceipts(send)
  queueReadReceipt(7, [1])
  await vi.advanceTimersByTimeAsync(500)
  queueReadReceipt(7, [2])
  queueReadReceipt(8, [3])
  await vi.advanceTimersByTimeAsync(2_000)
  expect(send.mock.calls).toEqual([
    ['7', ['1']],
    ['8', ['3']],
  ])
  // Id 2 waits another full 500 ms after the failure, then goes without id 1.
  finish()
  await vi.advanceTimersByTimeAsync(499)
  expect(send).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(1)
  expect(send.mock.calls[2]).toEqual(['7', ['2']])
})
