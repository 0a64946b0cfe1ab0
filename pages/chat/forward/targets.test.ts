// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { PhoneBook, PhoneBookEntry } from '@/core/api/account.ts'
import { toast } from '@/core/message.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { sendMessage } from '../api.ts'
import type { ChatMessage } from '../types.ts'
import { forward } from './forward.ts'
import { copyFor, filterTargets, flattenPhoneBook } from './targets.ts'

// The dialog and the service are replaced, but forward and copyFor run for real, so the tests see
// what would be sent.
vi.mock('@/core/message.ts')
vi.mock('@/kit/dialogs/dialog.ts')
vi.mock('../api.ts')

const message = (more: Partial<ChatMessage>): ChatMessage => ({
  id: 70,
  group_id: 1,
  uid: 5,
  type: 1,
  content: '完成 100%',
  call_uids: '5,6',
  quote_id: 9,
  quote_info: { type: 1, content: '旧' },
  isMe: true,
  send_status: 0,
  ...more,
})

// The request id joins the target's group and the given time, here 60 and 1234.
it('copies what a message says, but neither its mentions nor its quote', () => {
  expect(copyFor({ group_id: 60, uid: 7 }, message({}), 1234)).toMatchObject({
    group_id: 60,
    uid: 7,
    type: 1,
    content: '完成 100%',
    call_uids: '',
    quote_id: 0,
    quote_info: {},
    file_info: {},
    request_id: '60_1234',
  })
})

// The path alone decides whether file_info is sent as JSON, so an empty content changes nothing;
// local_file_info is dropped before that.
it('passes a file on by its place in the storage, also without a name', () => {
  const file_info = { path: 'http://store/a.pdf', size: 3, local_file_info: '/home/somebody/a.pdf' }
  const copy = copyFor({ group_id: 60 }, message({ type: 3, content: '', file_info }), 0)
  expect(JSON.parse(copy.file_info as string)).toEqual({ path: 'http://store/a.pdf', size: 3 })
})

it('passes nothing on that was recalled while somebody chose for whom', async () => {
  vi.mocked(openDialog).mockResolvedValue([{ group_id: 60 }])
  vi.mocked(sendMessage).mockResolvedValue({ code: 200, msg: '发送成功', data: {} as never })
  expect(await forward(message({}), () => false)).toBe(false)
  expect(sendMessage).not.toHaveBeenCalled()
  expect(toast.error).toHaveBeenCalledWith('该消息已撤回，无法转发')
  // Without a second argument the message counts as still there, so the same choice is sent now.
  // This has to follow the check that nothing was sent.
  expect(await forward(message({}))).toBe(true)
})

/**
 * staff_id is 100 higher than the account's number, so taking the wrong one as uid would show.
 */
const person = (staff_account_id: number, real_name: string, depart_name: string): PhoneBookEntry => ({
  staff_id: staff_account_id + 100,
  staff_account_id,
  real_name,
  depart_name,
})
const department = (PhoneBook: PhoneBookEntry[], child: PhoneBook['department'] = []) => ({
  depart_id: 1,
  depart_name: '',
  parent_id: 0,
  statistics: 0,
  PhoneBook,
  child,
})
/**
 * Number 2 stands in a department and in its child; a department's own people are added before its
 * children, so 研发 stays. The person himself is given as '1' although his entry has the number 1.
 * The last entry has no number at all and is left out.
 */
const colleagues = flattenPhoneBook(
  {
    department: [
      department(
        [person(1, '我', '总部'), person(2, 'Wang Fang', '研发')],
        [department([person(2, 'Wang Fang', '产品'), person(3, '李雷', '产品')])],
      ),
    ],
    not_in_department_staff_phone_nook: [
      person(4, '新人', ''),
      { uid: 5, staff_name: '外援', head_img: 'a.png' } as unknown as PhoneBookEntry,
      { real_name: '无名' } as PhoneBookEntry,
    ],
  },
  '1',
)

it('lists each colleague once, in his first department, and not the person himself', () => {
  expect(colleagues.map(({ uid, name, depart_name }) => [uid, name, depart_name])).toEqual([
    [2, 'Wang Fang', '研发'],
    [3, '李雷', '产品'],
    [4, '新人', ''],
    [5, '外援', undefined],
  ])
  expect(colleagues[3]).toMatchObject({ staff_account_id: 5, real_name: '外援', avatar: 'a.png' })
})

it.each([
  ['', 4],
  ['  wang ', 1],
  ['产品', 1],
  ['李　雷', 1],
  ['王', 0],
])('finds "%s" by name or department', (keyword, count) => {
  expect(filterTargets(colleagues, keyword)).toHaveLength(count)
})
