// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { GetJoinCompany, JoinCompanyByCode } from '@/core/api/account.ts'
import Join from './Join.vue'

vi.mock('@/core/api/account.ts')
vi.mock('@/kit/dialogs/dialog.ts', () => ({ useDialog: () => ({ props: { isJoin: true } }) }))

// With a known name the focus goes on to the reason; with an empty one it starts at the name.
it.each([
  ['顾南星', 'apply-reason'],
  ['', 'apply-name'],
])('an application of "%s" begins with what is still missing', async (real_name, field) => {
  vi.mocked(GetJoinCompany).mockResolvedValue({ code: 200, msg: '', data: [] })
  vi.mocked(JoinCompanyByCode).mockResolvedValue({
    ...{ code: 200, msg: '' },
    data: { customer_id: 1, customer_name: '晴川', logo: '', is_pop_up: 1, real_name },
  })
  // An element outside the document can't take the focus, so `activeElement` needs the component
  // attached.
  const join = mount(Join, { attachTo: document.body, global: { stubs: { transition: false } } })
  await flushPromises()
  await join.get('footer .link').trigger('click')
  // The input is looked up in the whole document, not just inside the wrapper, and may appear some
  // time after the click.
  await vi.waitFor(() => expect(document.querySelector('[placeholder=请输入识别码]')).not.toBeNull())
  const code = document.querySelector<HTMLInputElement>('[placeholder=请输入识别码]')!
  code.value = 'QC2020'
  // Setting `value` from a script fires no event, so the input event has to be sent by hand.
  code.dispatchEvent(new Event('input'))
  code.form!.dispatchEvent(new Event('submit'))
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(field))
  // Clears the document, so that the next case doesn't find this one's fields.
  join.unmount()
})
