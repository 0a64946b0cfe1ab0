// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { endChanges, recordsChanged } from '@/core/news.ts'
import type { ServiceReply } from '@/core/http.ts'
import { GIVEN_UP } from '@/core/window-control.ts'
import { choose, confirm, toast } from '@/core/message.ts'
import { keepHalfWritten } from '../half-written.ts'
import { mayLeave, useUnsaved } from '../unsaved.ts'
import { keepUp, partOf } from './editing.ts'
import EditForm from './EditForm.vue'
import EditSection from './EditSection.vue'
import { text } from './fields.ts'
import { useRecord } from './record.ts'
import RecordList from './RecordList.vue'
import RecordView from './RecordView.vue'

// Questions and messages go through these mocks, so a test answers for the person with `choose` or
// `confirm` and reads from `toast` what was said.
vi.mock('@/core/message.ts')
vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/regions.ts')

interface Job {
  id: number
  duty: string
  post: string
}
/**
 * Hides the browser's own `File` in this module.
 */
interface File {
  phone: string
  jobs: Job[]
}
/**
 * The form of a job asks only for `duty`; `id` and `post` have to come through a change from the
 * record itself.
 */
const fields = [text<Job>('duty', '职责')]
const files = new Map<number, File>()
const ok = { code: 200, msg: '', data: null }
/** When anything was last changed. */
let at = 1
/** Each call waits for its answer. */
let answers: ((reply: ServiceReply) => void)[]
/**
 * Calls of `change` and of `send` share one queue in the order they were made: `answers[1]` may
 * belong to another function than `answers[0]`. Nothing is answered until the test does it.
 */
const later = () => new Promise<ServiceReply>((answer) => answers.push(answer))
const change = vi.fn<(job: Job) => Promise<ServiceReply>>()
const send = vi.fn<(values: Pick<File, 'phone'>) => Promise<ServiceReply>>()

/**
 * Mounts a page on which a form and a list draw from one loaded file, so saving in one reloads
 * what the other shows. Setting `person` loads somebody else into the same page.
 */
async function open(who = 1) {
  const person = ref(who)
  const page = mount(
    defineComponent(() => {
      // The name is taken once, from `who`, and becomes the front of the storage key, as in
      // `person.1.履历.11`.
      keepHalfWritten(`person.${who}`)
      const file = useRecord(person, async (id): Promise<ServiceReply<File>> => {
        // The clone cuts the page off from `files`: what a test changes there shows only after the
        // record is loaded again.
        const data = structuredClone(files.get(id))!
        // A file that was deleted is answered as a refusal, not as a failed call.
        const isThere = files.has(id)
        return { code: isThere ? 200 : 422, msg: '已删除', data, sources: { at, of: [`1/files/${id}`] } }
      })
      return () => [
        h(EditSection<Pick<File, 'phone'>>, {
          title: '联系信息',
          source: file,
          fields: [text('phone', '电话')],
          send,
        }),
        h(RecordList<Job>, {
          title: '履历',
          idKey: 'id',
          source: partOf(file, ({ jobs }) => jobs),
          fields,
          change,
          remove: async () => ok,
        }),
      ]
    }),
    { attachTo: document.body },
  )
  await flushPromises()
  const [contact, list] = page.findAll('.fold')
  // Looks the buttons up anew at each call, since a click may redraw the part. `at` counts only
  // buttons of that name, so 1 is the second job's, and hides the outer `at` here.
  const click = async (part: typeof list, name: string, at = 0) => {
    await part!
      .findAll('button')
      .filter((one) => one.text() === name)
      [at]!.trigger('click')
    await flushPromises()
  }
  return { person, page, contact: contact!, list: list!, click }
}
beforeEach(() => {
  // Clearing forgets the calls but keeps the implementations, so the answers that a test has set
  // are put back below. `at` isn't reset: news has to be newer than what was loaded before.
  vi.clearAllMocks()
  // Without this, a form would begin with what an earlier test left half written.
  localStorage.clear()
  files.set(1, {
    phone: '1',
    jobs: [
      { id: 11, duty: '设计', post: '架构师' },
      { id: 12, duty: '测试', post: '工程师' },
    ],
  })
  files.set(2, { phone: '2', jobs: [{ id: 21, duty: '销售', post: '经理' }] })
  answers = []
  change.mockImplementation(later)
  send.mockImplementation(later)
  vi.mocked(choose).mockResolvedValue('ok')
})

it('keeps what is typed through a refusal and through the news of a neighbour', async () => {
  const { contact, list, click } = await open()
  await click(list, '编辑', 1)
  await list.get('input').setValue('自动化测试')
  await click(list, '确定')
  const began = { id: 12, duty: '测试', post: '工程师' }
  // The whole job is sent, with the typed `duty` over it, and beside it the job as it stood
  // before.
  expect(change).toHaveBeenCalledExactlyOnceWith({ ...began, duty: '自动化测试' }, began)
  answers[0]!({ code: 422, msg: '记录已锁定', data: null })
  await flushPromises()
  expect(toast.error).toHaveBeenCalledWith('记录已锁定')

  await click(contact, '编辑')
  await contact.get('input').setValue('10086')
  await click(contact, '确定')
  expect(send).toHaveBeenCalledExactlyOnceWith({ phone: '10086' }, { phone: '1' })
  // The service has to hold the new number before it answers, because the success makes the page
  // load the file again.
  files.get(1)!.phone = '10086'
  answers[1]!(ok)
  await flushPromises()
  expect([contact.find('input').exists(), contact.text()]).toEqual([false, expect.stringContaining('10086')])
  // That load also reached the list, whose form was refused and is still open: a touched field
  // doesn't follow the record.
  expect(list.get('input').element.value).toBe('自动化测试')
})

it('leaves another person alone when the answer comes late', async () => {
  const { person, list, click } = await open()
  await click(list, '编辑')
  await list.get('input').setValue('带团队')
  await click(list, '确定')
  person.value = 2
  await flushPromises()
  expect([list.text().includes('销售'), list.find('input').exists()]).toEqual([true, false])
  await click(list, '编辑')
  await list.get('input').setValue('大客户')
  // This answers the change of the first person, whose form went with his record. It must not
  // close the form that is open for the second.
  answers[0]!(ok)
  await flushPromises()
  expect(list.get('input').element.value).toBe('大客户')
})

it('asks before edits are lost, and only then', async () => {
  const { page, list, click } = await open()
  await click(list, '编辑')
  // An open form in which nothing was typed is no reason to ask.
  expect(await mayLeave()).toBe(true)
  await list.get('input').setValue('带团队')
  // Two who ask at the same time share one question. Here `ok` means staying, hence false for
  // both.
  expect(await Promise.all([mayLeave(), mayLeave()])).toEqual([false, false])
  // The first job is being edited, so the first button of this name is now the second job's.
  // Staying keeps the first form open; after `cancel` below, the second opens with 测试.
  await click(list, '编辑')
  expect(list.findAll('input').map(({ element }) => element.value)).toEqual(['带团队'])
  vi.mocked(choose).mockResolvedValue('cancel')
  await click(list, '编辑')
  expect(list.findAll('input').map(({ element }) => element.value)).toEqual(['测试'])
  // One question for the pair above and one for each of the two clicks.
  expect(choose).toHaveBeenCalledTimes(3)
  page.unmount()
  expect([await mayLeave(), vi.mocked(choose).mock.calls.length]).toEqual([true, 3])
})

it('is there again half written after the window has ended, in its own record, until it is sent or given up', async () => {
  // Each call mounts another page over the same storage, as a new window would.
  const edit = async (who?: number) => {
    const { list, click } = await open(who)
    await click(list, '编辑')
    return { list, click, value: list.get('input').element.value }
  }
  const write = async (duty: string) => {
    const { list, ...rest } = await edit()
    await list.get('input').setValue(duty)
    // What is typed reaches the storage with a delay; going on before that would leave nothing to
    // restore.
    await vi.waitFor(() => expect(Object.keys(localStorage).join()).toContain('person.1.履历.11'))
    return { list, ...rest }
  }
  await write('带团队')
  expect((await edit(2)).value).toBe('销售')
  const { list, click, value } = await edit()
  expect(value).toBe('带团队')
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('已恢复上次填写的内容')
  await click(list, '取消')

  const sent = await write('带新人')
  // Answers at once, where the usual mock would leave the form waiting.
  change.mockResolvedValueOnce(ok)
  await sent.click(sent.list, '确定')
  await write('带项目')
  // The person closes the window himself.
  window.dispatchEvent(new Event(GIVEN_UP))
  // `files` was never changed, so 设计 is what the record says once nothing is left to restore.
  expect((await edit()).value).toBe('设计')
})

it('has what was entered there again also after it was closed, where it stays until it is sent', async () => {
  // The first attempt is refused, which must not clear what is kept; only the success further down
  // does.
  const sends = vi.fn<() => Promise<ServiceReply>>().mockResolvedValueOnce({ ...ok, code: 422 })
  const begin = () => {
    const form = mount(EditForm<Job>, { props: { fields, send: sends, keep: 'job.new', stays: true } })
    return { form, input: form.get('input') }
  }
  const first = begin()
  await first.input.setValue('带团队')
  first.form.unmount()
  const { form, input } = begin()
  expect(input.element.value).toBe('带团队')
  const save = async () => {
    // The last button of the form is the one that sends.
    await form.findAll('button').at(-1)!.trigger('click')
    await flushPromises()
  }
  await save()
  form.unmount()
  const again = begin()
  expect(again.input.element.value).toBe('带团队')
  sends.mockResolvedValueOnce(ok)
  await again.form.findAll('button').at(-1)!.trigger('click')
  await flushPromises()
  again.form.unmount()
  expect(begin().input.element.value).toBe('')
})

it.each([
  ['asks when somebody else has changed the same since the window ended', false],
  ['asks nobody about what a new record begins with on another day', true],
])('%s', async (_, isNew) => {
  vi.mocked(confirm).mockResolvedValue(false)
  const begin = (duty: string) =>
    mount(EditForm<Job>, {
      props: { fields, send: async () => ok, keep: `job.${isNew}`, record: { duty }, isNew },
    })
  await begin('一日').get('input').setValue('我的')
  // Has the text stored at once, without waiting for the delay.
  window.dispatchEvent(new Event('pagehide'))
  // The kept text was written over 一日, but the record now says 二日, so the field counts as
  // contested. An existing record therefore asks once, and the answer false stops the sending;
  // with `isNew` nobody is asked and it is sent.
  const form = begin('二日')
  expect(form.get('input').element.value).toBe('我的')
  await form.findAll('button').at(-1)!.trigger('click')
  await flushPromises()
  expect([vi.mocked(confirm).mock.calls.length, form.emitted('sent')?.length]).toEqual(
    isNew ? [0, 1] : [1, undefined],
  )
})

it('shows what others change, but for what is being written', async () => {
  // Only these two are faked: the delayed reload waits until the test moves the time, while
  // `flushPromises` goes on working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // Plays another person: changes or deletes the stored file, announces it with a higher `at`, and
  // lets enough time pass for the page to load it.
  async function elsewhere(file: File | undefined) {
    if (file) files.set(1, file)
    else files.delete(1)
    recordsChanged({ at: ++at, of: ['1/files'] })
    await vi.advanceTimersByTimeAsync(300)
    await flushPromises()
  }
  const job = (id: number, duty: string) => ({ id, duty, post: '销售' })
  const { contact, list, click, page } = await open()
  await click(contact, '编辑')
  await click(list, '编辑')
  // Both forms are open but untouched, so their fields follow the record.
  await elsewhere({ phone: '2', jobs: [job(11, '新'), job(12, '二')] })
  const value = (part: typeof list) => part.get('input').element.value
  expect([value(contact), value(list)]).toEqual(['2', '新'])

  await contact.get('input').setValue('3')
  await list.get('input').setValue('我的')
  // Job 11 is gone from the record while its form holds 我的: the form stays, and the rest of the
  // list is brought up to date around it.
  await elsewhere({ phone: '4', jobs: [job(12, '其他')] })
  expect([value(contact), value(list), list.text()]).toEqual(['3', '我的', expect.stringContaining('其他')])
  // Declines the question and returns its words. The form stays open, so it can be asked again
  // after the next change.
  const asked = async () => {
    vi.mocked(confirm).mockResolvedValueOnce(false)
    await click(contact, '确定')
    return vi.mocked(confirm).mock.lastCall![0]
  }
  expect(await asked()).toContain('他人已将“电话”改为“4”。')
  await elsewhere({ phone: '', jobs: [job(12, '其他')] })
  expect(await asked()).toContain('他人已清空“电话”。')
  expect(send).not.toHaveBeenCalled()

  // The reload is refused now, but what is half written keeps both forms on the page. Only after
  // both are cancelled does the refusal show.
  await elsewhere(undefined)
  expect([value(contact), value(list)]).toEqual(['3', '我的'])
  await click(contact, '取消')
  await click(list, '取消')
  await vi.advanceTimersByTimeAsync(1_000)
  await flushPromises()
  expect(page.text()).toContain('已删除')
})

it('waits with what others change until a form of its own kind is done, and says so', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  let isDirty = true
  let phone = '1'
  const page = mount(
    defineComponent(() => {
      // `undefined` says that nothing is unsaved; anything else holds the reload back.
      useUnsaved('page', () => isDirty || undefined)
      const file = useRecord('file', async () => ({ ...ok, data: phone, sources: { at, of: ['1/files'] } }))
      return () => h(RecordView<string>, { record: file }, { default: ({ data }: { data: string }) => data })
    }),
  )
  await flushPromises()
  // The connection was lost for a moment: nobody knows of a change.
  recordsChanged()
  await vi.advanceTimersByTimeAsync(300)
  expect(page.text()).toBe('1')
  phone = '2'
  recordsChanged({ at: ++at, of: ['1/files/1'] })
  await vi.advanceTimersByTimeAsync(1_000)
  // The notice stands before the old value, which is still shown.
  expect(page.text()).toMatch(/^他人刚刚更新了相关内容.*1$/)
  // No news goes with this: the page has to find out by itself, within the second that follows.
  isDirty = false
  await vi.advanceTimersByTimeAsync(1_000)
  await flushPromises()
  expect(page.text()).toBe('2')

  phone = '3'
  recordsChanged({ at: ++at, of: ['1/files/1'] })
  // Comes before the time moves on, so the reload for the news just given must not happen either,
  // and 3 never shows.
  endChanges()
  await vi.advanceTimersByTimeAsync(1_000)
  await flushPromises()
  expect(page.text()).toBe('2')
})

it('takes over from a drawer what was changed there, and leaves what others have changed meanwhile', () => {
  const began = { outdoor: 1, approval: 0, places: ['门口'] }
  const form = structuredClone(began)
  const edits = keepUp(form)
  edits.follow({ outdoor: 0, approval: 0, places: ['门口', '仓库'] })
  // `outdoor` is 1 as it was when the drawer opened, so it counts as unchanged there and the 0 of
  // the others stays. `approval` went from 0 to 1 and is taken over.
  edits.take({ outdoor: 1, approval: 1 }, began)
  expect(form).toEqual({ outdoor: 0, approval: 1, places: ['门口', '仓库'] })
  // Read once more, the record says the same.
  edits.follow({ outdoor: 0, approval: 0, places: ['门口', '仓库'] })
  expect(['outdoor', 'approval', 'places'].filter(edits.isContested)).toEqual([])

  // The form already held 门口 and 仓库, not the 门口 that the drawer began with. What the drawer says
  // is still taken, but the field is marked as contested.
  edits.take({ places: ['车库'] }, began)
  expect(form.places).toEqual(['车库'])
  expect(edits.isContested('places')).toBe(true)
})

it('unfolds the first record that is asked for, with the cursor in it', async () => {
  // Counts as hidden what has `display: none` in its own style or in that of an element around it,
  // such as a folded part.
  Element.prototype.checkVisibility = function () {
    return !this.closest('[style*="display: none"]')
  }
  const source = { state: 'ready', data: [], reload: vi.fn() } as never
  const add = async () => ok
  const page = mount(
    defineComponent(() => {
      keepHalfWritten('file.new')
      return () =>
        h(RecordList<Job>, { title: '经历', idKey: 'id', source, fields, add, asks: true, open: false })
    }),
    { attachTo: document.body },
  )
  onTestFinished(() => page.unmount())
  const input = page.get('input')
  // Lets a focus that was put off by a tick happen, so that the next line would notice it.
  await new Promise((done) => setTimeout(done))
  expect(document.activeElement).not.toBe(input.element)
  const adding = page.findAll('button').find((one) => one.text() === '添加')!
  await adding.trigger('click')
  await vi.waitFor(() => expect(document.activeElement).toBe(input.element))
})
