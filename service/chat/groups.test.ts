/*
 * Tests group chats through the calls that clients make, from founding a group to its end, and
 * what staff changes do to its members and owner. Each test gets a fresh house with the same
 * people, who are addressed by number and collect the frames pushed to them in `pushed`. The
 * helpers below send a change or read a view as one person. Tests often empty `pushed` before the
 * step they are about, so that what they find there comes from that step.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import { openTestHouse, type TestPerson, type TestHouse } from '../testing.ts'

type Fields = Record<string, unknown>

let house: TestHouse
let chen: TestPerson, wang: TestPerson, lin: TestPerson, huang: TestPerson
// People are changed, let go and even deleted below, so no house may outlive its test.
beforeEach(() => {
  house = openTestHouse()
  ;[chen, wang, lin, huang] = [house.as(3), house.as(4), house.as(2), house.as(12)]
})

/**
 * `join` without an argument puts commas between the ids, the form in which the calls take several
 * people.
 */
const ids = (...people: TestPerson[]) => people.map((one) => one.staff_account_id).join()
/**
 * Gives back the whole reply and doesn't fail on a refusal, so tests can check `code` and `msg`.
 */
const change = (who: TestPerson, call: string, input: Fields) =>
  who.post(`/index.php/desktop/mit.chat_group/${call}`, input)
/**
 * 陈 owns the group, with 王 and 林 in it: three members whom anybody may add to, unless `more` says
 * otherwise.
 */
const create = async (more: Fields = {}) => {
  const reply = await change(chen, 'create', {
    name: '周末爬山',
    join_method: 1,
    uids: ids(wang, lin),
    ...more,
  })
  // The frames about the founding would get in the way of tests that compare all that was pushed.
  for (const one of [chen, wang, lin, huang]) one.pushed.length = 0
  return (reply.data as Fields).id as number
}
/**
 * What is shown depends on who asks, so the person is part of the question.
 */
const setting = async (who: TestPerson, group_id: number) =>
  (await who.get('desktop/mit.chat_group/getGroupSetting', { group_id })).data as Fields
const sessions = async (who: TestPerson) =>
  ((await who.get('desktop/mit.chat/sessions')).data as { data: Fields[] }).data
/**
 * Undefined if the chat isn't in this person's list, which is how tests see that it is gone for
 * him.
 */
const session = async (who: TestPerson, group_id: number) =>
  (await sessions(who)).find((one) => one.group_id === group_id)
const actions = (who: TestPerson) => who.pushed.map((frame) => frame.action)

it('makes a group from people and departments, and brings it to all of them', async () => {
  // 林's own department, so that he and his colleagues come in without being named.
  const centre = house.people.staff(lin.staff_id)!.depart_id
  const reply = await change(chen, 'create', {
    name: '研发季度会',
    top_status: 1,
    uids: ids(house.as(5)),
    depart_ids: centre,
  })
  const { id } = reply.data as Fields
  // Nine people of the research centre and one from personnel.
  expect(await setting(chen, id as number)).toMatchObject({
    users: 10,
    join_method: 2,
    group_setting_edit: 1,
  })
  // Pinning at the founding shows in the founder's own list.
  expect(await session(chen, id as number)).toMatchObject({ top_status: 1, members: { length: 9 } })
  const [added] = house.as(5).pushed
  expect(added).toMatchObject({
    action: 'add_group_chat',
    chat_info: { name: '研发季度会', add_uid: chen.staff_account_id },
  })
  // The order matters: a window has to know the chat before the first message in it arrives.
  expect(actions(house.as(5))).toEqual(['add_group_chat', 'chat_msg'])

  // The cases with a bad name bring no members, either, so they also show that the name is judged
  // first. One invited person is too few, as the founder doesn't count.
  const refused: [Fields, string][] = [
    [{ name: '群' }, '群名数量限制2到8个字'],
    [{ name: '@所有人群' }, '请输入新的群名，不能包含“所有人”或“@”'],
    [{ uids: ids(wang) }, '请选择至少两个成员'],
    [{ uids: ids(wang, house.as(42)) }, '只能邀请同事或好友'],
  ]
  for (const [input, msg] of refused)
    expect(await change(chen, 'create', { name: '周末爬山', ...input })).toMatchObject({ code: 422, msg })
  // The rule for the founding holds for later invitations as well.
  expect(await change(chen, 'addGroupMember', { group_id: id, uids: ids(house.as(42)) })).toMatchObject({
    msg: '只能邀请同事或好友',
  })
})

it('leaves it to the owner who comes in, if he wants that', async () => {
  // With method 2 an invitation by a member becomes a request to the owner.
  const group_id = await create({ join_method: 2 })
  expect((await change(wang, 'addGroupMember', { group_id, uids: ids(huang) })).msg).toBe(
    '邀请已提交，等待群主审核',
  )
  // Nothing but the request reaches him: as long as he hasn't decided, the chat itself has no
  // news.
  expect(actions(chen)).toEqual(['chat_group_apply'])
  expect(JSON.stringify(chen.pushed)).toContain('王子轩邀请黄诗涵加入“周末爬山”')
  expect(house.badges.of(chen).book_num).toBe(1)
  // Asked with the staff id, as the group's card does it.
  const feng = house.as(25)
  // Type 2 is somebody asking for himself, not a member inviting others.
  const ask = () => change(feng, 'addGroupMember', { group_id, uids: String(feng.staff_id), type: 2 })
  // Nobody finds a group by its number alone, also not by a link of his own.
  await change(feng, 'create', { name: '客服午餐', uids: ids(house.as(26), house.as(27)) })
  const own = (await sessions(feng)).find((one) => one.name === '客服午餐')!
  const link = `https://velqa.example/#/pages/chat/group/qRcode?group_id=${group_id}`
  // A link that he writes himself has the group's number but no code, so it must not open the
  // group to him.
  await feng.post('desktop/mit.chat/send', { group_id: own.group_id, type: 1, content: link })
  const look = async (code?: unknown) =>
    (await feng.get('desktop/mit.chat_group/getGroupSetting', { group_id, code })).code
  // Looking and asking are both refused, the latter as if there were no such group.
  expect([await look(), (await ask()).msg]).toEqual([422, '群聊不存在或已解散'])
  // The code that a member gets with the settings is what opens them to an outsider.
  expect(await look((await setting(chen, group_id)).code)).toBe(200)
  // Being sent the card is enough: from here on he can look and ask without naming a code.
  await change(chen, 'sendGroupCard', { group_id, to_uids: ids(feng) })
  // The code on the card that he sees leads others there, too.
  const { code } = await setting(feng, group_id)
  expect((await house.as(26).get('desktop/mit.chat_group/getGroupSetting', { group_id, code })).code).toBe(
    200,
  )
  await ask()
  // His request is waiting, which `join_state` 1 tells his window.
  expect(await setting(feng, group_id)).toMatchObject({ join_state: 1, user_list: { length: 3 } })
  // He sees how many are in the group, but can't find the owner's account id in the list.
  expect((await setting(feng, group_id)).user_list).not.toContainEqual(
    expect.objectContaining({ uid: chen.staff_account_id }),
  )

  const asked = (await chen.get('desktop/mit.chat_group/apply_flows', { group_id })).data as {
    data: Fields[]
  }
  // The latest request comes first, and each says how it came about: by the group's card or by the
  // member who invited.
  expect(asked.data).toMatchObject([
    { name: '冯建国', from_user: '群名片' },
    { name: '黄诗涵', from_user: '王子轩' },
  ])
  const [fromFeng, fromWang] = asked.data.map((one) => one.id)
  // Type 2 means requests for groups in this call; state 1 accepts and 2 refuses.
  const decide = (who: TestPerson, id: unknown, state: number) =>
    who.post('/index.php/desktop/mit.chat_user/deal_apply', { type: 2, id, state })
  // The one who invited can't approve it himself, as that is for the owner.
  expect((await decide(wang, fromWang, 1)).code).toBe(422)
  expect((await decide(chen, fromWang, 1)).code).toBe(200)
  expect((await decide(chen, fromFeng, 2)).code).toBe(200)
  // A decision is final: who was refused can't be accepted by the same request.
  expect((await decide(chen, fromFeng, 1)).code).toBe(422)
  expect(await session(huang, group_id)).toMatchObject({ name: '周末爬山' })
  // After the refusal he may ask anew, so the state is back at 0.
  expect(await setting(feng, group_id)).toMatchObject({ join_state: 0 })
  expect(house.badges.of(chen).book_num).toBe(0)
  expect(actions(chen)).toContain('chat_apply_deal')

  // With method 1 the same call as before lets him in at once, in spite of the refusal.
  await change(chen, 'setGroupJoinMethod', { group_id, method: 1 })
  expect((await change(feng, 'addGroupMember', { group_id, uids: feng.staff_id, type: 2 })).msg).toBe(
    '已加入群聊',
  )
  expect((await change(wang, 'addGroupMember', { group_id, uids: ids(house.as(13)) })).msg).toBe('邀请成功')
  expect((await change(wang, 'addGroupMember', { group_id, uids: feng.staff_id, type: 2 })).code).toBe(422)
})

it('lets members rename the group until the owner keeps that for himself', async () => {
  const group_id = await create()
  expect((await change(wang, 'setGroupName', { group_id, name: '周六爬山' })).code).toBe(200)
  const renamed = lin.pushed.find((frame) => frame.action === 'group_setting')!.group_setting as Fields
  expect(renamed).toMatchObject({ type: 'edit_group_name', group_name: '周六爬山' })
  // Each receiver is told the id of the chat in his own list, not just the group's number.
  expect(renamed.chat_id).toBe((await session(lin, group_id))!.id)

  // Only the owner may take the right to rename away from the others.
  expect((await change(wang, 'setGroupNameEditMethod', { group_id, method: 2 })).code).toBe(422)
  await change(chen, 'setGroupNameEditMethod', { group_id, method: 2 })
  expect((await change(wang, 'setGroupName', { group_id, name: '我的群' })).msg).toBe('仅限群主才能修改')
  // The refused name has left no trace, and the flag tells his window not to offer renaming.
  expect(await setting(wang, group_id)).toMatchObject({ name: '周六爬山', group_name_edit: 0 })

  // The space in the middle is what is refused here.
  expect((await change(wang, 'setGroupNickName', { group_id, nickname: '王 子' })).code).toBe(422)
  await change(wang, 'setGroupNickName', { group_id, nickname: '登山王' })
  expect(await setting(wang, group_id)).toMatchObject({ member_setting: { group_nickname: '登山王' } })
  const { data } = await lin.get('desktop/mit.chat/detail', { group_id })
  // The nickname takes the place of the name for others, too, while the real name stays readable
  // beside it.
  expect((data as { user_list: Fields[] }).user_list[1]).toMatchObject({
    name: '登山王',
    real_name: '王子轩',
  })
})

it('pins and mutes a chat for one person, whose windows hear it', async () => {
  const group_id = await create()
  const { id } = (await session(wang, group_id))!
  const badge = house.badges.of(wang).message_num
  // Makes one unread message, so that muting has something to take out of the count.
  await lin.post('desktop/mit.chat/send', { group_id, type: 1, content: '几点集合？' })
  expect(house.badges.of(wang).message_num).toBe(badge + 1)

  // The two mute calls count the other way round.
  await change(wang, 'setGroupChatTop', { group_id, state: 1 })
  // State 0 mutes here, while in `setGroupChatNoticeStatus` below it turns the notices on again.
  await change(wang, 'setGroupNoticeStatus', { group_id, state: 0 })
  expect(await session(wang, group_id)).toMatchObject({ top_status: 1, notice_status: 0 })
  // The message is still unread, but a muted chat doesn't count towards the badge.
  expect(house.badges.of(wang).message_num).toBe(badge)
  await change(wang, 'setGroupChatNoticeStatus', { group_id, state: 0 })
  expect(await session(wang, group_id)).toMatchObject({ notice_status: 1 })
  // The other members' settings are untouched.
  expect(await session(lin, group_id)).toMatchObject({ top_status: 0, notice_status: 1 })
  const told = wang.pushed
    .filter((frame) => frame.action === 'chat_setting')
    .map((frame) => frame.chat_setting)
  // One frame for each call and in their order, with the id that the chat has in his own list.
  expect(told).toEqual(
    ['set_chat_top', 'close_notice', 'open_notice'].map((type) => ({ type, id, group_id })),
  )
})

it('hands the group over, lets people go and ends it', async () => {
  const group_id = await create()
  // An owner has to hand the group over before he can go.
  expect((await change(chen, 'quit', { group_id })).code).toBe(422)
  // Nobody can make himself the owner.
  expect((await change(wang, 'editGroupAdmin', { group_id, admin_uid: wang.staff_account_id })).code).toBe(
    422,
  )
  await change(chen, 'editGroupAdmin', { group_id, admin_uid: wang.staff_account_id })
  expect((await change(chen, 'quit', { group_id })).code).toBe(200)
  expect(actions(chen)).toContain('delete_chat')
  // Who quits by himself loses the chat from his list, unlike somebody who is sent away.
  expect(await session(chen, group_id)).toBeUndefined()

  // Who was sent away keeps what he has read so far, and gets nothing more.
  await change(wang, 'deleteGroupMember', { group_id, uids: ids(lin) })
  // His window finds out, also if another chat is open there.
  expect(actions(lin)).toContain('add_chat')
  // What follows has to show that nothing new arrives, so the news of his removal is cleared
  // first.
  lin.pushed.length = 0
  await wang.post('desktop/mit.chat/send', { group_id, type: 1, content: '只剩我了' })
  expect(lin.pushed).toEqual([])
  expect(await session(lin, group_id)).toMatchObject({ current_member_state: 0, notices: 0 })
  // The last thing he can read is the line about his removal, not the message sent after it.
  const { list } = (await lin.get('desktop/mit.chat/getMessageList', { group_id })).data as { list: Fields[] }
  expect(list[0]).toMatchObject({ type: 0, content: '“王子轩”将“林晓峰”移出了群聊' })
  expect((await lin.post('desktop/mit.chat/send', { group_id, type: 1, content: '？' })).msg).toBe(
    '你已不在该群聊中',
  )

  await change(wang, 'addGroupMember', { group_id, uids: ids(huang) })
  // Nor does he learn who has come since.
  expect(await session(lin, group_id)).toMatchObject({ members: [{ real_name: '王子轩' }] })
  // The one who ends the group loses it from his list, while the others keep it, marked as ended.
  await change(wang, 'dissolve', { group_id })
  expect(await session(wang, group_id)).toBeUndefined()
  expect(await session(huang, group_id)).toMatchObject({ group_is_delete: 1, current_member_state: 0 })
  expect((await huang.post('desktop/mit.chat/send', { group_id, type: 1, content: '在吗' })).code).toBe(422)
})

it('keeps company and department groups in step with the staff', async () => {
  // Type 1 is the group of the whole company and type 2 that of a department; nobody had to found
  // them here.
  const company = (await sessions(wang)).find((one) => one.group_type === 1)!
  const department = (await sessions(wang)).find((one) => one.group_type === 2)!
  const group_id = department.group_id as number
  // Not even the head of the department can leave its group or end it: membership follows from the
  // staff records.
  for (const call of ['quit', 'dissolve']) expect((await change(lin, call, { group_id })).code).toBe(422)
  expect((await change(lin, 'deleteGroupMember', { group_id, uids: ids(wang) })).code).toBe(422)

  // 王 moves to another department, while 陈 leaves the company altogether.
  house.people.changeStaff(wang.staff_id, { depart_id: house.people.staff(house.as(20).staff_id)!.depart_id })
  house.people.leave(chen.staff_id)
  // They have other groups now, and count them.
  for (const one of [wang, chen]) expect(actions(one)).toContain('chat_apply_deal')
  wang.pushed.length = chen.pushed.length = 0
  await lin.post('desktop/mit.chat/send', { group_id, type: 1, content: '仅研发可见' })
  await lin.post('desktop/mit.chat/send', { group_id: company.group_id, type: 1, content: '大家好' })
  // Exactly one frame: he is still in the company's group, but no longer hears his former
  // department.
  expect(wang.pushed).toMatchObject([{ msg: { content: '大家好' } }])
  expect(actions(chen)).not.toContain('chat_msg')
})

it('has whoever leads a department in its group, also from elsewhere, as long as he does', async () => {
  const { people, departures } = house
  // The heir comes from another department, so just leading this one can bring him into its group.
  const [heir, { staff_id: leaver }] = [house.as(17), lin]
  const group = async (who: TestPerson) => (await sessions(who)).find((one) => one.name === '研发中心')
  const { group_id } = (await group(lin)) as { group_id: number }
  const invite = (who: TestPerson, guest: TestPerson) =>
    change(who, 'addGroupMember', { group_id, uids: ids(guest) })
  // Names the heir for this leaver alone; for anybody else there is none.
  departures.heirs = ({ staff_id }) => (staff_id === leaver ? { department_head: heir.staff_id } : {})
  people.leave(leaver)
  // Nine before, less the one who left, plus the heir: nine again, and the heir owns the group.
  expect(await setting(heir, group_id)).toMatchObject({ admin_uid: heir.staff_account_id, users: 9 })
  expect((await invite(heir, house.as(5))).code).toBe(200)
  people.changeStaff(leaver, { staff_status: 53 })
  // Taking the departure back also returns what the heir had taken over, so the headship has to
  // change hands again.
  departures.takeBack(people.staff(leaver)!, '2026-03-11')
  // Nine and the guest make ten. 林 comes back and the heir goes, which leaves it at ten.
  expect(await setting(lin, group_id)).toMatchObject({ admin_uid: lin.staff_account_id, users: 10 })
  // Who doesn't lead the department any more is out of its group and can't invite.
  expect((await invite(heir, house.as(28))).code).toBe(422)
})

it('shares the card of a group once with each target', async () => {
  const group_id = await create()
  // Gives the chat between the two, which is a group with a number of its own.
  const { data } = await chen.get('desktop/mit.chat_user/get_colleague_group_id', {
    uid: huang.staff_account_id,
  })
  const target = data as Fields
  // Names 黄 twice, once as a person and once by the chat with him.
  const reply = await change(chen, 'sendGroupCard', {
    group_id,
    to_uids: ids(huang),
    to_group_ids: String(target.group_id),
  })
  expect(reply.code).toBe(200)
  // The array must match in length, so a second card would fail the test.
  expect(huang.pushed).toMatchObject([
    {
      msg: {
        type: 6,
        module_info: { type: 4, ext_param: { group_id, group_name: '周末爬山', group_users: 3 } },
      },
    },
  ])
})

it('lets go who has left the company, and leaves no group of colleagues to him', async () => {
  const { people } = house
  const group_id = (await sessions(lin)).find((one) => one.group_type === 2)!.group_id as number
  // He works in another company as well, and was invited to the group of a department that isn't his.
  const guest = house.as(6)
  // The head may invite somebody from outside the department, who is then in the group without the
  // staff records putting him there.
  expect((await change(lin, 'addGroupMember', { group_id, uids: ids(guest) })).code).toBe(200)
  const before = await setting(chen, group_id)
  expect(before.admin_uid).toBe(lin.staff_account_id)
  for (const one of [guest, lin]) people.leave(one.staff_id)
  // Signs in anew after the departure, as the person now works in his other company only.
  const elsewhere = house.signIn(6)
  expect((await elsewhere.get('desktop/mit.chat_group/getGroupSetting', { group_id })).msg).toBe(
    '该群仅限内部成员查看',
  )
  // Both are gone from the count, and the new owner has to be one of those who are still there.
  const { users, admin_uid, user_list } = await setting(chen, group_id)
  expect(users).toBe((before.users as number) - 2)
  expect((user_list as Fields[]).map(({ uid }) => uid)).toContain(admin_uid)
})

it('lets who leaves the company go from the groups of its people, and finds them another owner', async () => {
  const group_id = await create({ join_method: 2, uids: ids(wang, lin, house.as(6)) })
  // Stays a request, because the owner has to approve it; it is there to be passed on with the
  // group.
  await change(wang, 'addGroupMember', { group_id, uids: ids(huang) })
  // He works on in his second company, where he has a group, too.
  const guest = house.as(6)
  const elsewhere = house.as(41)
  // This group belongs to his other company, so leaving the first must not touch it.
  const friends = await change(elsewhere, 'create', {
    name: '另一家公司',
    uids: ids(guest, house.as(42)),
  })
  const other = (friends.data as Fields).id as number

  // Guest and owner leave in one transaction, so the group has to cope with losing both at once:
  // four members become two.
  house.service.transact(() => [guest, chen].forEach((one) => house.people.leave(one.staff_id)))
  expect(await setting(wang, group_id)).toMatchObject({ users: 2, admin_uid: wang.staff_account_id })
  expect(await session(wang, group_id)).toMatchObject({ des: '“王子轩”已成为新群主' })
  // What waited for the old owner waits for the new one.
  expect(actions(wang)).toContain('chat_apply_deal')
  expect(house.badges.of(wang).book_num).toBe(1)
  // The new owner really has the rights, and not just the title.
  expect((await change(wang, 'deleteGroupMember', { group_id, uids: ids(lin) })).code).toBe(200)

  const left = house.signIn(6)
  // The same person is shut out of the group of the company he left, but can still write in the
  // other.
  expect((await left.post('desktop/mit.chat/send', { group_id, type: 1, content: '？' })).code).toBe(422)
  expect((await left.post('desktop/mit.chat/send', { group_id: other, type: 1, content: '在' })).code).toBe(
    200,
  )
})

it('has somebody back in his groups who was let go by mistake, as far as nobody has decided otherwise', async () => {
  // He works on in another company, and his windows with him. With a friend there he stays in touch.
  const { staff_id, staff_account_id: uid } = house.as(6)
  // Asking in both directions makes a friendship, as the second request meets the first. 王 needs
  // it to invite him while he isn't a colleague.
  const befriend = (who: TestPerson, friend_uid: number) =>
    who.post('desktop/mit.chat_user/add_friend', { friend_uid })
  await befriend(house.as(6), wang.staff_account_id)
  await befriend(wang, uid)
  // Gives back a window signed in after the departure, through which the test watches what he
  // sees.
  const leave = () => {
    house.people.leave(staff_id)
    return house.signIn(6)
  }
  const stay = () =>
    house.as(5).post('desktop/hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 })

  const asks = (group_id: number) => change(wang, 'addGroupMember', { group_id, uids: uid })
  const sends = (group_id: number) => change(wang, 'deleteGroupMember', { group_id, uids: uid })
  const handsOn = (group_id: number) =>
    change(wang, 'editGroupAdmin', { group_id, admin_uid: lin.staff_account_id })
  // A function and not a value, so that the person is looked up anew each time it is needed.
  const his = () => house.as(6)
  // What happens while he is away, who founded the group, whether he is in it after his return,
  // and who owns it then. Coming back restores his place and his ownership, unless others have
  // meanwhile handed the group on, ended it or sent him away once more.
  const rows: [
    string,
    maker: () => TestPerson,
    (group_id: number) => unknown,
    isIn: 0 | 1,
    () => TestPerson,
  ][] = [
    ['nothing', his, () => 0, 1, his],
    ['nothing, in a group of somebody else', () => wang, () => 0, 1, () => wang],
    ['it was handed on', his, handsOn, 1, () => lin],
    ['it was dissolved', his, (group_id) => change(wang, 'dissolve', { group_id }), 0, () => wang],
    ['he was asked in again', his, asks, 1, his],
    [
      'he was asked in again and sent away',
      his,
      async (id) => [await asks(id), await sends(id)],
      0,
      () => wang,
    ],
  ]
  const groups: number[] = []
  for (const [, maker] of rows) {
    // Whoever founds the group is in it already, so just the other two are invited.
    const others = [house.as(6), wang, lin].filter((one) => one !== maker())
    const { data } = await change(maker(), 'create', {
      name: '周末爬山',
      join_method: 1,
      uids: ids(...others),
    })
    groups.push((data as Fields).id as number)
  }
  // He is a guest in this department, so the staff records alone wouldn't bring him back into its
  // group.
  const department = (await sessions(lin)).find((one) => one.group_type === 2)!.group_id as number
  await change(lin, 'addGroupMember', { group_id: department, uids: uid })

  // The second time is as the first.
  for (const _ of [1, 2]) {
    const window = leave()
    const stand = async (group_id: number) => (await session(window, group_id))!.current_member_state
    // While he is away he is in none of them; the one more is the department's group.
    expect(await Promise.all([...groups, department].map(stand))).toEqual(Array(rows.length + 1).fill(0))
    // One after another, because a row may need its first step done before the second, such as
    // asking him in and sending him away.
    for (const [at, [, , meanwhile]] of rows.entries()) await meanwhile(groups[at]!)
    await lin.post('desktop/mit.chat/send', { group_id: groups[0], type: 1, content: '他走了' })
    // Only what his return causes may be left for the checks below.
    window.pushed.length = wang.pushed.length = 0
    expect((await stay()).code).toBe(200)
    for (const [at, [what, , , isIn, owner]] of rows.entries()) {
      const group = house.service.db.prepare('SELECT owner FROM chat_groups WHERE group_id = ?')
      // The owner is read from the table, as somebody outside a group may not be shown it. `what`
      // names the row that fails.
      expect([await stand(groups[at]!), group.get(groups[at]!)], what).toEqual([
        isIn,
        { owner: owner().staff_account_id },
      ])
    }
    expect(await stand(department)).toBe(1)
    // His open windows have them again, and the others read that he is there. What they said without him stays theirs.
    expect(actions(window)).toContain('add_group_chat')
    expect(JSON.stringify(wang.pushed)).toContain('加入了群聊')
    // What was said in his absence isn't unread for him, and the list below doesn't show it,
    // either.
    expect(await session(window, groups[0]!)).toMatchObject({ notices: 0 })
    const { data } = await window.get('desktop/mit.chat/getMessageList', { group_id: groups[0] })
    expect(JSON.stringify(data)).not.toContain('他走了')
  }
})

it('has back in his groups, too, who was let go before anybody kept which they were', async () => {
  // The data has to be on disk, since it is opened a second time after the first house is closed.
  const data = mkdtempSync(join(tmpdir(), 'velqa-chats-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openTestHouse({ data })
  const { staff_id, staff_account_id: owner } = before.as(3)
  const uids = ids(before.as(2), before.as(4))
  const reply = await before.as(3).post('desktop/mit.chat_group/create', { name: '周末爬山', uids })
  const { id } = reply.data as { id: number }
  before.people.leave(staff_id)
  // Removes the table and the note that its step has run, so the next opening treats the data as
  // if nobody had ever kept who left which group.
  before.service.db.exec("DROP TABLE chats_left; DELETE FROM schema_steps WHERE module = 'chats left'")
  before.close()

  // Opening runs the missing step, which has to work out his groups from what the database still
  // holds.
  const after = openTestHouse({ data })
  const stay = { staff_id, employee_status: 53 }
  await after.as(5).post('desktop/hr.StaffDimission/cancelDimission', stay)
  const { data: group } = await after.as(3).get('desktop/mit.chat_group/getGroupSetting', { group_id: id })
  // All three are in it again, and the group is back with the one who founded it.
  expect(group).toMatchObject({ users: 3, admin_uid: owner })
  after.close()
})

it('lets windows count anew whatever ends a request, a friendship or a place in a group', async () => {
  const group_id = await create({ join_method: 2 })
  const stranger = house.as(42)
  const friend = (who: TestPerson, call: string, whom: TestPerson) =>
    who.post(`desktop/mit.chat_user/${call}`, { friend_uid: whom.staff_account_id })
  // Stays unanswered until the stranger's account is cancelled further down, which must take it
  // off 王's count.
  await friend(stranger, 'add_friend', wang)
  const befriend = async () => {
    await friend(stranger, 'add_friend', chen)
    await friend(chen, 'add_friend', stranger)
  }
  const invite = (who: TestPerson, whom: TestPerson) =>
    change(who, 'addGroupMember', { group_id, uids: ids(whom) })
  // The chat is looked up while the two are friends, and what comes back sends the card later,
  // when they may no longer be.
  const share = async () => {
    const to = { uid: stranger.staff_account_id }
    const { data } = await chen.get('desktop/mit.chat_user/get_colleague_group_id', to)
    return () => change(chen, 'sendGroupCard', { group_id, to_group_ids: String((data as Fields).group_id) })
  }
  const personnel = house.as(5)
  await befriend()
  const send = await share()
  // What happens, the act, and whose windows must hear of it. All rows share one group and build
  // on each other: 黄, who is brought in by the second, is removed by the fourth, and the last ends
  // the group.
  const rows: [string, () => unknown, TestPerson[]][] = [
    ['a friend is lost', () => friend(stranger, 'del_friend', chen), [chen, stranger]],
    ['the owner brings who waits', () => invite(wang, huang).then(() => invite(chen, huang)), [chen]],
    [
      'who waits leaves',
      () => invite(wang, personnel).then(() => house.people.leave(personnel.staff_id)),
      [chen],
    ],
    [
      'the owner removes somebody',
      () => change(chen, 'deleteGroupMember', { group_id, uids: ids(huang) }),
      [huang],
    ],
    ['who has asked is gone', () => house.people.cancelAccount(stranger.staff_account_id), [wang]],
    ['somebody quits', () => change(lin, 'quit', { group_id }), [lin]],
    ['the group ends', () => change(chen, 'dissolve', { group_id }), [chen, wang]],
  ]
  for (const [what, act, told] of rows) {
    // Emptied before each act, so a frame from an earlier row can't pass for this one's.
    for (const one of told) one.pushed.length = 0
    await act()
    for (const one of told) expect(actions(one), what).toContain('chat_apply_deal')
    // No row may leave a request behind that the owner could no longer answer.
    expect(house.badges.of(chen).book_num, what).toBe(0)
    // Who gets no message gets no card, either.
    if (what === 'a friend is lost') expect((await send()).msg).toBe('对方还不是你的好友，无法发送消息')
  }
  // The request that waited for him from the start went with the account that had sent it.
  expect(house.badges.of(wang).book_num).toBe(0)
})
