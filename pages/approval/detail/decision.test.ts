// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { holdsEdits, mayLeave } from '@/kit/unsaved.ts'
import { recommended } from './actions.ts'
import { approvalAction } from './api.ts'
import CommentSheet from './CommentSheet.vue'
import DecisionSheet from './DecisionSheet.vue'

// Without a factory each export becomes a mock, so nothing is sent; approvalAction gives undefined
// until a test sets its answer.
vi.mock('./api.ts')
vi.mock('@/core/message.ts')
// Whatever one test has stored would otherwise be found by the next.
beforeEach(() => localStorage.clear())

/** Opens the details of a request, and one of the sheets over them. */
function open(sheet: typeof DecisionSheet | typeof CommentSheet) {
  // Both sheets are mounted with the same props; the cast gives the mount one component type in
  // place of the union.
  const page = mount(sheet as typeof DecisionSheet, { props: { approval: 9, copied: false } })
  const { ask } = page.vm as unknown as { ask(kind?: 'agree' | 'refuse'): void }
  return {
    page,
    // The textarea is looked up only after the sheet has had time to render.
    async ask(kind?: 'agree' | 'refuse') {
      ask(kind)
      await flushPromises()
      return page.get('textarea')
    },
  }
}

it('sends what was decided in the end, without the words for something else', async () => {
  vi.mocked(approvalAction).mockResolvedValue({ code: 200, msg: '', data: null as never })
  const left = open(DecisionSheet)
  await (await left.ask('refuse')).setValue('那几天要上线')
  // The details are closed over it.
  left.page.unmount()

  const { page, ask } = open(DecisionSheet)
  // Agreeing starts empty, although words for refusing were left behind by the page before.
  expect((await ask('agree')).element.value).toBe('')
  await page.get('textarea').setValue('辛苦了')
  await page.get('[aria-label=关闭]').trigger('click')
  expect((await ask('refuse')).element.value).toBe('那几天要上线')
  await page.get('[aria-label=关闭]').trigger('click')
  await ask('refuse')
  // Sent with an empty field: the sentence from before the sheet was closed is gone, so the first
  // usual refusal goes out.
  await page.get('.send').trigger('click')
  await flushPromises()
  expect(vi.mocked(approvalAction).mock.lastCall).toMatchObject([
    { type: 2, approval_opinion: recommended.refuse[0], staff_approval_id: 9 },
  ])
  expect(page.emitted('done')).toHaveLength(1)
})

it('asks only who sees it about a comment that he has begun, and keeps it for all others', async () => {
  const first = open(CommentSheet)
  await (await first.ask()).setValue('请补充发票')
  // The begun comment counts as an edit while its sheet is open.
  expect(holdsEdits()).toBe(true)
  await first.page.get('[aria-label=关闭]').trigger('click')
  first.page.unmount()

  const reading = open(CommentSheet)
  // The new page has not opened its sheet, so the kept comment does not hold up leaving.
  expect([holdsEdits(), await mayLeave()]).toEqual([false, true])
  reading.page.unmount()
  // The words survived both the closing and two unmounted pages.
  expect((await open(CommentSheet).ask()).element.value).toBe('请补充发票')
})
