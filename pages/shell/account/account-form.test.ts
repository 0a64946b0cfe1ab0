// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import AccountForm from './AccountForm.vue'

vi.mock('@/core/message.ts')

it('says how long there is no other code also when the first one was wrong', async () => {
  const answer = (code: number) => () => Promise.resolve({ code, msg: '验证码错误', data: null })
  // Code 422 makes the submission fail, while the request for a code succeeds with 200.
  const submit = vi.fn(answer(422))
  const form = mount(AccountForm, {
    props: { model: reactive({ code: '111111' }), request: answer(200), submit, done: '修改成功' },
    // Nothing has a width here.
    global: { stubs: { ElLabelWrap: true } },
  })
  // Found by its text now, because the countdown replaces that text after the click.
  const code = form.findAll('button').find((button) => button.text() === '获取验证码')!
  await code.trigger('click')
  await flushPromises()
  await form.get('form').trigger('submit')
  await flushPromises()
  // Makes sure that the wrong code was really sent; otherwise the countdown below would prove
  // nothing about a failed submission.
  expect(submit).toHaveBeenCalledOnce()
  expect(code.text()).toBe('60秒后重新获取')
})
