/*
 * Publishes bulletins through the control call and follows them through the calls that staff use,
 * as several people of one test house. Each test opens a house of its own, so clock, records and
 * badges start afresh. Most checks go through the calls, while badges and message sessions are
 * read straight from the house to see that both sides agree. Newly published bulletins stand
 * before the seeded ones, which is why the tests look at the first row.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'

type Row = Record<string, string | number>
const notices = (name: string) => `desktop/staff.CustomerNotice/${name}`
const institutions = (name: string) => `desktop/staff.CustomerInstitution/${name}`
/**
 * Gives both the rows and the total of one page, of notices unless another path is given.
 */
const list = async (person: TestPerson, path = notices('List'), query: object = {}) =>
  ((await person.get(path, query)).data as { list: { data: Row[]; total: number } }).list
const PNG = 'data:image/png;base64,iVBORw0KGgo='
const EVERYBODY = { all: 1 }

/**
 * The clock moves a minute before each publishing, so a later bulletin has a later time and comes
 * first in lists. Fields of `bulletin` come last and so replace the kind and the range set here.
 */
function open() {
  const house = openTestHouse({ control: true })
  const [boss, chen, wang] = [house.as(1), house.as(3), house.as(4)]
  const publish = async (bulletin: object) => {
    house.service.clock.advance(60_000)
    expect(
      await boss.post('control/publish', { kind: 'notice', range: EVERYBODY, ...bulletin }),
    ).toMatchObject({
      code: 200,
    })
  }
  return { house, boss, chen, wang, publish }
}

it('gives everybody who is meant a record of his own, which only he opens and confirms', async () => {
  const { house, chen, wang, publish } = open()
  // Only differences from this count are checked, since seeded bulletins may already be unread.
  const before = house.badges.of(chen).message_num!
  await publish({
    title: '体检通知',
    is_sign_receive: 1,
    is_hand_sign: 1,
    range: { staff: [chen.staff_id, wang.staff_id] },
  })
  // The number is that of Chen's own record, not of the bulletin. Wang has another one for the
  // same notice.
  const [mine] = (await list(chen)).data
  const id = mine!.customer_notice_staff_id!
  expect(mine).toMatchObject({
    notice_title: '体检通知',
    notice_range_message: '陈思雨、王子轩',
    read_status: 1,
    receive_status: 1,
    read_num: 0,
  })
  // Person 5 isn't in the range, so the newest notice he sees is a different one.
  expect((await list(house.as(5))).data[0]).not.toMatchObject({ notice_title: '体检通知' })
  expect(house.badges.of(chen).message_num).toBe(before + 1)

  // Neither another person's, nor of the other kind.
  const key = { customer_notice_staff_id: id }
  expect(await wang.get(notices('Detail'), key)).toMatchObject({ code: 422, msg: '公告不存在或已被删除' })
  expect(await chen.get(institutions('Detail'), { customer_institution_staff_id: id })).toMatchObject({
    code: 422,
  })
  // Opening answers with the row as it is after marking, so the reader already counts himself:
  // `read_num` goes from 0 to 1.
  expect((await chen.get(notices('Detail'), key)).data).toMatchObject({
    info: { read_status: 2, read_num: 1 },
  })
  expect(house.badges.of(chen).message_num).toBe(before)

  // The number stays Chen's also when another person sends it, which tests that the record is
  // looked up by its owner.
  const receive = (sign?: string, person = chen) => person.post(notices('Receive'), { ...key, sign })
  expect(await receive()).toMatchObject({ code: 422, msg: '请先签名' })
  expect(await receive('javascript:alert(1)')).toMatchObject({ code: 422 })
  expect(await receive(PNG, wang)).toMatchObject({ code: 422 })
  // None of the three refusals may leave a trace: the checks come before the first write.
  expect((await list(chen)).data[0]).toMatchObject({ receive_status: 1 })
  expect(await receive(PNG)).toMatchObject({ code: 200 })
  // The answer may have been lost on the way.
  expect(await receive(PNG)).toMatchObject({ code: 200 })
  // Wang has confirmed nothing, so his own status stays 1, while the two counts cover all
  // recipients and include Chen.
  expect((await list(wang)).data[0]).toMatchObject({ receive_status: 1, receive_num: 1, read_num: 1 })
  // The message about the notice follows the receipt, found by the record's number in
  // `relation_id`.
  const { data } = await chen.get('desktop/staff.Message/systemRemindListNew', { remind_type: 1 })
  expect(data).toMatchObject({ list: { data: { 0: { relation_id: id, remind_status_cn: '已查收' } } } })
})

// The second case asks for a face without a signature by hand, which this call can't take.
it.each([
  [{}, '该公告无需签收'],
  [{ is_sign_receive: 1, is_face_auth: 1 }, '请在手机APP上进行人脸签收'],
])('takes no receipt for a notice with %j', async (asked, msg) => {
  const { chen, publish } = open()
  await publish({ title: '体检通知', ...asked })
  const { customer_notice_staff_id } = (await list(chen)).data[0]!
  expect(await chen.post(notices('Receive'), { customer_notice_staff_id })).toMatchObject({ code: 422, msg })
})

it('finds them by type and title, and marks all of a kind read', async () => {
  const { house, chen, wang, publish } = open()
  /** What the person's list of messages says is unread: of notices, and of institutions. */
  const told = () =>
    [6, 7].map(
      (type) =>
        house.notices
          .sessions({ staff_account_id: chen.staff_account_id, customer_id: 1001 })
          .find(({ notice_type }) => notice_type === type)!.notices,
    )
  // Only the count of institutions is kept. That of notices ends at 0 whatever it was before.
  const [, before] = told()
  await publish({ title: 'VPN 升级', type_id: 4 })
  await publish({ title: 'VPN 使用规定', kind: 'institution', type_id: 4 })
  // The blank is trimmed and case ignored. The institution with VPN in its title doesn't count, as
  // this list holds one kind.
  expect(await list(chen, notices('List'), { notice_title: ' vpn' })).toMatchObject({ total: 1 })
  // Type 1 excludes the notice, which was published with type 4.
  expect(await list(chen, notices('List'), { notice_title: 'vpn', notice_type_id: '1' })).toMatchObject({
    total: 0,
  })
  // Here both kinds stand in one list, the institution first because it was published a minute
  // later.
  expect((await chen.get('desktop/staff.Message/indexTop', { page_size: 2 })).data).toMatchObject({
    list: [
      { title: 'VPN 使用规定', field: 'customer_institution', field_type: 2, field_name: '企业制度' },
      { title: 'VPN 升级', field: 'customer_notice', field_type: 1, field_name: '企业公告' },
    ],
  })

  await chen.post(notices('ReadAll'), { page_size: 10 })
  // Asks for 100 rows so that the unread ones aren't hidden on a second page.
  const unread = async (person: TestPerson, path: string) =>
    (await list(person, path, { page_size: 100 })).data.filter((row) => row.read_status !== 2).length
  expect(await unread(chen, notices('List'))).toBe(0)
  expect(await unread(chen, institutions('List'))).toBeGreaterThan(1)
  expect(await unread(wang, notices('List'))).toBeGreaterThan(1)
  // Notices drop to 0, while institutions keep their old unread ones and the one published above.
  expect(told()).toEqual([0, before! + 1])
})

it('gives who is hired later the institutions that hold for everybody, and no old notices', async () => {
  const { house, chen, publish } = open()
  await publish({ title: '差旅制度', kind: 'institution', is_sign_receive: 1 })
  await publish({ title: '值班制度', kind: 'institution', range: { staff: [chen.staff_id] } })
  await publish({ title: '体检通知' })
  const { people } = house
  // He joins after all three bulletins are out, so none of them was given to him when it was
  // published.
  people.join(people.addAccount({ mobile: '13800000099', real_name: '新人' }), 1001, '2026-03-09')
  const later = house.signIn(99)
  // 值班制度 is the later of the two institutions and would stand first, had he got it.
  const [first, ...others] = (await list(later, institutions('List'))).data
  expect(first).toMatchObject({ institution_title: '差旅制度', receive_status: 1 })
  expect(others).not.toContainEqual(expect.objectContaining({ institution_title: '值班制度' }))
  const { customer_institution_staff_id } = first!
  expect(await later.post(institutions('Receive'), { customer_institution_staff_id })).toMatchObject({
    code: 200,
  })
  // Listing again takes in nothing twice: the total is still the first row and the others.
  expect(await list(later, institutions('List'))).toMatchObject({
    total: others.length + 1,
    data: { 0: { receive_status: 2 } },
  })
  expect(await list(later)).toMatchObject({ total: 0 })
})
