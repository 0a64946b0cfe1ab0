// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it, vi } from 'vitest'
import { h, reactive } from 'vue'
import { toast } from '@/core/message.ts'
import ChoiceEditor from './ChoiceEditor.vue'
import QuestionDesigner from './QuestionDesigner.vue'
import { mostAnswers, newQuestion, type Question, type QuestionKind } from './questions.ts'

vi.mock('@/core/message.ts')

/**
 * Only the second kind has `offers`, so a new question of it starts with three choices and one of
 * the first with none.
 */
const kinds: QuestionKind<Question>[] = [
  { type: 1, name: '单行文本', about: '', icon: 'a.svg' },
  { type: 3, name: '单选题', about: '', icon: 'b.svg', offers: 3 },
]

it('adds, copies and removes questions, and only those that may go', async () => {
  const questions = reactive<Question[]>([])
  // Refuses until it is told otherwise further down, so the same button is tried both ways.
  const mayRemove = vi.fn(async () => false)
  const page = mount(QuestionDesigner<Question>, {
    props: {
      modelValue: questions,
      title: '日志题型',
      kinds,
      empty: '空',
      mayRemove,
      // Emptying the tip marks the copy: the checks below tell it from its original by that alone.
      copied: (question: Question) => ({ ...question, tip: '' }),
    },
    slots: { body: ({ question }: { question: Question }) => h('i', question.choices.length) },
    global: { plugins: [ElementPlus] },
    attachTo: document.body,
  })
  expect(page.text()).toContain('空')
  await page.findAll('.kind')[1]!.trigger('click')
  Object.assign(questions[0]!, { name: '满意吗', tip: '请选择', required: true })
  await page.findAll('.kind')[0]!.trigger('click')
  // `get` takes the first match, which is the button of the choice question. Its copy is expected
  // directly behind it, ahead of the text question that was added earlier.
  await page.get('[aria-label=复制题目]').trigger('click')
  expect(questions.map(({ type, name, tip, choices }) => [type, name, tip, choices.length])).toEqual([
    [3, '满意吗', '请选择', 3],
    [3, '满意吗', '', 3],
    [1, '', '', 0],
  ])
  // A copy must not keep the `local` of its original, or the two couldn't be told apart while the
  // form is designed.
  expect(new Set(questions.map(({ local }) => local)).size).toBe(3)

  await page.get('[aria-label=删除题目]').trigger('click')
  await flushPromises()
  // Removal waits for the promise of `mayRemove`, so the count means something only after the
  // flush; the refusal leaves all three.
  expect(questions).toHaveLength(3)
  mayRemove.mockResolvedValue(true)
  await page.get('[aria-label=删除题目]').trigger('click')
  await flushPromises()
  // The original with the tip 请选择 is gone; the copy and the text question, both without a tip,
  // remain.
  expect(questions.map(({ tip }) => tip)).toEqual(['', ''])
  page.unmount()
})

it('keeps one answer, and counts "其他"', async () => {
  // The test reads this same object afterwards, so it sees what the editor changes in place.
  const question = reactive(newQuestion(kinds[1]!))
  const editor = mount(ChoiceEditor, { props: { modelValue: question }, global: { plugins: [ElementPlus] } })
  const click = (text: string) =>
    editor
      .findAll('button')
      .find((button) => button.text() === text)!
      .trigger('click')
  await click('添加“其他”')
  await click('添加选项')
  // Three offered answers, one added and one for "其他" make 5.
  expect(mostAnswers(question)).toBe(5)
  // The button is looked up afresh each time and the first match is taken, so the three numbered
  // choices go and the added one, whose name is empty, stays.
  for (let times = 0; times < 3; times++) await click('删除')
  expect(question.choices.map(({ name }) => name)).toEqual([''])
  expect(editor.get('li button').attributes('disabled')).toBeDefined()
  expect(toast.warning).not.toHaveBeenCalled()
})
