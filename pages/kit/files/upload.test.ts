// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { pickFiles } from './uploads.ts'
import type { StoredFile } from './stored-files.ts'
import { type Upload, uploadAnnex, uploadFailureText } from './upload.ts'
import UploadField from './UploadField.vue'

vi.mock('@/core/message.ts')
vi.mock('./uploads.ts')

/** What the service answers to the next upload. */
function serve(status: number, body: string, statusText = '') {
  // Has just the members that `post` touches. Answers come from inside `send`, by which time
  // `post` has set its handlers.
  class Request {
    upload: { onprogress?: (event: object) => void } = {}
    onload = () => {}
    onerror = () => {}
    /**
     * The names on the right are the parameters of `serve`, as an initializer looks them up in the
     * scope around the class, not on the instance.
     */
    responseText = body
    status = status
    statusText = statusText
    open() {}
    setRequestHeader() {}
    send() {
      // A third is 33.33 percent, which `post` rounds to the 33 expected below.
      this.upload.onprogress?.({ lengthComputable: true, loaded: 1, total: 3 })
      // Status 0 stands for a request that got no answer, so it ends in `onerror`; any other
      // status, even 500, ends in `onload`.
      queueMicrotask(status ? this.onload : this.onerror)
    }
  }
  vi.stubGlobal('XMLHttpRequest', Request)
}
const file = (name: string, type = 'text/plain') => new File(['x'], name, { type })
// Calls are counted per test; without this, the check for exactly one error toast would depend on
// what ran before.
beforeEach(() => void vi.clearAllMocks())

it('gives the record that the service keeps, and how far it is', async () => {
  serve(200, '{"code":200,"data":{"file_path":"a/b"}}')
  const progress = vi.fn()
  expect(await uploadAnnex(file('a'), { progress })).toEqual({ file_path: 'a/b' })
  expect(progress).toHaveBeenCalledWith(33)
})

// The reason is taken from `msg`, then `message`, then the status text, then the bare status. A
// code of 422 fails despite HTTP 200, and so does a body that isn't JSON. Without an answer the
// fixed text of `onerror` is used.
it.each([
  [200, '{"code":422,"msg":"格式不支持"}', '', '格式不支持'],
  [200, '<html>', 'OK', 'OK'],
  [413, '{"message":"太大"}', 'Too Large', '太大'],
  [500, '', '', 'HTTP 500'],
  [0, '', '', '上传文件请勿超过30MB'],
])('says why a file was not stored (status %i, %s)', async (status, body, statusText, why) => {
  serve(status, body, statusText)
  const reason: unknown = await uploadAnnex(file('a')).catch((error: unknown) => error)
  expect(uploadFailureText('合同.pdf', reason)).toBe(`「合同.pdf」上传失败：${why}`)
})

it('counts only stored files as answers, and waits for those on their way', async () => {
  // Settling functions are kept by file name, so the test decides which upload ends first and how.
  // A name appears here once its upload has begun.
  const finish: Record<string, (stored: StoredFile) => void> = {}
  const fail: Record<string, (reason: Error) => void> = {}
  const upload: Upload = ({ name }) =>
    new Promise((resolve, reject) => ([finish[name], fail[name]] = [resolve, reject]))
  const field = mount(UploadField, { props: { modelValue: [], upload, limit: 3 } })
  const choose = (...names: string[]) => {
    vi.mocked(pickFiles).mockResolvedValue(names.map((name) => file(name)))
    return field.find('.add').trigger('click')
  }
  // Four files exceed the limit of 3, and the choice is refused as a whole: not even the first
  // three begin to upload.
  await choose('a', 'b', 'c', 'd')
  await vi.waitFor(() =>
    expect(toast.warning).toHaveBeenCalledWith('最多只能上传 3 个文件，请先删除部分文件后再上传'),
  )
  expect(finish).toEqual({})
  await choose('a', 'b', 'c')
  await vi.waitFor(() => expect(Object.keys(finish)).toEqual(['a', 'b', 'c']))
  expect(field.emitted('update:uploading')?.at(-1)).toEqual([true])
  // Nothing is stored yet, so the field's value must not have changed.
  expect(field.emitted('update:modelValue')).toBeUndefined()

  // One fails and one succeeds while `c` is still on its way: the value changes once, for `a`
  // alone, and uploading stays true.
  fail.b!(new Error('断开'))
  finish.a!({ file_path: 'x/a' })
  await vi.waitFor(() => expect(field.emitted('update:modelValue')).toHaveLength(1))
  // The upload answered with a path only; name and size come from the chosen file, whose content
  // 'x' is one byte.
  expect(field.emitted('update:modelValue')![0]).toEqual([[{ file_name: 'a', file_path: 'x/a', size: 1 }]])
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('「b」上传失败：断开')
  expect(field.emitted('update:uploading')?.at(-1)).toEqual([true])
  finish.c!({})
  await vi.waitFor(() => expect(field.emitted('update:uploading')?.at(-1)).toEqual([false]))
})

it('takes away the file that was meant, though another has its name', async () => {
  // Only `file_path` tells the two apart, so removing by name would take the wrong one or both.
  const modelValue = ['a', 'b'].map((file_path) => ({ file_name: '票据.pdf', file_path }))
  const field = mount(UploadField, { props: { modelValue } })
  const remove = field.findAll('button').filter((button) => button.text() === '删除')
  await remove[1]!.trigger('click')
  expect(field.emitted('update:modelValue')).toEqual([[[modelValue[0]]]])
})
