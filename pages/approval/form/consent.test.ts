// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import * as message from '@/core/message.ts'
import { holdsEdits } from '@/kit/unsaved.ts'
import * as api from '../api.ts'
import type { ApproverEntry } from '../types.ts'
import { type ConsentAbout, useApprovalBlock } from './consent.ts'

vi.mock('../api.ts')
vi.mock('@/core/message.ts')

/**
 * Three kinds of entry: one set by the company, a place the applicant must fill (`staff_id` 0
 * means still free), and one the applicant has added.
 */
const leader = { staff_id: 2, real_name: '林晓峰', approved_by: 1 }
const place = { staff_id: 0, real_name: '', approved_by: 3 }
const added = { staff_id: 8, real_name: '何静怡', approved_by: -1 }
const ok = <T>(data: T) => Promise.resolve({ code: 200, msg: '', data })
const header = { approval_describe: '', approval_method_describe: '依次审批' }

let scope = effectScope()
/**
 * Stops the previous scope first, so the watchers of an earlier block no longer react. The form is
 * reactive, so that a test can change it afterwards and have the question asked again.
 */
async function open(about: ConsentAbout, people: ApproverEntry[] = [leader]) {
  vi.mocked(api.queryStaffApprovalHeaderList).mockImplementation(() =>
    ok({ default_approver: people, default_cc: [{ staff_id: 5, real_name: '赵雅婷' }] }),
  )
  scope.stop()
  scope = effectScope()
  const form = reactive(about)
  const block = scope.run(() => useApprovalBlock(() => form, 'form'))!
  await nextTick()
  return { form, block }
}
const hire = vi.fn((_: object) => ok(null))

// The reset clears recorded calls and prepared replies, so the standard replies are set again for
// the next test.
beforeEach(() => {
  vi.resetAllMocks()
  hire.mockImplementation(() => ok(null))
  vi.mocked(api.fetchHrInitiateApprovalForm).mockImplementation(() => ok(header))
})

it('takes effect at once without consent', async () => {
  const { block } = await open({ type: 321, staff_id: 70 })
  await block.send(hire, { real_name: '沈一舟' })
  // Without consent the record stays a plain object with status 0, and nobody is asked who
  // decides.
  expect(hire).toHaveBeenCalledWith({ real_name: '沈一舟', approval_status: 0 })
  expect(api.queryStaffApprovalHeaderList).not.toHaveBeenCalled()
})

it('sends to those who decide on what the form says now, with whom the person has added', async () => {
  const { form, block } = await open({ type: 321, staff_id: 70, depart_id: 7, required: true })
  expect(block).toMatchObject({ isOn: true, isRequired: true })
  block.approvers.push(added)
  block.copies.push(added)
  // Somebody added by hand counts as an edit; the company's own approver alone would not.
  expect(holdsEdits()).toBe(true)

  // Keeps the resolvers instead of answering, so the test decides in which order the replies
  // arrive.
  const answers: ((people: ApproverEntry[]) => void)[] = []
  vi.mocked(api.queryStaffApprovalHeaderList).mockImplementation(
    () =>
      new Promise((resolve) =>
        answers.push((default_approver) => resolve({ code: 200, msg: '', data: { default_approver } })),
      ),
  )
  form.depart_id = 8
  // Lets the watcher ask about department 8 before 9 is set; otherwise both changes would merge
  // into one question.
  await nextTick()
  form.depart_id = 9
  const file = new File(['x'], '协议.pdf')
  block.files.push({ file })
  // `send` starts while the question about 9 is not yet asked; it waits a tick for that, then for
  // the answer.
  const sending = block.send(hire, { real_name: '沈一舟', level_id: undefined })
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  // The newer question is answered first and the older one late. The late reply is dropped; had it
  // counted, `approved_by` would be "2,8".
  answers[1]!([{ ...leader, staff_id: 3 }])
  answers[0]!([leader])
  await sending

  const sent = hire.mock.calls[0]![0] as FormData
  // The company's new approver 3 comes first and the added 8 behind him. The reply names no copy
  // recipients, so only the added one is left. `level_id` is undefined and does not appear.
  expect([...sent]).toEqual([
    ['real_name', '沈一舟'],
    ['approval_status', '1'],
    ['approved_by', '3,8'],
    ['cc', '8'],
    ['file[]', file],
  ])
  // A reply with code 200 marks the form as sent, which ends the claim on unsaved edits.
  expect(holdsEdits()).toBe(false)
})

it('sends nothing while a place is free, and empties places when it is switched on again', async () => {
  const { block } = await open({ type: 324, staff_id: 9 }, [place])
  block.isOn = true
  await vi.waitFor(() => expect(block.approvers).toHaveLength(1))
  await expect(block.send(hire, {})).rejects.toThrow()
  expect(message.toast.warning).toHaveBeenCalledWith('您有审批人未选择，请选择!')
  expect(hire).not.toHaveBeenCalled()

  block.approvers = [{ ...place, staff_id: 4, real_name: '王伟' }]
  block.isOn = false
  // The watcher has to see the block switched off. Off and on within one tick would leave the
  // question unchanged, and nobody would be asked again.
  await nextTick()
  block.isOn = true
  // Only added people are carried into a new answer, so 4, who was picked for the place, is gone
  // and it is free again.
  await vi.waitFor(() => expect(block.approvers).toMatchObject([{ staff_id: 0 }]))
})
