// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { confirm, toast } from '@/core/message.ts'
import { Unreachable } from '@/core/comeback.ts'
import { findProgress } from '@/core/http.ts'
import { showOver } from '../dialogs/overlay.ts'
import { type ExportState, useExportJob } from './export-job.ts'
import { saveFileAs } from './files.ts'
import { withProgress } from './progress.ts'
import { saveReply } from './save-reply.ts'

vi.mock('@/core/message.ts')
vi.mock('../dialogs/overlay.ts')
// Only the saving itself is replaced. It has to report success, since the job runs `then` only
// after a file was saved.
vi.mock('./files.ts', async (original) => ({
  ...(await original<object>()),
  saveFileAs: vi.fn(async () => ({ success: true })),
}))
vi.mock('@/core/endpoints.ts', () => ({ envConfig: { getBaseApiUrl: () => 'http://api/' } }))
vi.mock('@/core/http.ts', () => ({ failureText: () => '网络连接失败', findProgress: vi.fn() }))

const reply = <T>(data: T, code = 200, msg = '') => ({ code, msg, data })
const check = vi.fn<(id: number) => Promise<ReturnType<typeof reply<ExportState>>>>()
const then = vi.fn()
/**
 * The reply to start carries the id as its data, so check is asked with the same number that run
 * was given.
 */
const open = () => useExportJob({ start: async (id: number) => reply(id), check, then })
/**
 * One step of the clock is as long as CHECK_MS, the pause between two checks.
 */
const later = () => vi.advanceTimersByTimeAsync(2500)
const done = reply({ code: 1, path: 'exports/月报.xlsx' })
beforeEach(() => {
  // Forgets the calls but not the answers: what check was last told to give carries over until a
  // test sets it anew.
  vi.clearAllMocks()
  vi.useFakeTimers()
})

it('follows an export, also over a lost connection, and saves its file', async () => {
  const job = open()
  await job.run(7)
  check.mockResolvedValueOnce(reply({ code: 0, progress: { progress: 1, total: 4 } }))
  await later()
  expect([job.busy, job.percent]).toEqual([true, 25])
  // A check that can't reach the service doesn't count as a failure: the job stays busy, and a
  // later check within the 30 seconds brings the file.
  check.mockRejectedValueOnce(new Unreachable()).mockResolvedValue(done)
  await later()
  expect(job.busy).toBe(true)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(check).toHaveBeenLastCalledWith(7)
  // The default folder `storage/` goes between the base address and the path. The name is empty
  // because follow passes none.
  expect(saveFileAs).toHaveBeenCalledExactlyOnceWith('http://api/storage/exports/月报.xlsx', '')
  expect([job.busy, then.mock.calls.length]).toEqual([false, 1])
})

it('goes on when it was handed off, and says when it is ready, wherever the person is', async () => {
  // Stands for the page that the person leaves. The job follows its progress in a detached scope,
  // so stopping this one doesn't end the checks.
  const page = effectScope()
  const job = page.run(open)!
  await job.run(7)
  vi.mocked(confirm).mockResolvedValueOnce(true)
  await job.handOff()
  expect(job.busy).toBe(false)
  page.stop()
  check.mockResolvedValue(done)
  await later()
  // Handing off has cleared `shown`, so the finished export is no longer the one on the window: it
  // is announced, not saved.
  expect(toast.success).toHaveBeenCalledWith('导出成功，可以在导出记录中查看')
  expect(saveFileAs).not.toHaveBeenCalled()
})

it('waits with its end for the answer whether it shall be handed off', async () => {
  const job = open()
  await job.run(7)
  let answer = (_agreed: boolean) => {}
  // The question stays open until `answer` is called. Every check waits for it after its reply has
  // come, so a finished export is neither saved nor hidden under the question.
  vi.mocked(confirm).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  void job.handOff()
  check.mockResolvedValue(done)
  await later()
  expect([job.busy, vi.mocked(saveFileAs).mock.calls.length]).toEqual([true, 0])
  // After a no, the export is still the shown one, so the reply that was held back now saves the
  // file.
  answer(false)
  await later()
  expect([job.busy, vi.mocked(saveFileAs).mock.calls.length]).toEqual([false, 1])
})

it('follows one that was handed off and the next, each for itself', async () => {
  const job = open()
  await job.run(7)
  vi.mocked(confirm).mockResolvedValueOnce(true)
  await job.handOff()
  await vi.advanceTimersByTimeAsync(1000)
  await job.run(8)
  const running = reply({ code: 0, progress: { progress: 1, total: 2 } })
  // Export 7 is ready while 8 is half done. As `shown` belongs to 8 by now, the end of 7 gives
  // only a toast and leaves busy and percent alone, and 1 of 2 makes 50.
  check.mockImplementation(async (id) => (id === 7 ? done : running))
  await later()
  expect([toast.success, saveFileAs].map((told) => vi.mocked(told).mock.calls.length)).toEqual([1, 0])
  expect([job.busy, job.percent]).toEqual([true, 50])
  check.mockResolvedValue(done)
  await later()
  expect([job.busy, vi.mocked(saveFileAs).mock.calls.length]).toEqual([false, 1])
})

it('ends with the reason when the service gives up', async () => {
  const job = open()
  await job.run(7)
  // The refusal's own text goes into the toast, and the progress is hidden because this export is
  // the one shown.
  check.mockResolvedValue(reply({}, 422, '没有数据'))
  await later()
  expect([job.busy, vi.mocked(toast.error).mock.calls]).toEqual([false, [['没有数据']]])
})

// The last column holds what saveFileAs must be called with; undefined means that nothing is
// saved, saveReply gives false and the refusal is shown. A path that already begins with
// `storage/` doesn't get it twice.
it.each([
  ['a path', reply({ path: 'storage/a.xlsx' }), ['http://api/storage/a.xlsx', '花名册.xlsx']],
  ['a refusal', reply({}, 422, '没有权限'), undefined],
  ['a file as it is', new Blob(['a'], { type: 'text/plain' }), ['data:text/plain;base64,YQ==', '花名册']],
  [
    'a refusal in place of a file',
    new Blob(['{"code":422,"msg":"没有权限"}'], { type: 'application/json' }),
    undefined,
  ],
])('saves %s', async (_name, answer, saved) => {
  // Nobody moves the faked clock on in this test, so anything that waits for a timer would never
  // end.
  vi.useRealTimers()
  expect(await saveReply(async () => answer, '花名册')).toBe(Boolean(saved))
  if (saved) expect(saveFileAs).toHaveBeenCalledWith(...saved)
  else expect(toast.error).toHaveBeenCalledWith('没有权限')
})

it('saves nothing as a workbook that is none', async () => {
  vi.useRealTimers()
  const save = (text: string) => saveReply(async () => new Blob([text]), '排班表.xlsx')
  // A workbook of this kind is a zip archive, which begins with PK; a page of HTML under that name
  // is turned away.
  expect([await save('<html>'), await save('PK')]).toEqual([false, true])
  expect(toast.error).toHaveBeenCalledWith('下载失败')
})

it('shows how far a long call is until it is answered, and nothing of a short one', async () => {
  // Answered at once, it must open nothing: showOver is expected a single time below, and that
  // call belongs to the long one.
  await withProgress('分配中请稍等...', async () => reply(1))
  let answer = () => {}
  // Keeps the number that withProgress hands to the call, to compare it with the one findProgress
  // is asked about.
  const send = vi.fn((_call_number: string) => new Promise<void>((resolve) => (answer = resolve)))
  const sent = withProgress('分配中请稍等...', send)
  vi.mocked(findProgress).mockResolvedValue(reply({ progress: { done: 1, total: 4 } }))
  await vi.advanceTimersByTimeAsync(3000)
  expect(findProgress).toHaveBeenCalledWith(send.mock.calls[0]![0])
  expect(showOver).toHaveBeenCalledOnce()
  // showOver is mocked, so the test plays the dialog: it reads the job from the props and hands in
  // a close of its own, which may run only after the answer.
  const { job, onReady } = vi.mocked(showOver).mock.calls[0]![1] as {
    job: { percent: number }
    onReady(close: () => void): void
  }
  const close = vi.fn()
  onReady(close)
  expect([job.percent, close.mock.calls.length]).toEqual([25, 0])
  answer()
  await sent
  expect(close).toHaveBeenCalledOnce()
})
