// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { choose } from '@/core/message.ts'
import { keepSession } from '@/core/session.ts'
import { GIVEN_UP } from '@/core/window-control.ts'
import { mayLeave, mayPause, useUnsaved } from './unsaved.ts'

vi.mock('@/core/message.ts')

/**
 * All forms opened here write from this one ref. Empty text becomes `undefined` in `open`, which
 * stands for nothing written.
 */
const written = ref<unknown>('')
/**
 * `open` doesn't end the form before it, so the scopes are collected and stopped after each test.
 */
let scopes: ReturnType<typeof effectScope>[] = []
/** A form, with what was left in it the last time. The window of the one before ends, and nobody closes it. */
function open(what = 'note', manner?: Parameters<typeof useUnsaved>[2]) {
  const scope = effectScope()
  scopes.push(scope)
  const left = scope.run(() => useUnsaved(what, () => written.value || undefined, manner).begin())
  return { left, close: () => scope.stop() }
}
async function type(text: unknown) {
  written.value = text
  // Gives watchers of the text their turn before a test moves the clock or ends the window.
  await nextTick()
}
beforeEach(() => {
  vi.useFakeTimers()
  // `ok` is the button 继续填写, so unless a test says otherwise the user chooses to stay.
  vi.mocked(choose).mockReset().mockResolvedValue('ok')
  localStorage.clear()
  written.value = ''
})
afterEach(() => {
  written.value = ''
  for (const scope of scopes) scope.stop()
  scopes = []
  vi.useRealTimers()
})

it('has the last words, too, when the window ends right after them', async () => {
  open()
  await type('我先写到')
  vi.advanceTimersByTime(1_000)
  await type('我先写到这里')
  // No time has passed since the last words, so only this event can have kept them.
  dispatchEvent(new Event('pagehide'))
  expect(open().left).toBe('我先写到这里')
  expect(open('another note').left).toBeUndefined()
  // Nobody reads on this machine what a colleague has begun.
  keepSession({ staff: { staff_id: 7 } as never })
  expect(open().left).toBeUndefined()
})

it('keeps what is written without a pause', async () => {
  open()
  // The texts come at 0, 200, 400 and 600 ms, and the form is opened again at 800. The third is
  // found, so a save fell between 400 and 600 ms although the writing never paused; the fourth had
  // not been saved yet.
  for (const text of ['一', '一二', '一二三', '一二三四']) {
    await type(text)
    vi.advanceTimersByTime(200)
  }
  expect(open().left).toBe('一二三')
})

it('ends when its form or window is closed on purpose, unless it stays until it is sent', async () => {
  // Two ways to close on purpose, the end of the form's scope and the event of the window, each
  // tried with and without `stays`: four rounds.
  const closed = [(form: { close(): void }) => form.close(), () => dispatchEvent(new Event(GIVEN_UP))]
  for (const stays of [false, true])
    for (const close of closed) {
      const form = open('note', { stays })
      await type('我先写到这里')
      // Lets a draft be saved first; otherwise finding none after closing would prove nothing.
      vi.advanceTimersByTime(1_000)
      close(form)
      const again = open('note', { stays })
      expect(again.left).toBe(stays ? '我先写到这里' : undefined)
      // Emptied before it closes, so that no draft is carried into the next round.
      await type('')
      again.close()
    }
})

it('says truly what becomes of it, and Enter goes on writing', async () => {
  const asked = () => vi.mocked(choose).mock.lastCall
  // With no form open both allow it at once, and `choose` hasn't been called.
  expect([await mayLeave(), await mayPause(), asked()]).toEqual([true, true, undefined])

  const { close } = open()
  await type('我先写到这里')
  expect(await mayLeave()).toBe(false)
  expect(asked()).toEqual(['当前填写的内容尚未保存，离开后将丢失。', { ok: '继续填写', cancel: '离开' }])
  // Whoever closes the question hasn't answered it.
  vi.mocked(choose).mockResolvedValueOnce(null)
  expect(await mayLeave()).toBe(false)
  vi.mocked(choose).mockResolvedValue('cancel')
  expect(await mayPause()).toBe(true)
  expect(asked()![0]).toBe('当前填写的内容尚未保存，下次打开时可继续填写。')
  // A `File` can't be stored as text. The question says so, and below only the entry with a path
  // comes back.
  await type([{ file: new File([], '合同.pdf') }, { path: '已上传.pdf' }])
  await mayPause()
  expect(asked()![0]).toBe('当前填写的内容尚未保存，下次打开时可继续填写，尚未上传的文件除外。')
  vi.advanceTimersByTime(1_000)
  expect(open('note').left).toEqual([{ path: '已上传.pdf' }])
  close()
})

it('asks nobody who closes what stays, but whoever ends the session', async () => {
  open('note', { stays: true })
  await type('我先写到这里')
  // Leaving is allowed without a question, since the draft stays. Ending the session does ask, and
  // the default answer `ok` means going on writing, hence `false`.
  expect([await mayLeave(), await mayPause()]).toEqual([true, false])
})
