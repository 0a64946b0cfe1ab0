/*
 * Checks first the arithmetic of stretches of time alone, then the whole service through the calls
 * that people make. Nearly each test opens a house of its own with a weekly template that head
 * looks after and on which chen and wang write, and moves its clock by hand, starting from
 * Wednesday, 11 March 2026. Within a test the steps build on each other: who has written, read or
 * been asked before decides what a later call answers, so they can't be reordered. Refusals are
 * told apart by their code or message.
 */
import { describe, expect, it } from 'vitest'
import type { TestPerson } from '../testing.ts'
import { cycleAt, nextReminder } from './cycles.ts'
import { MANY } from './journals.ts'
import { openJournals, path, type Row } from './testing.ts'

/**
 * In the table below type is 1 for a day, 2 for a week and 3 for a month. An end_time_type of 1
 * puts the deadline into the period itself, 2 into the one after it. The end_time_day is empty for
 * days, a weekday counted from Monday as 1 for weeks, and a date for months.
 */
const rules = (type: number, end_time_type: number, end_time_day: number | string, end_time: string) => ({
  type,
  end_time_type,
  end_time_day,
  end_time,
})

// 11 March 2026 is a Wednesday.
it.each([
  ['a day, until ten', rules(1, 1, '', '10:00'), '03-11 00:00', '03-11 10:00', '03-12 00:00'],
  ['a day, until ten the next', rules(1, 2, '', '10:00'), '03-10 10:00', '03-11 10:00', '03-11 10:00'],
  ['a week, until Friday', rules(2, 1, 5, '18:00'), '03-09 00:00', '03-13 18:00', '03-16 00:00'],
  ['a week, until Monday next', rules(2, 2, 1, '10:00'), '03-09 10:00', '03-16 10:00', '03-16 10:00'],
  ['a month, until the 31st', rules(3, 1, 31, '18:00'), '03-01 00:00', '03-31 18:00', '04-01 00:00'],
  ['a month, until the 5th next', rules(3, 2, 5, '09:30'), '03-05 09:30', '04-05 09:30', '04-05 09:30'],
])('belongs to %s', (_, found, ...times) => {
  // At nine the deadline of ten has not passed, so a day that runs until ten the next still began
  // on the 10th. There end and next are the same moment; with a deadline in the period itself a
  // gap follows, as from Friday 18:00 until Monday 00:00.
  const { start, end, next } = cycleAt('2026-03-11 09:00:00', found)
  expect([start, end, next]).toEqual(times.map((time) => `2026-${time}:00`))
})

// The stamp is exactly the time of the reminder, which already counts as over: the answer is the
// Friday after, not the same moment again.
it('reminds a week later once the hour is over', () => {
  const friday = { ...rules(2, 1, 5, '18:00'), remind_time_day: 5, remind_time: '16:00' }
  expect(nextReminder('2026-03-13 16:00:00', friday)).toBe('2026-03-20 16:00:00')
})

describe('a weekly report', () => {
  it('is published with somebody who can write on it; those of the system are for everybody', async () => {
    const { house, head, chen, ask, journal_setting_id, template } = await openJournals()
    // Neither people nor departments are left that could write on it.
    const nobody = { ...template, written_by_staff_id: '', written_by_depart_id_for_front_end: '' }
    const managed = (who: TestPerson) => ask<{ list: Row[] }>(who, 'list', { is_my_manage: 1 })
    // Taken before the refused calls, to show afterwards that Add left no new template behind and
    // Edit changed none.
    const before = await managed(head)
    for (const [name, more] of [
      ['Add', {}],
      ['Edit', { journal_setting_id }],
    ] as const)
      // prettier-ignore
      expect(await head.post(path(name), { ...nobody, ...more })).toMatchObject({ msg: '请选择提交人' })
    expect(await managed(head)).toEqual(before)
    expect(await ask<Row>(chen, 'detail', { journal_setting_id }, 'get')).toMatchObject({
      written_by_staff_id: template.written_by_staff_id,
    })

    const owner = house.as(1)
    const [daily] = (await managed(owner)).list
    // What was refused for head's own template is meant to pass here, as this one belongs to the
    // system.
    await ask(owner, 'Edit', { ...nobody, journal_setting_id: daily!.journal_setting_id })
    // So are their copies, until somebody says otherwise.
    const copy = await ask<Row>(owner, 'templateCopy', { journal_setting_id: daily!.journal_setting_id })
    const { list } = await ask<{ list: Row[] }>(chen, 'list', {})
    // Nobody is named as a writer of the copy, yet chen finds it among his templates: for these,
    // no names means everybody.
    expect(list.map((one) => one.journal_setting_id)).toContain(copy.journal_setting_id)
  })

  it('goes to whom it is for, who can praise it and answer; then it stays as it is', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, got } = await openJournals()
    // A blank is not an answer, since isMissing trims the text before it looks.
    expect(await write(chen, ' ')).toMatchObject({ code: 422, msg: '成果 必填' })
    expect(await write(chen, '新版本', { recipient_staff_id: '' })).toMatchObject({ msg: '请选择汇报人' })
    expect(await write(house.as(5), '新版本')).toMatchObject({ msg: '该模板已停用，或您不在提交人范围内' })
    // One character more than the limit.
    expect(await write(chen, '长'.repeat(10_001))).toMatchObject({ msg: '内容不能超过10000个字符' })
    // This is the first one that is stored. Had a refused attempt above been kept, it would be
    // turned away as the second of its stretch, as the next one is.
    const { journal_id } = (await write(chen, '新版本')).data as Row
    expect(await write(chen, '再来一份')).toMatchObject({ msg: '本周期已提交过日志，不能重复提交' })
    const [{ release_time }] = (await got()) as [Row]
    // An hour passes, so that a change that moved the release time would show. The update keeps
    // the old time wherever release_status is 1 already.
    house.service.clock.advance(3_600_000)
    expect(await write(chen, '新版本上线', { journal_id }, 'journalEdit')).toMatchObject({ code: 200 })
    expect(await got()).toMatchObject([
      { journal_id, release_time, is_read: 0, content: [{ name: '成果', value: '新版本上线' }] },
    ])
    // wang neither wrote it nor got it, and so isn't told more than that there is no such journal.
    expect(await wang.post(path('journalDetail'), { journal_id })).toMatchObject({ code: 422 })
    // head got it, so he passes the check in one and fails only in own, which is why the message
    // differs.
    expect(await head.post(path('journalDelete'), { journal_id })).toMatchObject({
      msg: '只能操作自己的日志',
    })

    // From here on isRead holds, and the writer can neither change nor delete it.
    await ask(head, 'read', { journal_id }, 'get')
    expect(await write(chen, '改', { journal_id }, 'journalEdit')).toMatchObject({
      msg: '日志已被查看，不能修改',
    })
    expect(await chen.post(path('journalDelete'), { journal_id })).toMatchObject({
      msg: '日志已被查看，不能删除',
    })
    await ask(head, 'like', { journal_id })
    // Counted after the praise, so that the one more below can come only from the comment.
    const before = house.badges.of(chen).message_num!
    // chen is both the writer and mentioned by name, but must hear of the comment once, not twice.
    // The entities in the text test that tags are taken out while escaped signs stay escaped.
    const comment = {
      journal_id,
      content: '<div>A &amp; B &lt; C</div>',
      at_staff_ids: String(chen.staff_id),
    }
    await ask(head, 'discuss', comment)
    expect(house.badges.of(chen).message_num).toBe(before + 1)
    expect(await chen.get('desktop/staff.Message/journalHelper', { page: 1 })).toMatchObject({
      data: { list: { data: [{ content: [{ name: '<p>林晓峰：A &amp; B &lt; C</p>' }] }] } },
    })
    // A hard space between tags is no text, so this counts as an empty comment.
    expect(await head.post(path('discuss'), { journal_id, content: '<div>&nbsp;</div>' })).toMatchObject({
      code: 422,
    })
    // The comment answers no other one, and still carries a quote, with status 400.
    expect(await ask(chen, 'journalDetail', { journal_id })).toMatchObject({
      praise: [{ real_name: '林晓峰' }],
      comment: [{ staff_name: '林晓峰', quote: { status: 400 } }],
      recipient: [{ is_read: 1 }],
    })

    // Two people have to write: chen has, which makes submit 1, and wang has not, which makes
    // fault 1. The list by stretches must say the same under the names submit and answer.
    const [card] = (await ask<Row[]>(head, 'statistics', { type: 2 }, 'get')).filter(
      ({ name }) => name === '周报',
    )
    expect(card).toMatchObject({ submit: 1, fault: 1 })
    const [cycle] = await ask<Row[]>(head, 'getJournalReceiveTimeList', { journal_setting_id }, 'get')
    expect(cycle).toMatchObject({ submit: 1, answer: 1, full_range: { start: '2026-03-09 00:00:00' } })
    // The next call finds its stretch by this end.
    const end_time = (cycle!.full_range as { end: string }).end
    expect(await ask(head, 'statisticsByTimeCycleJournalId', { journal_setting_id, end_time })).toMatchObject(
      {
        journal_list: [{ real_name: '陈思雨' }],
        answer: [{ real_name: '王子轩' }],
      },
    )
    expect((await ask<{ path: string }>(head, 'exportJournal', { journal_setting_id })).path).toMatch(/xlsx$/)
    // All of them, or those that came to him: he may have neither.
    for (const export_type of [1, 2])
      expect(await wang.post(path('exportJournal'), { journal_setting_id, export_type })).toMatchObject({
        code: 422,
      })
  })

  it('can be changed after its writer has looked at it, though he gets it himself', async () => {
    const { head, chen, ask, write, template, journal_setting_id } = await openJournals()
    // head becomes the writer and, with the line below, one of his own recipients.
    await ask(head, 'Edit', { ...template, journal_setting_id, written_by_staff_id: head.staff_id })
    const recipient_staff_id = `${head.staff_id},${chen.staff_id}`
    const { journal_id } = (await write(head, '新版本', { recipient_staff_id })).data as Row
    const sent = async (query = {}) =>
      (await ask<{ list: Row[] }>(head, 'journalList', { type: 2, ...query })).list
    await ask(head, 'read', { journal_id }, 'get')
    // His own row is marked as read now, but the list of sent journals looks only at readers other
    // than the writer, and isRead does the same.
    expect(await sent({ is_read: 0 })).toMatchObject([{ journal_id, is_read: 0 }])
    // A change deletes the readers and adds them again with the marks they had, so it doesn't make
    // a journal unread. It is tried twice: before and after chen has looked.
    const change = () => write(head, '改', { journal_id, recipient_staff_id }, 'journalEdit')
    expect(await change()).toMatchObject({ code: 200 })
    await ask(chen, 'read', { journal_id }, 'get')
    expect(await change()).toMatchObject({ msg: '日志已被查看，不能修改' })
    expect(await sent({ is_read: 0 })).toEqual([])
  })

  it('takes no field of a shape that nobody can read, and shows the others of those that were stored', async () => {
    const { house, head, chen, write, got } = await openJournals()
    const { journal_id } = (await write(chen, '新版本')).data as Row
    // Each of these would make textOf throw: an object whose toString is no function can't become
    // a string, the number 5 has no map, and null has no name although its typeof is object.
    const broken = [
      { key: 'a', name: '成果', type: 2, value: { toString: 1 } },
      { key: 'b', name: '部门', type: 9, values: 5 },
      { key: 'c', name: '附件', type: 7, value: [null] },
    ]
    // They are sent one by one, so that one broken field can't hide that another was let through.
    for (const field of broken)
      expect(await write(chen, '', { journal_id, form: [field] }, 'journalEdit')).toMatchObject({ code: 400 })
    // As a string it has the right shape, so it is not the shape that is refused here but an
    // address that is no signature made in the house.
    const elsewhere = { key: 'd', name: '签名', type: 8, value: 'https://a.example/seen.png' }
    expect(await write(chen, '', { journal_id, form: [elsewhere] }, 'journalEdit')).toMatchObject({
      msg: '签名无效，请重新签名',
    })

    const form = JSON.stringify([...broken, { key: 'd', name: '计划', type: 1, value: '发布' }])
    // Written past the calls, which would refuse it, to get what older rows may hold.
    house.service.db.prepare('UPDATE journals SET form = ? WHERE journal_id = ?').run(form, journal_id)
    // readForm checks field by field: the three broken ones keep their names and lose their
    // answers, and the fourth is untouched.
    expect((await got())[0]!.content).toEqual([
      { name: '成果', value: '' },
      { name: '部门', value: '' },
      { name: '附件', value: '' },
      { name: '计划', value: '发布' },
    ])
    expect(await head.post(path('journalDetail'), { journal_id })).toMatchObject({ code: 200 })
  })

  it('waits for its time, also when the service was off then', async () => {
    const { house, head, chen, ask, write, got, noticesOf } = await openJournals()
    const later = { is_release: 0, reservation_release_time: '2026-03-11 18:00' }
    const { journal_id } = (await write(chen, '稍后', later)).data as Row
    // The row exists and names head as its recipient, but others see a journal only once
    // release_status is 1, neither in lists nor by its number before that.
    expect(await got()).toEqual([])
    expect(await head.post(path('journalDetail'), { journal_id })).toMatchObject({ code: 422 })
    // The clock jumps over 18:00 on the 11th instead of stopping there.
    house.to('2026-03-12')
    expect(await got()).toMatchObject([{ journal_id, release_status: 1 }])
    // Releasing sets release_status and leaves is_release alone, so the writer can still see that
    // he had chosen a time.
    expect(await ask(chen, 'journalDetail', { journal_id })).toMatchObject({
      is_release: 0,
      release_status: 1,
    })
    // As any other that nobody has read; who comes to it or has it no more hears that.
    const other = house.as(5)
    const heir = { ...later, journal_id, recipient_staff_id: other.staff_id }
    expect(await write(chen, '补充', heir, 'journalEdit')).toMatchObject({ code: 200 })
    // The change still says that it should wait, but it has been sent already and must not vanish
    // again: its new reader can open it at once.
    expect(await ask(other, 'journalDetail', { journal_id })).toMatchObject({ is_release: 1 })
    expect(await noticesOf(other)).toMatchObject([{ title: '陈思雨的周报', content: [{ value: '补充' }] }])
    // head is no longer a recipient, so his notice is marked as deleted rather than left to point
    // to what he can't open.
    expect(await noticesOf(head)).toMatchObject([{ title: '陈思雨的周报', is_delete: 1 }])
    await write(chen, '又补充', heir, 'journalEdit')
    // Still one notice: a further change rewrites what it says and adds none.
    expect(await noticesOf(other)).toMatchObject([{ content: [{ value: '又补充' }] }])
    await write(chen, '还是您', { journal_id }, 'journalEdit')
    // Coming back brings him a second notice beside the first.
    expect(await noticesOf(head)).toHaveLength(2)
    // The first one, deleted above, is valid again, and both show the latest text. The mark may be
    // absent where a notice was never deleted, hence the 0.
    for (const { is_delete, content } of await noticesOf(head))
      expect([is_delete ?? 0, content]).toMatchObject([0, [{ value: '还是您' }]])
  })

  it('is asked for from nobody who has written or needn’t any more', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, noticesOf, template } =
      await openJournals()
    await ask(head, 'sendFillNotification', { journal_setting_id })
    // Read anew on each call, always chen first and wang second.
    const numbers = () => [chen, wang].map((one) => house.badges.of(one).message_num!)
    const before = numbers()
    await write(chen, '新版本')
    // wang needn't write any more, as only chen is left among the writers.
    await ask(head, 'Edit', { ...template, journal_setting_id, written_by_staff_id: chen.staff_id })
    // Writing settles chen's request and takes one off his number. The request to wang is closed,
    // but his number stays as it was.
    expect(numbers()).toEqual([before[0]! - 1, before[1]])
    expect(await noticesOf(wang)).toMatchObject([{ status: 0, closed: '无需填写' }])
  })

  it('is asked for in time, from those who have not written', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, asked, template } = await openJournals()
    // Day 4 is Thursday, so the reminder falls on 12 March at 16:00, between today and the Friday
    // to which the clock moves below.
    await ask(head, 'Edit', {
      ...template,
      journal_setting_id,
      is_remind: 1,
      remind_time_day: 4,
      remind_time: '16:00',
    })
    await write(chen, '早就写了')
    // The copy takes over the reminder but none of the journals, so chen, who has written on the
    // original, still owes one here.
    await ask(head, 'templateCopy', { journal_setting_id })
    house.to('2026-03-13')
    expect(await asked(chen)).toEqual([['周报（副本）', 0]])
    // Made into an object because the order of the two requests doesn't matter.
    expect(Object.fromEntries(await asked(wang))).toEqual({ 周报: 0, '周报（副本）': 0 })
    await write(wang, '补上')
    // Both have written now, and with nobody left to ask the call is refused.
    expect(await head.post(path('sendFillNotification'), { journal_setting_id })).toMatchObject({ code: 422 })
    // Only the request for the template on which he wrote is settled.
    expect(Object.fromEntries(await asked(wang))).toEqual({ 周报: 1, '周报（副本）': 0 })
  })

  it('is not due on free days, where only what was written all the same counts', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, template } = await openJournals()
    // The weekly template becomes a daily one that leaves out weekends, reminding at 16:00.
    const daily = { type: 1, end_time_day: '', skip_weekend: 1, is_remind: 1, remind_time: '16:00' }
    await ask(head, 'Edit', { ...template, ...daily, journal_setting_id })
    const waiting = () => house.badges.of(wang).message_num!
    // Takes the figures from two calls, the card of the template and its newest stretch, and fails
    // if they differ. What it returns is the day, who has written and who has not.
    const statistics = async () => {
      const cards = await ask<Row[]>(head, 'statistics', { type: 2 }, 'get')
      const { submit, fault } = cards.find((one) => one.journal_setting_id === journal_setting_id)!
      const [cycle] = await ask<Row[]>(head, 'getJournalReceiveTimeList', { journal_setting_id }, 'get')
      expect(cycle).toMatchObject({ submit, answer: fault })
      return [cycle!.time, submit, fault]
    }
    house.to('2026-03-13')
    await write(chen, '周五')
    expect(await statistics()).toEqual(['3月13日', 1, 1])
    house.to('2026-03-14')
    // Counted on Saturday, when the reminder of Friday is past, so that only one for the weekend
    // could raise it.
    const before = waiting()
    // Saturday has no journal yet, and a free stretch without any is left out, so Friday is still
    // the newest.
    expect(await statistics()).toEqual(['3月13日', 1, 1])
    await write(chen, '周六加班')
    // One journal makes Saturday appear. Nobody had to write, so wang is not missing: 1 and 0,
    // where Friday had 1 and 1.
    expect(await statistics()).toEqual(['3月14日', 1, 0])
    house.to('2026-03-15')
    expect(waiting()).toBe(before)
    expect(await statistics()).toEqual(['3月14日', 1, 0])
    // Monday is a working day and is listed before anybody has written, with both writers missing.
    house.to('2026-03-16')
    expect(await statistics()).toEqual(['3月16日', 0, 2])
  })

  it('counts everybody once, and tells who got only some of them of those', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, template } = await openJournals()
    // Without this the second journal of chen would be refused.
    await ask(head, 'Edit', { ...template, journal_setting_id, is_multiple: 1 })
    const reader = house.as(5)
    await write(chen, '一')
    // Sets the two apart by a minute, so that it is clear which is the later one.
    house.service.clock.advance(60_000)
    const last = (await write(chen, '二')).data as Row
    const own = (await write(wang, '三', { recipient_staff_id: reader.staff_id })).data as Row
    // Asks for the same stretch in three ways, as card, as row in the list and as names, and wants
    // the numbers to agree for this reader.
    const seenBy = async (who: TestPerson) => {
      const cards = await ask<Row[]>(who, 'statistics', { type: 3 }, 'get')
      const card = cards.find((one) => one.journal_setting_id === journal_setting_id)!
      const [cycle] = await ask<Row[]>(who, 'getJournalReceiveTimeList', { journal_setting_id }, 'get')
      const asked = { journal_setting_id, end_time: cycle!.full_time }
      const people = await ask<{ journal_list: Row[]; answer: Row[] }>(
        who,
        'journalCycleStaffList',
        asked,
        'get',
      )
      expect(cycle).toMatchObject({ submit: card.submit, answer: card.fault })
      expect([people.journal_list.length, people.answer.length]).toEqual([card.submit, card.fault])
      return people.journal_list.map(({ journal_id }) => journal_id).toSorted()
    }
    // chen wrote twice and counts once, with his later journal: beside max(release_time) SQLite
    // takes journal_id from the row that holds the maximum.
    expect(await seenBy(head)).toEqual([last.journal_id, own.journal_id])
    // Only what was addressed to him counts for this reader, so chen is not in his list.
    expect(await seenBy(reader)).toEqual([own.journal_id])
  })

  it('finds what was written in a department, by whom, when and on what', async () => {
    const { head, chen, ask, write, journal_setting_id, house } = await openJournals()
    const { journal_id } = (await write(chen, '新版本')).data as Row
    const { depart_id } = house.people.staff(chen.staff_id)!
    // Another department, in which nobody has written.
    const elsewhere = house.people.staff(house.as(5).staff_id)!.depart_id
    const found = async (query: object) =>
      (
        await ask<{ list: Row[]; count: number }>(head, 'journalList', {
          type: 1,
          recipient_type: 1,
          ...query,
        })
      ).count
    // A title is split after its first 的. For 思雨的周 the writer's part is 思雨的, found in 陈思雨的, and 周
    // begins 周报, so it matches. For 思雨的报 the first part fits too, but 报 is the second character of
    // 周报 and not its beginning, so nothing is found. An end_time covers its whole day, so the 11th
    // as both start and end finds what was written on that day.
    const queries: [query: object, count: number][] = [
      [{ depart_id }, 1],
      [{ depart_id: elsewhere }, 0],
      [{ staff_ids: chen.staff_id, name: '周', start_time: '2026-03-11', end_time: '2026-03-11' }, 1],
      [{ name: '日报' }, 0],
      [{ name: ' 陈思雨 ' }, 1],
      [{ name: '思雨的周' }, 1],
      [{ name: '雨的' }, 1],
      [{ name: '思雨的报' }, 0],
      [{ name: '王子轩' }, 0],
      [{ end_time: '2026-03-10' }, 0],
      [{ journal_setting_id, is_read: 0 }, 1],
    ]
    // The query stands on both sides only so that a failure names the one that went wrong.
    for (const [query, count] of queries) expect([query, await found(query)]).toEqual([query, count])
    await ask(head, 'read', { journal_id }, 'get')
    expect(await found({ is_read: 0 })).toBe(0)
  })

  it('takes along what was written on it, and says so where it was asked for', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, write, got } = await openJournals()
    const upload = { name: '图.png', type: 'image/png', bytes: Buffer.from('png') }
    // The file has to be stored for real, as the test asks later whether it is gone.
    const sent = await chen.post('desktop/questionnaire.Questionnaire/Uploadfile', {}, [upload])
    const { path: address } = sent.data as { path: string }
    const form = [{ key: 'a', name: '附件', type: 6, value: [{ path: address }] }]
    await write(chen, '', { form })
    // chen has written, so this reaches wang. After it head holds a notice of a journal and wang a
    // request for one.
    await ask(head, 'sendFillNotification', { journal_setting_id })
    await ask(head, 'delete', { journal_setting_id })
    expect(await got()).toEqual([])
    // Before the rows are forgotten, the paths in their forms are handed on for dropping; without
    // that the picture would stay with no journal to lead to it.
    expect(house.files.find(address)).toBeUndefined()
    // Both kinds of notice, head's and wang's, must say that what they speak of is deleted.
    for (const who of [head, wang])
      expect(await who.get('desktop/staff.Message/journalHelper', { page: 1 })).toMatchObject({
        data: { list: { data: [{ is_delete: 1 }] } },
      })
  })

  it('is looked after by whoever minds the staff once its owner has left without an heir', async () => {
    const { house, head, ask, journal_setting_id } = await openJournals()
    // He leaves directly, without the steps in which a successor would be named.
    house.people.leave(head.staff_id)
    const [minder] = house.people.minders(1001)
    // People are opened by a number that is also the end of their mobile number.
    const next = house.as(Number(minder!.mobile.slice(-2)))
    await ask(next, 'setSetting', { journal_setting_id, is_top: 0, status: 2 })
  })

  it('keeps drafts, and passes on to an heir', async () => {
    const { house, head, chen, wang, ask, journal_setting_id, template } = await openJournals()
    const draft = { journal_setting_id, form: '[]', recipient_staff_id: String(head.staff_id), is_release: 1 }
    await ask(chen, 'saveDraft', draft)
    expect(await ask(chen, 'getDraft', { journal_setting_id }, 'get')).toMatchObject({
      recipient_staff_list: [{ real_name: '林晓峰' }],
    })
    // Drafts are kept by person and template, so not even the owner of the template gets the one
    // of chen.
    expect(await ask(head, 'getDraft', { journal_setting_id }, 'get')).toBeNull()
    // Who got all of them by the template, and doesn't any more, isn't among those whom he has chosen.
    const [before, after] = [head.staff_id, house.as(1).staff_id]
    // head is in the draft because the template went to him at that time, wang because chen added
    // him.
    await ask(chen, 'saveDraft', { ...draft, recipient_staff_id: `${before},${wang.staff_id}` })
    await ask(head, 'Edit', { ...template, journal_setting_id, recipient_staff_id: after })
    // The draft remembers in usual who the template's recipients were when it was saved. That
    // tells head, who goes with the old template, from wang, who stays as a choice of chen.
    expect(await ask(chen, 'getDraft', { journal_setting_id }, 'get')).toMatchObject({
      recipient_staff_list: [{ staff_id: wang.staff_id }],
    })
    const staff = house.people.staff(head.staff_id)!
    // Templates are among what somebody must pass on when he leaves, listed by name.
    expect(house.departures.held('journal', staff)).toContain('周报')
    house.departures.give('journal', staff, chen.staff_id)
    // Once given away, the template obeys only its new owner: the same call fails for head and is
    // left to chen.
    expect(await head.post(path('delete'), { journal_setting_id })).toMatchObject({ code: 422 })
    await ask(chen, 'delete', { journal_setting_id })
  })

  it('goes to the successor of a recipient who has left, also from a form that still names him', async () => {
    const { house, head, chen, wang, write, ask, journal_setting_id } = await openJournals()
    const [leaver, heir] = [head.staff_id, house.as(11)]
    const later = { is_release: 0, reservation_release_time: '2026-03-12 09:00' }
    // Written while the recipient is still there and sent after he has left, so the successor has
    // to be put in at the time of release.
    const waiting = await write(chen, '按时发送', later)
    const day = '2026-03-12'
    await house.as(1).post('desktop/hr.StaffDimission/handleDimission', {
      ...{ staff_id: leaver, dimission_reason: 241 },
      ...{ expect_dimission_date: day, apply_date: day, salary_settlement_date: day },
    })
    await house.as(1).post('desktop/hr.Workbenches/resignTransfer', {
      resign_staff_id: leaver,
      journal_receive_staff_id: heir.staff_id,
    })
    house.to(day)
    const template = await ask<Row>(heir, 'detail', { journal_setting_id }, 'get')
    expect(template).toMatchObject({ recipient_staff_id: String(heir.staff_id) })
    // This form was filled in from an old list and names the one who has left. Here write itself
    // puts the heir in his place.
    const sent = await write(wang, '按旧名单', { recipient_staff_id: leaver })
    house.to('2026-03-13')
    const { list } = await ask<{ list: Row[] }>(heir, 'journalList', { type: 1, recipient_type: 1 })
    const idOf = ({ data }: { data: unknown }) => (data as Row).journal_id
    // The order is left open, as only the arrival of both matters.
    expect(list.map(({ journal_id }) => journal_id)).toEqual(
      expect.arrayContaining([waiting, sent].map(idOf)),
    )
    // A template is not passed on to the heir in silence, as a journal is: naming somebody who has
    // left is refused.
    const transfer = await heir.post(path('transfer'), { journal_setting_id, transfer_staff_id: leaver })
    expect(transfer.msg).toBe('林晓峰已离职，请重新选择转交人')
  })
})

it('shows whoever has got very many the same as others: all of them, the newest first', async () => {
  const { house, chen, ask, journal_setting_id } = await openJournals()
  const { db } = house.service
  // He is to get 500 more than MANY, which makes two stretches to count and sends page down its
  // other way, through everybody's journals. Of the 20,500 every hundredth waits, so 205 must not
  // be shown. The minutes scatter the rest: the first falls on 6 January at 11:59, the seventh on
  // 4 January.
  const reader = house.as(5)
  // They weren't sent in the order in which they were begun, and some still wait.
  db.prepare(
    `WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < @amount)
     INSERT INTO journals (journal_setting_id, customer_id, staff_id, form, is_release, reservation_release_time,
       release_status, create_time, release_time)
     SELECT @journal_setting_id, customer_id, staff_id, '[]', 1, '', n % 100 > 0, '2026-01-01 08:00:00',
       datetime('2026-01-01', (n * 7919 % 50000) || ' minutes')
     FROM numbers JOIN staff WHERE staff_id = @writer`,
  ).run({ journal_setting_id, writer: chen.staff_id, amount: MANY + 500 })
  // Every third number is marked as read, which the condition for unread ones below repeats.
  db.prepare('INSERT INTO journal_readers SELECT journal_id, ?, 1, journal_id % 3 = 0 FROM journals').run(
    reader.staff_id,
  )
  // The yardstick: one plain query over the table, without readers, portions or a chosen index.
  // Equal times are ordered by number, as in the lists.
  const expected = (where: string) =>
    db
      .prepare<[], number>(
        `SELECT journal_id FROM journals WHERE release_status = 1 AND ${where}
         ORDER BY release_time DESC, journal_id DESC`,
      )
      .pluck()
      .all()
  // Each narrowing of the call stands beside the same condition in SQL. The last finds nothing, as
  // the reader himself has written none.
  for (const [narrowed, where] of [
    [{}, 'true'],
    [{ is_read: '0' }, 'journal_id % 3 > 0'],
    [{ start_time: '2026-01-03', end_time: '2026-01-03' }, "date(release_time) = '2026-01-03'"],
    [{ staff_ids: reader.staff_id }, 'false'],
  ] as const) {
    const found: number[] = []
    // How many pages there are is known only from the first answer, so the loop starts with one
    // and corrects itself.
    for (let page = 1, pages = 1; page <= pages; page++) {
      const query = { ...narrowed, type: 1, recipient_type: 1, page, page_size: 1000 }
      const some = await ask<{ list: Row[]; count: number; pages: number }>(reader, 'journalList', query)
      found.push(...some.list.map(({ journal_id }) => journal_id))
      pages = some.pages
      // The total must be the same on whichever page it is asked for.
      expect(some.count).toBe(expected(where).length)
    }
    // Compared as a whole and in order, so a journal that is skipped or repeated where two pages
    // meet would show.
    expect(found).toEqual(expected(where))
  }
  // With so many, templatesOf too goes from the templates to their journals instead of through all
  // that he got, and must still name this one alone.
  const { list } = await ask<{ list: Row[] }>(reader, 'list', { is_my_accept: 1 })
  expect(list.map((one) => one.journal_setting_id)).toEqual([journal_setting_id])
})
