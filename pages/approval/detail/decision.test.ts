// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { recommended } from './actions.ts'
import { approvalAction } from './api.ts'
import DecisionSheet from './DecisionSheet.vue'

vi.mock('./api.ts')
vi.mock('@/core/message.ts')

it('sends what was decided in the end, without the words for something else', async () => {
  vi.mocked(approvalAction).mockResolvedValue({ code: 200, msg: '', data: null as never })
  const sheet = mount(DecisionSheet, { props: { approval: 9 } })
  const { ask } = sheet.vm as unknown as { ask(kind: 'agree' | 'refuse'): void }
  ask('agree')
  await flushPromises()
  await sheet.get('textarea').setValue('辛苦了')
  await sheet.get('[aria-label=关闭]').trigger('click')
  ask('refuse')
  await flushPromises()
  await sheet.get('.send').trigger('click')
  await flushPromises()
  expect(vi.mocked(approvalAction).mock.lastCall).toMatchObject([
    { type: 2, approval_opinion: recommended.refuse[0], staff_approval_id: 9 },
  ])
  expect(sheet.emitted('done')).toHaveLength(1)
})
