// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { Attachment } from '@/kit/files/files.ts'
import type { ChatMessage } from '../types.ts'
import { openMessageFile, openVideo } from './opening.ts'
import { fitted, giveUp, isLost, pictureSource } from './pictures.ts'

const opened = vi.hoisted(() => [] as string[])
const said = vi.hoisted(() => [] as string[])
vi.mock('../store/store.ts', () => ({ useChat: () => ({ messages: [] }) }))
vi.mock('@/core/message.ts', () => ({ toast: { error: (text: string) => said.push(text) } }))
vi.mock('@/kit/files/files.ts', async (load) => ({
  ...(await load<typeof import('@/kit/files/files.ts')>()),
  localCopyOf: async ({ path, local_file_info }: Attachment) =>
    local_file_info ?? `/cache/${path!.split('/').pop()}`,
  openFileWithCache: async (address: string) => opened.push(address),
}))
beforeEach(() => {
  opened.length = said.length = 0
})

const message = (file_info: ChatMessage['file_info'], more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 1,
  group_id: 1,
  uid: 2,
  type: 3,
  content: '',
  isMe: false,
  send_status: 0,
  file_info,
  ...more,
})
const remote = 'https://files.velqa.example/a'

it.each<[string, ChatMessage, string[], string[]]>([
  ['a file of the service', message({ path: remote }), ['/cache/a'], []],
  ['a path that a sender names', message({ path: '/etc/passwd' }), [], ['文件路径无效，无法打开']],
  ['a file address', message({ path: 'file:///etc/passwd' }), [], ['文件路径无效，无法打开']],
  ['what waits to be sent', message({ path: '/home/me/a' }, { id: undefined }), ['/home/me/a'], []],
  ['an expired file', message({ path: remote }, { is_expired: true }), [], ['该文件已过期！']],
  [
    'the copy of an expired one',
    message({ path: remote, local_file_info: '/cache/b' }, { is_expired: true }),
    ['/cache/b'],
    [],
  ],
])('opens %s, or says why not', async (_what, given, files, texts) => {
  await openMessageFile(given)
  expect([opened, said]).toEqual([files, texts])
})

it('opens no film from where a sender points on this machine', async () => {
  await openVideo(message({ path: '/home/me/film.mp4' }))
  expect([opened, said]).toEqual([[], ['文件路径无效，无法打开']])
})

it('shows the copy of a picture as long as it is there, and nothing that a sender names here', () => {
  const picture = message({ path: remote, local_file_info: 'C:\\缓存\\a b.png' })
  expect(pictureSource(picture)).toBe('local:///C:/%E7%BC%93%E5%AD%98/a%20b.png')
  giveUp(picture)
  expect([pictureSource(picture), isLost(remote)]).toEqual([remote, false])
  // A kind that can't be shown stays lost when it comes back into view.
  giveUp(picture)
  expect([pictureSource(picture), isLost(remote)]).toEqual([remote, true])
  expect(pictureSource(message({ path: 'local:///etc/passwd' }))).toBe('')
})

it.each([
  [1900, 1000, 380, 200],
  [30, 30, 30, 30],
  [600, 6000, 100, 400],
  [4000, 100, 380, 40],
])('gives a picture of %i × %i the room %i × %i', (width, height, ...room) =>
  expect(Object.values(fitted({ width, height }, { width: 380, height: 400 }))).toEqual(room),
)
