// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { choose } from '@/core/message.ts'
import * as api from '../api.ts'
import AddFillForm from './AddFillForm.vue'
import FormDesigner from './FormDesigner.vue'

vi.mock('../api.ts')
vi.mock('@/core/message.ts')
vi.mock('@/kit/list/sortable.ts')

const ok = <T>(data: T) => ({ code: 200, msg: '', data: data as never })
/** What the service has of the questionnaire. */
let form: { title: string; status: number; names: string[] }
/**
 * The id is the code of the name's first character, so the names in one test must begin with
 * different characters. It stays the same when the list is filtered, which an index would not.
 */
const problem = (questionnaire_problem_name: string) => ({
  questionnaire_type: 3,
  questionnaire_problem_name,
  questionnaire_problem_id: questionnaire_problem_name.charCodeAt(0),
})
beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
  form = { title: '晚会', status: 0, names: ['来吗', '吃什么', '几个人'] }
  // Builds the reply from `form` at each call, so a test can change `form` between two openings to
  // play the part of another device.
  vi.mocked(api.fetchQuestionnaireForEdit).mockImplementation(async () =>
    ok({ ...form, describe: '', banner: '', problem: form.names.map(problem) }),
  )
  // Really takes the question out of `form`, so that a later opening no longer gets it from the
  // service.
  vi.mocked(api.deleteProblem).mockImplementation(async (gone) => {
    const { questionnaire_problem_id } = gone as { questionnaire_problem_id: number }
    form.names = form.names.filter((name) => name.charCodeAt(0) !== questionnaire_problem_id)
    return ok(null)
  })
  vi.mocked(api.saveQuestionnaireBasics).mockImplementation(async ({ title }) => {
    // Keeps a save under way for 400 ms. Under fake timers it ends only when the test moves the
    // clock on.
    await new Promise((stored) => setTimeout(stored, 400))
    // Saving the basics stores a title and no questions. Any question that shows after reopening
    // therefore can't have come from this stub.
    form = { title, status: 0, names: [] }
    return ok({ questionnaire_list_id: 7 })
  })
})
async function open(id?: number) {
  const page = mount(FormDesigner, { props: { id }, global: { plugins: [ElementPlus] } })
  await flushPromises()
  // Looks the inputs up afresh at each call, since questions come and go. Index 0 is the form's
  // title, and the questions follow from 1.
  const fields = () =>
    page.findAll<HTMLInputElement>('[placeholder=请输入表单标题], [placeholder=请输入题目]')
  return { page, fields, texts: () => fields().map(({ element }) => element.value) }
}
/**
 * Browsers fire `pagehide` when a page goes away. Here it ends one sitting before the next `open`,
 * though the earlier page stays mounted.
 */
const endWindow = () => window.dispatchEvent(new Event('pagehide'))

it('has all changes again after a question was deleted among them, here or elsewhere', async () => {
  const { page, fields } = await open(7)
  // Index 3 is the third question, '几个人'. It is changed but not stored before the first question,
  // '来吗', is deleted.
  await fields()[3]!.setValue('几位')
  await page.findAll('[aria-label=删除题目]')[0]!.trigger('click')
  await flushPromises()
  endWindow()
  expect((await open(7)).texts()).toEqual(['晚会', '吃什么', '几位'])
  endWindow()
  // '吃什么' was deleted elsewhere. The change to '几位' must outlast that, since nothing was added to
  // the form.
  form.names = ['几个人']
  expect((await open(7)).texts()).toEqual(['晚会', '几位'])
  // Somebody who has gone on with it elsewhere finds that.
  endWindow()
  // '带谁' is unknown to what was kept here, so the service's version wins and the wording goes back
  // to '几个人'.
  form.names = ['几个人', '带谁']
  expect((await open(7)).texts()).toEqual(['晚会', '几个人', '带谁'])
})

it('goes on with a new one until that was finished elsewhere, and then begins with an empty one', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { page, fields } = await open()
  await fields()[0]!.setValue('年会')
  // Long enough for the 400 ms of the save stub to pass as well.
  await vi.advanceTimersByTimeAsync(1_000)
  await page.findAll('button.kind')[2]!.trigger('click')
  await fields()[1]!.setValue('来吗')
  endWindow()
  const again = await open()
  expect(again.texts()).toEqual(['年会', '来吗'])
  endWindow()

  // Status 1 is published, so the form begun here is no longer a draft to go on with.
  form.status = 1
  const next = await open()
  expect(next.texts()).toEqual([''])
  await next.fields()[0]!.setValue('春游')
  await vi.advanceTimersByTimeAsync(1_000)
  // Without an id the save makes a new form instead of overwriting the published one.
  expect(vi.mocked(api.saveQuestionnaireBasics).mock.lastCall![0]).not.toHaveProperty('questionnaire_list_id')
  await next.fields()[0]!.setValue('秋游')
  await vi.advanceTimersByTimeAsync(2_000)
  // All of it is stored by now.
  endWindow()
  expect((await open()).texts()).toEqual([''])
})

it('goes on with a new one from the list without asking', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const tab = mount(AddFillForm, { global: { plugins: [ElementPlus] } })
  const fields = () => tab.findAll<HTMLInputElement>('[placeholder=请输入表单标题], [placeholder=请输入题目]')
  const texts = () => fields().map(({ element }) => element.value)
  const edit = async (questionnaire_list_id: number) => {
    await tab.setProps({ propsData: { type: 'edit', questionnaire_list_id } })
    await flushPromises()
  }
  await fields()[0]!.setValue('年会')
  await vi.advanceTimersByTimeAsync(1_000)
  await tab.findAll('button.kind')[2]!.trigger('click')
  await fields()[1]!.setValue('来吗')
  // 7 is the id that the save stub gave this form, so the list leads back to the one already open.
  await edit(7)
  expect(choose).not.toHaveBeenCalled()
  expect(texts()).toEqual(['年会', '来吗'])
  // Any other one would take its place.
  vi.mocked(choose).mockResolvedValue('ok')
  await edit(8)
  expect(choose).toHaveBeenCalledOnce()
})
