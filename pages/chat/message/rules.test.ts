/*
 * Checks the rules that decide what a message shows and offers, mostly as tables of input and
 * expected result. Cases that need a message start from `message` and override just the fields
 * they are about. Time labels and menus get their clock as an argument, so results don't depend on
 * when the tests run.
 */
import { describe, expect, it } from 'vitest'
import type { ChatMessage } from '../types.ts'
import { actionsFor, fileIconNumber, formatFileSize, shouldRenderMessage, timeLabel } from './rules.ts'

const message = (more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 1,
  group_id: 1,
  uid: 1,
  type: 1,
  content: 'a',
  isMe: true,
  send_status: 0,
  ...more,
})

it('shows the time above the first message and after a pause of more than five minutes', () => {
  const now = new Date(2026, 2, 11, 12)
  const time = now.getTime() / 1000 - 3600
  const at = (seconds: number) => message({ time: time + seconds })
  expect(timeLabel(at(0), undefined, now)).toBe('11:00')
  // A gap of exactly 300 seconds still counts as close; 301 is the first that brings the time
  // back.
  expect(timeLabel(at(300), at(0), now)).toBe('')
  expect(timeLabel(at(301), at(0), now)).toBe('11:05')
  // With no `time`, the part after the last `_` counts, in milliseconds: 200 seconds after
  // `at(400)`, 600 after `at(0)`.
  const waiting = message({ id: undefined, request_id: `1_${(time + 600) * 1000}` })
  expect(timeLabel(waiting, at(400), now)).toBe('')
  expect(timeLabel(waiting, at(0), now)).toBe('11:10')
})

// `a.tar.gz` goes by `gz` alone; `mp3` is in no list and falls back to 7, like a name without an
// extension.
it.each([
  ['报告.DOCX', 6],
  ['a.tar.gz', 1],
  ['video.mkv', 8],
  ['song.mp3', 7],
  ['report', 7],
  [undefined, 7],
])('draws %s as %i', (name, icon) => expect(fileIconNumber(name)).toBe(icon))

// One byte short of a megabyte is about 1023.999 KB: below the switch to MB, yet `toFixed(2)`
// rounds it up to 1024.00.
it.each([
  [1024 * 1024, '1.00 MB'],
  [1024 * 1024 - 1, '1024.00 KB'],
  [0, '0.00 KB'],
])('writes %i bytes as %s', (bytes, text) => expect(formatFileSize(bytes)).toBe(text))

// A sender's name decides before type and content are looked at, so the same blank text is hidden
// without one and shown with one.
it.each<[string, Partial<ChatMessage>, boolean]>([
  ['an empty tip', { type: 0, content: '' }, false],
  ['a tip', { type: 99, content: '已加入' }, true],
  ['a blank text of nobody', { content: ' ' }, false],
  ['a blank text of somebody', { content: ' ', real_name: '李明' }, true],
  ['a picture', { type: 2, content: '' }, true],
  ['an unknown kind', { type: 8 }, false],
])('knows whether there is anything to show of %s', (_what, more, isShown) =>
  expect(shouldRenderMessage(message(more))).toBe(isShown),
)

describe('the menu of a message', () => {
  const gif = { path: 'https://a.cn/b.GIF?x' }
  // The clock stands at 100 and recall needs a later expiry, so 101 offers it and 100 doesn't.
  it.each<[string, Partial<ChatMessage>, string]>([
    ['an own text', { revoke_expire_time: 101 }, 'copy forward quote recall'],
    ['an older one', { revoke_expire_time: 100 }, 'copy forward quote'],
    ["somebody else's", { revoke_expire_time: 101, isMe: false }, 'copy forward quote'],
    ['a sticker', { type: 2, is_emoji: true }, 'collect copy forward quote save'],
    ['a moving picture', { type: 2, file_info: gif }, 'collect copy forward quote save'],
    [
      'one sent from a client',
      { type: 2, file_info: { path: 'https://a.cn/1', ext: 'gif' } },
      'collect copy forward quote save',
    ],
    ['a file', { type: 3 }, 'copy forward quote save'],
    ['the card of a group', { type: 6, module_info: { id: 1, type: 4 } }, 'copy forward quote save'],
    ['a birthday card', { type: 6, module_info: { id: 1, type: 1 } }, 'copy quote save'],
    ['a voice message', { type: 4 }, 'copy forward quote'],
    ['one on its way', { id: undefined, send_status: 1 }, 'copy'],
    ['a refused one', { id: undefined, send_status: 2 }, 'copy discard'],
  ])('of %s', (_what, more, actions) => expect(actionsFor(message(more), 100).join(' ')).toBe(actions))
})
