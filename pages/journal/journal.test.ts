// @vitest-environment happy-dom
import { Schema } from '@tiptap/pm/model'
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { recordsChanged } from '@/core/news.ts'
import * as api from './api.ts'
import type { JournalFormField } from './api.ts'
import { formatJournalCycle, formatJournalDayLabel, formatStatCycle } from './cycle.ts'
import { readField, writeField } from './designer/fields.ts'
import { commentOf } from './detail/comment.ts'
import { withOpened } from './list/filter.ts'
import {
  fits,
  formIn,
  type JournalAnswers,
  readJournalAnswers,
  writeJournalAnswers,
} from './write/answers.ts'
import { useJournalDraft } from './write/draft.ts'
import JournalForm from './write/JournalForm.vue'
import WriteJournal from './write/WriteJournal.vue'
import { writeTab } from './tabs.ts'

// Vitest hoists these above the imports, so the components get the mocked modules too. Each test
// sets the replies that it needs.
vi.mock('@/core/message.ts')
vi.mock('@/kit/files/files.ts')
vi.mock('./api.ts')

// Each row gives the cycle, whether it ends in the same stretch (1) or the next (2), and the day.
// Day 5 of a week is Friday, as the weekdays count from 1.
it.each([
  [1, 1, '', '每日 0:00 - 18:00'],
  [1, 2, '', '每日 18:00 - 次日 18:00'],
  [2, 1, 5, '每周一0:00 - 周五18:00'],
  [2, 2, 5, '每周 周五18:00 - 下周 周五18:00'],
  [3, 1, 31, '每月一日0:00 - 31日18:00'],
  [3, 2, 3, '每月 3日18:00 - 次月 3日18:00'],
])('says when a journal is due (every %i, %i)', (type, end_time_type, end_time_day, said) => {
  const due = { type, end_time_type, end_time_day, end_time: '18:00' } as Parameters<
    typeof formatJournalCycle
  >[0]
  expect(formatJournalCycle(due)).toBe(said)
})

// '1231' has no year: in 2026 that day would still be to come, so it is taken as 2025, one day
// back. '0230' is no real date and '上周' no date at all, so both return as they came.
it.each([
  ['2026年01月01日', '今天'],
  ['0101', '今天'],
  ['1231', '昨天'],
  ['12月30日', '12月30日'],
  ['2024年12月31日', '12月31日'],
  ['0230', '0230'],
  ['上周', '上周'],
])('on 1 January, calls %s %s', (text, label) => {
  expect(formatJournalDayLabel(text, new Date(2026, 0, 1, 9))).toBe(label)
})

// 1 January 2026 is a Thursday, so its week began three days earlier, on 29 December, in the old
// year. The month began that same day, which leaves 1 December outside.
it.each([
  [1, '2026-01-01 00:00:00', '今天 x'],
  [1, '2025-12-31 10:00:00', 'x'],
  [2, '2025-12-29 00:00:00', '本周 x'],
  [2, '2025-12-22 10:00:00', 'x'],
  [3, '2025-12-01 00:00:00', 'x'],
  [3, '2026-01-01 00:00:00', '本月 x'],
])('on 1 January, calls the stretch (%i) from %s "%s"', (type, start, said) => {
  // Only the start decides whether a stretch is the present one, so the end may be the same.
  const cycle = { type, time: 'x', full_range: { start, end: start } }
  expect(formatStatCycle(cycle, new Date(2026, 0, 1, 9))).toBe(said)
})

const field = (key: string, type: number, more: Partial<JournalFormField> = {}): JournalFormField => ({
  key,
  name: key,
  tip: '',
  type,
  item: [],
  required: 0,
  index: 1,
  ...more,
})
/**
 * The last two hold an id with a name beside it: c a department, d a person.
 */
const form = [field('a', 1), field('b', 4, { item: ['书', '球'] }), field('c', 9), field('d', 10)]

it('stores what was written by the keys of its fields, and reads it again', () => {
  // Ids are numbers in the form and texts when stored. The names lie under the key followed by '
  // name' and travel in values, from which reading restores them.
  const answers = { a: '写完了', b: ['书'], c: 5, 'c name': '研发部', d: 8, 'd name': '李雷' }
  const saved = writeJournalAnswers(form, answers)
  expect(saved.map(({ value }) => value)).toEqual(['写完了', ['书'], '5', '8'])
  expect(saved[2]!.values).toEqual([{ depart_id: 5, depart_name: '研发部' }])
  expect(readJournalAnswers(form, saved)).toEqual(answers)
})

it('keeps what has a place when the template has changed', () => {
  const saved = writeJournalAnswers(form, { a: '写完了', b: ['书'] })
  // The field b is gone and e is new: the answer to a stays, that to b is dropped, and e takes its
  // value from the third argument.
  const changed = [field('a', 1), field('e', 1)]
  expect(readJournalAnswers(changed, saved, { e: '新的' })).toEqual({ a: '写完了', e: '新的' })
  // One key in common is enough to fit here; with none, the saved answers don't.
  expect([fits(changed, saved), fits([field('e', 1)], saved)]).toEqual([true, false])
  // Broken JSON and JSON that isn't a list both give an empty form instead of an error.
  expect([formIn(JSON.stringify(form)), formIn('{"a"'), formIn('{}')]).toEqual([form, [], []])
})

it('stores "其他" as the last answer', () => {
  // The defaults of field match what writeField puts out at position 0, with index 1 and an empty
  // tip. The comparison would also fail if a max or limit of 1 were added for this type.
  const stored = field('b', 3, { item: ['书', '其他'], required: 1 })
  const read = readField(stored)
  expect([read.other, read.choices.map(({ name }) => name)]).toEqual([true, ['书']])
  expect(writeField(read, 0)).toEqual(stored)
})

/**
 * Has just the nodes that the test's comment uses; ProseMirror itself requires the text node and a
 * top node.
 */
const schema = new Schema({
  nodes: {
    doc: { content: 'paragraph+' },
    paragraph: { content: 'inline*' },
    text: { group: 'inline' },
    chatMention: { group: 'inline', inline: true, attrs: { id: {}, label: {} } },
  },
})
it('comments are markup in which nothing that was typed counts as markup', () => {
  // The id is a text and the same mention stands in both paragraphs, yet people holds the number 8
  // once. The quotation mark in the name would end the data-name attribute if it weren't escaped.
  const mention = { type: 'chatMention', attrs: { id: '8', label: '李"雷' } }
  const text = { type: 'text', text: '<b>好</b> & 谢谢' }
  const { content, people } = commentOf(
    schema.nodeFromJSON({
      type: 'doc',
      content: [
        { type: 'paragraph', content: [mention, text] },
        { type: 'paragraph', content: [mention] },
      ],
    }),
  )
  expect(people).toEqual([8])
  expect(content).toContain('&lt;b&gt;好&lt;/b&gt; &amp; 谢谢<br><span')
  expect(content).toContain('data-name="李&quot;雷"')
})

const send = vi.fn<(draft: object) => Promise<ServiceReply>>()
const ok = { code: 200, msg: '', data: null }
/**
 * Casts the data, so a test can give just the fields that matter to it.
 */
const reply = <T>(data: unknown) => Promise.resolve({ ...ok, data: data as T })
beforeEach(() => {
  // Lets the tests step through the pauses of the draft without waiting for them.
  vi.useFakeTimers()
  // Drops queued replies as well as recorded calls, so none reach the next test.
  send.mockReset()
})
/**
 * Runs the draft inside a mounted component, because saving when the page is left depends on its
 * unmounting.
 */
function write() {
  const written = reactive({ text: '' })
  let draft!: ReturnType<typeof useJournalDraft>
  const page = mount({
    setup() {
      // Sends a copy, since the mock records references: with the reactive object itself, every
      // recorded call would show the latest text.
      draft = useJournalDraft(
        () => written,
        (sent) => send({ ...sent }),
      )
      return () => null
    },
  })
  return { written, draft, page }
}

it('saves after a pause, tries again what was refused, and saves what was written meanwhile', async () => {
  const { written, draft } = write()
  // Nothing is saved before begin, so filling the form while it loads doesn't count as writing.
  written.text = '读取中'
  await nextTick()
  await vi.advanceTimersByTimeAsync(5000)
  expect(send).not.toHaveBeenCalled()
  draft.begin()
  written.text = '一'
  await nextTick()
  // The replies are used in order: the first attempt fails, the second succeeds while the text
  // changes, and the rest succeed.
  send
    .mockRejectedValueOnce(new Error('网络连接失败'))
    .mockImplementationOnce(() => {
      // Written while the second attempt is under way: its success must not mark this newer text
      // as saved, so a third call has to follow.
      written.text = '一二'
      return Promise.resolve(ok)
    })
    .mockResolvedValue(ok)
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await vi.advanceTimersByTimeAsync(3000)
  expect(draft.fault).toBe('网络连接失败')
  await vi.advanceTimersByTimeAsync(9000)
  expect(send.mock.calls.map(([sent]) => sent)).toEqual([{ text: '一' }, { text: '一' }, { text: '一二' }])
  expect([draft.fault, draft.isChanged()]).toEqual(['', false])
})

it('saves when the page is left', async () => {
  const { written, draft, page } = write()
  draft.begin()
  written.text = '一'
  send.mockResolvedValue(ok)
  // There is no tick between writing and leaving, so the change has to be noticed on unmounting.
  // Running all timers then shows that it isn't sent twice.
  page.unmount()
  await vi.runAllTimersAsync()
  expect(send).toHaveBeenCalledExactlyOnceWith({ text: '一' })
})

it('keeps what is being written when the last journal is brought in', async () => {
  vi.mocked(api.fetchJournalDetail).mockReturnValue(reply({ form: [field('a', 1), field('e', 1)] }))
  vi.mocked(api.fetchJournalDraft).mockReturnValue(reply(null))
  vi.mocked(api.saveJournalDraft).mockReturnValue(reply(null))
  vi.mocked(api.findJournals).mockReturnValue(reply({ list: [{ journal_id: 4 }] }))
  vi.mocked(api.journalDetail).mockReturnValue(reply({ form: [field('a', 1, { value: '上周' })] }))
  const page = mount(JournalForm, {
    props: { settingId: 1 },
    global: { stubs: { FieldForm: true, Recipients: true } },
  })
  await flushPromises()
  // This is the form's live record, so setting a key on it acts like typing.
  const answers = page.getComponent({ name: 'FieldForm' }).props('record') as JournalAnswers
  answers.e = '写到一半'
  await page
    .findAll('button')
    .find((button) => button.text() === '导入上篇')!
    .trigger('click')
  await flushPromises()
  // The last journal has no e, so only a is filled from it and the half-written answer stays.
  expect(answers).toEqual({ a: '上周', e: '写到一半' })
})

/**
 * A stub with a validate method that passes, so that sending can go on; a plain stub has no such
 * method.
 */
const fields = { props: ['record'], methods: { validate: () => true }, render: () => null }

it('changes what went out at a set time as any other', async () => {
  const template = { form: [field('a', 1)], recipient_staff_id: '7', cc_staff_id: '9' }
  vi.mocked(api.fetchJournalDetail).mockReturnValue(reply(template))
  const sent = { form: [field('a', 1, { value: '昨天' })], recipient: [{ staff_id: 8 }] }
  // Not released yet but with a set time; sending still has to go through journalEdit.
  const timed = { is_release: 0, release_status: 1, reservation_release_time: '2026-03-10 18:00' }
  vi.mocked(api.journalDetail).mockReturnValue(reply({ ...sent, ...timed }))
  vi.mocked(api.journalEdit).mockReturnValue(reply(null))
  const page = mount(JournalForm, {
    props: { settingId: 1, journalId: 4 },
    global: { stubs: { FieldForm: fields, Recipients: true } },
  })
  await flushPromises()
  await page.get('.send').trigger('click')
  await flushPromises()
  // The template's recipient 7 comes before the journal's own 8, and the copy to 9 comes from the
  // template alone.
  expect(vi.mocked(api.journalEdit).mock.lastCall).toMatchObject([
    { journal_id: 4, recipient_staff_id: '7,8', recipient_cc_staff_id: '9' },
  ])
  expect(page.emitted('sent')).toHaveLength(1)
})

it('goes to whom its template names by the time that it is sent, and asks what it did', async () => {
  // Called again later, it changes what the next fetch returns. The sources name the records that
  // the reply was made from and when.
  const template = (more: object) =>
    vi.mocked(api.fetchJournalDetail).mockResolvedValue({
      ...ok,
      data: { form: [field('a', 1)], ...more } as api.JournalTemplate,
      sources: { at: 1, of: ['1/journal_templates'] },
    })
  template({ recipient_staff_id: '7', cc_staff_id: '9' })
  vi.mocked(api.fetchJournalDraft).mockReturnValue(
    reply({ form: [], recipient_staff_list: [{ staff_id: 8 }] }),
  )
  vi.mocked(api.saveJournalDraft).mockReturnValue(reply(null))
  vi.mocked(api.submitJournal).mockReturnValue(reply(null))
  const page = mount(JournalForm, {
    props: { settingId: 1 },
    global: { stubs: { FieldForm: fields, Recipients: true } },
  })
  await flushPromises()
  template({ form: [field('b', 1)], recipient_staff_id: '5,6', cc_staff_id: '' })
  // Newer than the reply, at 2 against 1, and about the same records, so the template is fetched
  // again once the timers have moved on.
  recordsChanged({ at: 2, of: ['1/journal_templates'] })
  await vi.advanceTimersByTimeAsync(1000)
  await page.get('.send').trigger('click')
  await flushPromises()
  const [sent] = vi.mocked(api.submitJournal).mock.lastCall as [Record<string, string>]
  // The new template's 5 and 6 replace 7, while 8 from the draft stays; the copies are emptied
  // with the template's.
  expect(sent).toMatchObject({ recipient_staff_id: '5,6,8', recipient_cc_staff_id: '' })
  // The questions remain those that the page opened with, although the template now asks b.
  expect(formIn(sent.form).map(({ key }) => key)).toEqual(['a'])
})

it('begins the next journal on the template that was used last, as long as there is one', async () => {
  const listed = (...ids: number[]) =>
    vi
      .mocked(api.queryJournalList)
      .mockReturnValue(reply({ list: ids.map((journal_setting_id) => ({ journal_setting_id })) }))
  // Mounts and unmounts the page for each visit, so what carries over is remembered outside the
  // component.
  async function come(...to: Parameters<typeof writeTab>) {
    writeTab(...to)
    const page = mount(WriteJournal, { global: { stubs: { JournalForm: true } } })
    await flushPromises()
    const { settingId } = page.getComponent(JournalForm).props()
    page.unmount()
    return settingId
  }
  listed(3, 2, 1)
  // The order matters: the first visit takes the head of the list, the second names template 1,
  // and the third finds it remembered.
  expect([await come('add'), await come('establish', 1), await come('add')]).toEqual([3, 1, 1])
  // Template 1 is no longer listed, so the choice falls back to the head of the list.
  listed(3, 2)
  expect(await come('add')).toBe(3)
})

it('leaves what was read where it stood among the unread', () => {
  const row = (journal_id: number, release_time: string) =>
    ({ journal_id, release_time, is_read: 0 }) as Parameters<typeof withOpened>[1][number]
  const [old, same, later, newest] = [row(1, '09:00'), row(2, '09:00'), row(3, '10:00'), row(4, '11:00')]
  // The newest is in both lists but appears once, still unread. The later one slots in by its
  // time, and the old one follows the other row of 09:00.
  const shown = withOpened([newest, same], [later, old, newest])
  expect(shown.map(({ journal_id, is_read }) => [journal_id, is_read])).toEqual([
    [4, 0],
    [3, 1],
    [2, 0],
    [1, 1],
  ])
})
