/*
 * Plays through what becomes of one person's place and status when loans, transfers, promotions,
 * becoming regular and resignations overlap. `open` sets up a house with that person and gives
 * back helpers that post to the routes as personnel or as himself; moving the clock with `to` then
 * brings about what has come due. The tests compare his file, the days on record and the titles in
 * the list of changes. The later ones rewrite the database into an earlier layout, close the house
 * and open the same folder again, so that the update steps have to find out how he stands.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { HouseOptions } from '../../house.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import { openTestHouse, type TestPerson } from '../../testing.ts'

/**
 * Written out as the numbers that the forms send, so a change to the constants of the service
 * doesn't carry over to these tests unnoticed.
 */
const [TRANSFER, PROMOTION, SECONDMENT] = [81, 82, 385]

/** Somebody of the customer service, whom others move, lend, promote and let go. */
function open(ending = 27, options: HouseOptions = {}) {
  // Without a `data` folder in the options, nothing here is meant to be opened a second time. The
  // tests of updates pass one and open it twice.
  const house = openTestHouse(options)
  const { people, to } = house
  const personnel = house.as(5)
  const who = house.as(ending)
  const { staff_id } = who
  // Looks him up anew at each call, because his file changes while a test runs. `home` and `there`
  // are read once and stay the departments of the beginning.
  const about = () => people.staff(staff_id)!
  const [home, there] = [about().depart_id, people.staff(house.as(3).staff_id)!.depart_id]
  // Throws on a refusal, with the message in the error, so that a test can expect the wording and
  // a step that fails in passing doesn't go unnoticed. The form comes after `staff_id` and may
  // therefore name somebody else.
  const done = async (path: string, form: object) => {
    const reply = await personnel.post(`desktop/hr.${path}`, { staff_id, ...form })
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data
  }
  // Unless told otherwise, he is moved to where he is at the time of the call. For somebody lent
  // out that is the other department, so a plain transfer there makes the loan permanent.
  const move = (abnormal_type: number, date: string, form: object = {}) => {
    const { depart_id: change_department } = about()
    return done('StaffAbnormalRecord/handleAbnormal', { abnormal_type, date, change_department, ...form })
  }
  const lend = (date: string, end_date: string) =>
    move(SECONDMENT, date, { change_department: there, end_date })
  // The list has what was entered last at the top, whatever day it is for. Tests rely on this when
  // they take the first entry as the change they have just made. It covers the whole house, not
  // just this person.
  const changes = async () =>
    (
      (await personnel.get('desktop/hr.StaffAbnormalRecord/list', { page_size: 50 })).data as {
        data: Record<string, number & { title: string }>[]
      }
    ).data
  // `expect_dimission_date` is the first day on which he is gone, not the last on which he works.
  // With the default, 30 March is his last day.
  const resign = (form: object = {}) =>
    done('StaffDimission/handleDimission', {
      ...{ expect_dimission_date: '2026-03-31', dimission_reason: 241, apply_date: '2026-03-11' },
      ...{ salary_settlement_date: '2026-03-31', ...form },
    })
  // Two different ways to remain: `stay` is for who is still leaving, `comeBack` for who has left
  // already. Both say which status he is to have.
  const stay = (employee_status = REGULAR) => done('StaffDimission/giveUpDimission', { employee_status })
  const comeBack = (employee_status = REGULAR) => done('StaffDimission/cancelDimission', { employee_status })
  const becomeRegular = (to_formal_time: string) =>
    done('StaffTurnRegular/handleInduction', { depart_id: home, to_formal_time })
  // He asks for himself here, so that the change waits for consent, whereas `done` enters things
  // as personnel. The number that comes back is that of the request, not that of the record in the
  // list of changes.
  const ask = async (call: string, form: object) => {
    const reply = await who.post(`desktop/approval.StaffApproval/${call}`, { applicant: staff_id, ...form })
    if (reply.code !== 200) throw new Error(reply.msg)
    return (reply.data as { staff_approval_id: number }).staff_approval_id
  }
  // Gives back the reply without looking at it, unlike `done`. A decision by somebody whose turn
  // it isn't therefore doesn't stop a test, and where it matters the code must be checked.
  const decide = (by: number, staff_approval_id: number, type = 1) =>
    house.as(by).post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type })
  // A request that nobody has decided on is gone with this. One that was granted must be let go by
  // who granted it, which is why several tests call `decide` once more afterwards.
  const wayBack = (staff_approval_id: number) =>
    who.post('desktop/approval.StaffApproval/revoke', { staff_approval_id, remarks: '情况有变' })
  /** Where he is on each of these days. */
  const onDays = (...days: string[]) =>
    days.map((day) => {
      // Moves the clock for good, so the days must be given in order and the test goes on from the
      // last. Whatever isn't the other department counts as 'home', even a third one.
      to(day)
      return about().depart_id === there ? 'there' : 'home'
    })
  return {
    ...{
      house,
      people,
      personnel,
      to,
      about,
      staff_id,
      home,
      there,
      done,
      move,
      lend,
      changes,
      resign,
      stay,
    },
    ...{ comeBack, becomeRegular, ask, decide, wayBack, onDays },
  }
}

// Each case starts from the same loan from 12 to 31 March and does one more thing on 25 March. The
// places expected are those on 31 March, 1 April and 1 May: the last day of the loan, the day
// after, and the day after a loan prolonged until 30 April.
it.each<[string, (company: ReturnType<typeof open>) => Promise<unknown>, string[]]>([
  ['is home after his last day', async () => {}, ['there', 'home', 'home']],
  ['stays when it is prolonged', ({ lend }) => lend('2026-03-25', '2026-04-30'), ['there', 'there', 'home']],
  [
    'stays when he is lent anew from the day after',
    ({ lend }) => lend('2026-04-01', '2026-04-30'),
    ['there', 'there', 'home'],
  ],
  [
    'stays when he is there for good',
    ({ move }) => move(TRANSFER, '2026-03-25'),
    ['there', 'there', 'there'],
  ],
  [
    'goes home when that is taken back',
    async ({ lend, changes, done, to }) => {
      // The second loan is taken back before it begins. Had it cancelled the end of the first, he
      // would be left in the other department on 1 April.
      await lend('2026-04-01', '2026-04-30')
      to('2026-03-26')
      const [{ staff_abnormal_record_id } = {}] = await changes()
      await done('StaffAbnormalRecord/revoke', { staff_abnormal_record_id })
    },
    ['there', 'home', 'home'],
  ],
])('lends somebody until 31 March, who %s', async (_, then, places) => {
  const company = open()
  // Planned for a later day, so it is the clock that brings it about, not the call. By 25 March it
  // is running, and `then` meets somebody who is away.
  await company.lend('2026-03-12', '2026-03-31')
  company.to('2026-03-25')
  await then(company)
  expect(company.onDays('2026-03-31', '2026-04-01', '2026-05-01')).toEqual(places)
})

it('goes back to the post from before both of two promotions, whichever is revoked first', async () => {
  // The pairs are positions in `promotions`: 0 is the one of 12 March, 1 the one of 13 March. A
  // plan that merely put back the post it had found would fail for one of the two orders.
  for (const order of [
    [0, 1],
    [1, 0],
  ]) {
    const { people, about, ask, decide, wayBack, to } = open()
    const { post_id: before, depart_id: change_department } = about()
    const promotions: number[] = []
    for (const [date, name] of [
      ['2026-03-12', '客服组长'],
      ['2026-03-13', '客服主管'],
    ]) {
      const change_post = people.post(1001, name!)
      const id = await ask('sendAbnormalApproval', {
        abnormal_type: PROMOTION,
        date,
        change_department,
        change_post,
      })
      await decide(25, id)
      // The second promotion is asked for while the first is in force, so it builds on 客服组长 and
      // not on the post from before.
      to(date!)
      promotions.push(id)
    }
    expect(about().post_name).toBe('客服主管')
    for (const [at, left] of order.entries()) {
      // Taking back a promotion that was granted needs consent too, hence the second decision by
      // the same person.
      await wayBack(promotions[left]!)
      await decide(25, promotions[left]!)
      // After the first step, what is left decides. Without the one of 12 March he still is 客服主管;
      // without the one of 13 March he falls back to 客服组长. The post from before returns when both
      // are gone.
      if (!at) expect(about().post_name).toBe(left ? '客服组长' : '客服主管')
    }
    expect(about().post_id).toBe(before)
  }
})

it('makes somebody regular while his resignation waits, and leaves him so when he takes it back', async () => {
  const { people, staff_id, about, there, move, becomeRegular, changes, ask, wayBack, to } = open()
  people.changeStaff(staff_id, { staff_status: PROBATION })
  // Both changes are for the same day, and the resignation is still undecided when it comes.
  // Neither may wait for that decision, nor be lost when the request is taken back.
  await move(TRANSFER, '2026-03-15', { change_department: there })
  await becomeRegular('2026-03-15')
  const id = await ask('sendDimissionApproval', {
    expect_dimission_date: '2026-03-31',
    dimission_reason: 241,
  })
  to('2026-03-16')
  await wayBack(id)
  expect(about()).toMatchObject({ staff_status: REGULAR, depart_id: there })
  expect((await changes()).map(({ abnormalStatus }) => abnormalStatus!.title)).toEqual(['已生效', '已生效'])
})

it('carries out what came due while somebody was leaving or gone, once he stays', async () => {
  for (const isGone of [false, true]) {
    const { people, staff_id, about, there, becomeRegular, move, resign, stay, comeBack, changes, to } =
      open()
    people.changeStaff(staff_id, { staff_status: PROBATION })
    await becomeRegular('2026-03-15')
    await move(TRANSFER, '2026-03-16', { change_department: there })
    // Either he has a last day far off and both plans come due while he is leaving, or he is gone
    // from 12 March, before the first of them.
    await resign({ expect_dimission_date: isGone ? '2026-03-12' : '2026-03-31' })
    to('2026-03-17')
    expect(about().staff_status).toBe(isGone ? LEFT : LEAVING)
    const states = async () => (await changes()).map(({ abnormalStatus }) => abnormalStatus!.title)
    // The newest is first, so the transfer comes before becoming regular. Who is leaving is still
    // moved but not made regular, which goes on waiting; for who has left, both count as dropped.
    expect(await states()).toEqual(isGone ? ['已撤销', '已撤销'] : ['已生效', '待生效'])
    // Personnel says probation, yet he ends up regular: the plan for 15 March has come due
    // meanwhile and counts as soon as he is back.
    await (isGone ? comeBack : stay)(PROBATION)
    expect(about()).toMatchObject({ staff_status: REGULAR, depart_id: there })
    expect(await states()).toEqual(['已生效', '已生效'])
  }
})

it('makes somebody regular wherever he works by then, whatever the form has shown', async () => {
  for (const isLent of [false, true]) {
    const { people, personnel, staff_id, about, there, lend, move, done, changes, to } = open()
    people.changeStaff(staff_id, { staff_status: PROBATION })
    // The form is fetched while he is lent out, or before his transfer. In both cases it shows a
    // department in which he no longer works on 10 April, and it is sent back just as it was.
    await (isLent
      ? lend('2026-03-11', '2026-03-31')
      : move(TRANSFER, '2026-03-16', { change_department: there }))
    const { data } = await personnel.get('desktop/hr.StaffTurnRegular/handleInduction', { staff_id })
    const { info } = data as { info: object }
    await done('StaffTurnRegular/handleInduction', { ...info, to_formal_time: '2026-04-10' })
    const [{ abnormal_details } = {}] = await changes()
    // The record must speak of becoming regular and nothing else. If the department in the form
    // were taken as a wish, the text would tell of a move as well.
    expect(abnormal_details).toBe('转正（待生效）')
    const place = () => about().depart_id === there
    to('2026-04-01')
    const before = place()
    to('2026-04-10')
    // Becoming regular must not move him: who was lent is home on 1 April and stays there on the
    // 10th, and who was transferred remains in the new department.
    expect([about().staff_status, before, place()]).toEqual([REGULAR, !isLent, !isLent])
  }
})

it('says where somebody comes from who is moved before he becomes regular, or was so long ago', async () => {
  const { house, people, staff_id, there, move, becomeRegular, changes, to } = open()
  people.changeStaff(staff_id, { staff_status: PROBATION })
  await becomeRegular('2026-04-10')
  await move(TRANSFER, '2026-03-12', { change_department: there })
  const said = async () =>
    (await changes()).map((one) => `${one.original_depart_name} ${one.change_depart_name}`)
  const [moved, stays] = ['客户服务部 研发中心', '研发中心 研发中心']
  // Becoming regular was entered first, for 10 April, when he still was in his own department. The
  // transfer of 12 March comes before that day, so the older record now has to start from 研发中心.
  expect(await said()).toEqual([moved, stays])
  to('2026-04-10')
  expect(await said()).toEqual([moved, stays])
  // It is written down late, and counts on its day and again from today on.
  const { depart_id: change_department, depart_name: late } = people.staff(house.as(22).staff_id)!
  // On 10 April a move is entered for 11 March, one day before the transfer. The transfer now
  // comes from that department. Where becoming regular comes from is left open here, since the
  // late entry also counts from today on.
  await move(TRANSFER, '2026-03-11', { change_department })
  expect(await said()).toEqual([`客户服务部 ${late}`, `${late} 研发中心`, expect.any(String)])
})

it('pays who is leaving as what he is, when it is taken back that he had become regular', async () => {
  const { house, people, staff_id, about, ask, decide, wayBack, resign, stay } = open()
  people.changeStaff(staff_id, { staff_status: PROBATION })
  const id = await ask('sendFormalApproval', { to_formal_time: '2026-03-11' })
  await decide(25, id)
  await resign()
  // His file says leaving. `departures.statusOf` tells what he is apart from that, and this is
  // what changes when the consent is taken back: he goes on leaving, but as somebody on probation.
  expect(house.departures.statusOf(about())).toBe(REGULAR)
  await wayBack(id)
  await decide(25, id)
  expect([about().staff_status, house.departures.statusOf(about())]).toEqual([LEAVING, PROBATION])
  await stay(PROBATION)
  expect(about().staff_status).toBe(PROBATION)
})

it('makes who is leaving regular as of a day before his notice, whichever was entered first', async () => {
  for (const isFirst of [true, false]) {
    const { house, people, personnel, staff_id, about, ask, decide, becomeRegular, resign, to, wayBack } =
      open()
    people.changeStaff(staff_id, { staff_status: PROBATION })
    to('2026-03-18')
    // Asked for on 18 March as of the 16th. The two rounds differ in whether consent comes before
    // the resignation is entered or after it, and must end alike.
    const asked = await ask('sendFormalApproval', { to_formal_time: '2026-03-16' })
    if (isFirst) await decide(25, asked)
    await resign()
    if (!isFirst) await decide(25, asked)
    const known = async () => {
      // Four answers that have to agree: his status, what he is apart from leaving, the day in his
      // file, and how many of those leaving are on probation. The last is 0 or 1, as nobody else
      // resigns here.
      const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
      const { to_formal_time } = (data as { info: Record<string, string> }).info
      const left = await personnel.get('desktop/hr.StaffDimission/dimissionList', {
        dimission_is_probation: 1,
      })
      const { total } = (left.data as { list: { total: number } }).list
      return [about().staff_status, house.departures.statusOf(about()), to_formal_time, total]
    }
    expect(await known()).toEqual([LEAVING, REGULAR, '2026-03-16', 0])
    await wayBack(asked)
    await decide(25, asked)
    expect(await known()).toMatchObject([LEAVING, PROBATION, expect.any(String), 1])
    const late = '萧逸辰正在离职，实际转正日期不能晚于2026-03-18'
    // Who is leaving can become regular up to the day of his notice, here the 18th, when it was
    // entered. The 19th is refused, and the next line takes the last day that is allowed.
    await expect(becomeRegular('2026-03-19')).rejects.toThrow(late)
    await becomeRegular('2026-03-18')
    to('2026-03-31')
    expect(await known()).toEqual([LEFT, REGULAR, '2026-03-18', 0])
  }
})

it('makes somebody regular as of an earlier day who was so by mistake until now', async () => {
  const { personnel, done, changes, becomeRegular, about, staff_id } = open()
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  // The mistake is put into his file by hand first, as of today. Becoming regular on 4 March lies
  // before that entry, so it must count from today on as well, or the later entry would win.
  await done('Staff/modify', { ...info, method: 2, employee_status: PROBATION })
  await becomeRegular('2026-03-04')
  expect(about().staff_status).toBe(REGULAR)
  expect((await changes())[0]).toMatchObject({ date: '2026-03-04', abnormalStatus: { title: '已生效' } })
})

it('asks nobody any more whether somebody becomes regular who is so by now', async () => {
  const { house, people, personnel, staff_id, done, ask, changes } = open()
  people.changeStaff(staff_id, { staff_status: PROBATION })
  const id = await ask('sendFormalApproval', { to_formal_time: '2026-03-20' })
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  const regular = { employee_status: REGULAR, to_formal_time: '2026-03-10' }
  // His file is changed by hand while the request waits. That makes the question pointless: the
  // request is closed without anybody deciding, and its record is dropped though its day, 20
  // March, hasn't come.
  await done('Staff/modify', { ...info, ...regular, method: 2 })
  expect(house.approvals.store.get(id)).toMatchObject({ approval_status: 332 })
  expect((await changes())[0]!.abnormalStatus!.title).toBe('已撤销')
})

it('moves nobody on a day on which he will have left', async () => {
  const { move, resign } = open()
  await resign()
  const refusal = '萧逸辰将于2026-03-31离职，生效日期须早于该日'
  // The day of leaving itself is refused and the day before it is accepted, which pins the limit
  // to the very day.
  await expect(move(TRANSFER, '2026-03-31')).rejects.toThrow(refusal)
  await move(TRANSFER, '2026-03-30')
})

it('never lent somebody out who got another place on the same day', async () => {
  const { move, lend, changes } = open()
  await lend('2026-03-11', '2026-03-31')
  // By now the loan has taken him to the other department, and without one in the form the
  // transfer keeps him there from the same day. No day is left on which he was merely lent.
  await move(TRANSFER, '2026-03-11')
  const [, lent] = await changes()
  // The second entry is the older one, the loan. It is shown as dropped, but keeps the last day
  // that was agreed on.
  expect(lent).toMatchObject({ end_date: '2026-03-31', abnormalStatus: { title: '已撤销' } })
})

it('keeps on record who is lent out until he is back', async () => {
  const { people, about, home, lend, changes, done, to } = open()
  await lend('2026-03-11', '2026-03-31')
  const [{ staff_abnormal_record_id } = {}] = await changes()
  const remove = () =>
    done('StaffAbnormalRecord/delete', { staff_abnormal_record_id: [staff_abnormal_record_id] })
  await expect(remove()).rejects.toThrow('萧逸辰的借调尚未结束，不能删除')
  to('2026-04-01')
  await remove()
  // Deleting the record after his return must not undo the return, and nobody may be listed as
  // lent out any more.
  expect([about().depart_id, people.lent(1001).size]).toEqual([home, 0])
})

it('has somebody where he was put right on all days since then', async () => {
  const { house, about, home, there, move, to } = open()
  await move(TRANSFER, '2026-03-10', { change_department: there })
  to('2026-03-13')
  const elsewhere = house.people.staff(house.as(22).staff_id)!.depart_id
  // The second transfer is written down on the 13th for the same day as the first. The later entry
  // replaces it on the days gone by too, so the 10th and 12th show the right department and only
  // the time before stays as it was.
  await move(TRANSFER, '2026-03-10', { change_department: elsewhere })
  const on = (day: string) => house.standings.on(about(), day)?.depart_id
  expect(['2026-03-09', '2026-03-10', '2026-03-12', '2026-03-13'].map(on)).toEqual([
    home,
    elsewhere,
    elsewhere,
    elsewhere,
  ])
})

it('leaves somebody where he was moved last when an earlier move is only granted later', async () => {
  for (const isLate of [false, true]) {
    const { house, people, about, there, ask, decide, move, to } = open()
    const elsewhere = people.staff(house.as(22).staff_id)!.depart_id
    const asked = { abnormal_type: TRANSFER, change_department: there, date: '2026-03-27' }
    // In one round he asks in time and is granted it late; in the other personnel writes the move
    // down on 6 April. The day of the move, 27 March, is the same.
    const id = isLate ? 0 : await ask('sendAbnormalApproval', asked)
    to('2026-04-01')
    await move(TRANSFER, '2026-04-01', { change_department: elsewhere })
    to('2026-04-06')
    if (isLate) await move(TRANSFER, '2026-03-27', { change_department: there })
    // Whoever leads him by then decides, and who takes him in.
    const leaders = people.headsFrom(elsewhere).map(({ mobile }) => Number(mobile.slice(-2)))
    // `decide` doesn't mind a refusal, so the list may name people who have nothing to decide. The
    // last two digits of a mobile number are what `as` goes by.
    if (!isLate) for (const leader of [25, ...leaders, 2]) await decide(leader, id)
    const on = (day: string) => house.standings.on(about(), day)?.depart_id
    // The past reads alike in both rounds: where he was moved on 27 March, until the transfer of 1
    // April. They differ today. A late entry by personnel is a correction and moves him now, while
    // late consent doesn't override the newer transfer.
    expect(['2026-03-31', '2026-04-05'].map(on)).toEqual([there, elsewhere])
    expect(about().depart_id).toBe(isLate ? there : elsewhere)
  }
})

it('lends somebody out until the day that was said, also when it is written down late', async () => {
  const { house, people, personnel, staff_id, lend, changes, onDays } = open()
  const { depart_id } = people.staff(house.as(22).staff_id)!
  // He is first put into a third department by hand, today. The loan since 2 March is older than
  // that entry and must still hold from today until the 16th, without losing its last day. On the
  // 17th 'home' merely means no longer there.
  await personnel.post('desktop/hr.Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id })
  await lend('2026-03-02', '2026-03-16')
  expect((await changes())[0]).toMatchObject({ end_date: '2026-03-16' })
  expect(onDays('2026-03-16', '2026-03-17')).toEqual(['there', 'home'])
})

it('lets nobody attend who has left while he was lent out', async () => {
  const { house, people, about, home, there, lend, resign, comeBack, to } = open()
  await lend('2026-03-12', '2026-03-31')
  await resign({ expect_dimission_date: '2026-03-20' })
  expect(house.standings.on(about(), '2026-03-19')).toMatchObject({ depart_id: there })
  // 19 March is his last day, spent where he was lent to. From the 20th on there is no place for
  // him at all, although the loan would have run until the 31st.
  expect(house.standings.on(about(), '2026-03-20')).toBeUndefined()
  to('2026-04-02')
  expect([about().staff_status, people.attends(about())]).toEqual([LEFT, false])
  // The end of the loan passes while he is gone. He belongs to his own department again, but
  // attends nowhere until he comes back.
  expect(about().depart_id).toBe(home)
  await comeBack()
  expect(about()).toMatchObject({ staff_status: REGULAR, depart_id: home })
  expect(people.attends(about())).toBe(true)
})

it('has who left as he was on his last day, whatever came since, and as he would be once he stays', async () => {
  const company = open()
  const { house, people, personnel, staff_id, about, home, there, move, becomeRegular, resign, to } = company
  const { post_id } = about()
  const places = async () => {
    const { data } = await personnel.get('desktop/hr.StaffDimission/list')
    const [one] = (data as { list: { data: Record<string, number>[] } }).list.data
    return [
      about().depart_id,
      about().post_id,
      house.departures.statusOf(about()),
      one?.dimission_is_probation,
    ]
  }
  people.changeStaff(staff_id, { staff_status: PROBATION })
  await becomeRegular('2026-03-30')
  // `is_whole` with a post of 0 empties the post instead of leaving it, so the transfer can be
  // told by two fields.
  await move(TRANSFER, '2026-03-31', { change_department: there, is_whole: 1, change_post: 0 })
  to('2026-04-06')
  expect(about()).toMatchObject({ depart_id: there, post_id: 0, staff_status: REGULAR })
  // On 6 April he is said to have left on 27 March, before he became regular on the 30th and was
  // moved on the 31st. Neither may show in how he left.
  await resign({ expect_dimission_date: '2026-03-27' })
  const before = [home, post_id, PROBATION, 1]
  expect(await places()).toEqual(before)
  // He has left later, or earlier, than was said.
  const correct = async (change: object, method = 2) => {
    // The whole file is read and sent back with one thing changed, as somebody would who corrects
    // it on the screen. The change comes last, so it wins over what was read.
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
    await company.done('Staff/modify', { ...(data as { info: object }).info, method, ...change })
    return places()
  }
  // With 2 April as the day of leaving, both changes fall into his time and count. Back at 27
  // March they disappear again, which shows that they are worked out from the day and not lost.
  expect(await correct({ dimission_time: '2026-04-02' })).toEqual([there, 0, REGULAR, 0])
  expect(await correct({ dimission_time: '2026-03-27' })).toEqual(before)
  await company.comeBack()
  expect(about()).toMatchObject({ depart_id: there, post_id: 0, staff_status: REGULAR })
  // His record may be put right before, and after.
  const { depart_id, post_id: other } = people.staff(house.as(22).staff_id)!
  await correct({ post_id: other }, 1)
  await correct({ employee_status: PROBATION })
  await correct({ employee_status: REGULAR })
  await resign({ expect_dimission_date: '2026-03-27' })
  // What was put right by hand holds for the time before as well: the other post and being regular
  // remain, although he left before the plans came. The transfer of 31 March still doesn't count,
  // so the department is his own.
  expect(await places()).toEqual([home, other, REGULAR, 0])
  expect((await correct({ depart_id }, 1))[0]).toBe(depart_id)
  // Changing the day once more must not bring back the department from before the correction.
  expect((await correct({ dimission_time: '2026-03-26' }))[0]).toBe(depart_id)
})

it('has who stays after all as what personnel says, also when his last day was entered late', async () => {
  for (const status of [PROBATION, REGULAR]) {
    const { personnel, staff_id, done, about, resign, comeBack, to } = open()
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
    const { info } = data as { info: object }
    await done('Staff/modify', { ...info, method: 2, employee_status: PROBATION })
    to('2026-03-16')
    // His last day, 9 March, lies before the entry that put him on probation. What personnel says
    // on his return has to win over that entry, whichever of the two it is.
    await resign({ expect_dimission_date: '2026-03-09' })
    await comeBack(status)
    expect(about().staff_status).toBe(status)
  }
})

it('has who left while he was lent out in his own department at once, and there again if he stays', async () => {
  const { about, home, there, lend, resign, comeBack, changes, onDays } = open()
  await lend('2026-03-11', '2026-03-20')
  // Done twice, because coming back must leave the loan as it was: if it were cut short or used up
  // the first time, he would not be in the other department at the start of the second round.
  for (let time = 0; time < 2; time++) {
    expect(about().depart_id).toBe(there)
    await resign({ expect_dimission_date: '2026-03-11' })
    expect(about()).toMatchObject({ staff_status: LEFT, depart_id: home })
    // Leaving ends his stay there but not the loan itself, which keeps its last day. On the 21st
    // he goes home as if nothing had happened.
    expect((await changes())[0]).toMatchObject({ end_date: '2026-03-20' })
    await comeBack()
  }
  expect(onDays('2026-03-20', '2026-03-21')).toEqual(['there', 'home'])
})

it('has a head lead his department again when he is back from where he was moved by mistake', async () => {
  // This person leads his department, so moving him leaves it without a head until he is back.
  const { people, staff_id, about, home, there, move, to } = open(25)
  expect(people.headOf(home)?.staff_id).toBe(staff_id)
  await move(TRANSFER, '2026-03-11', { change_department: there })
  expect(people.headOf(home)).toBeUndefined()
  await move(TRANSFER, '2026-03-11', { change_department: home })
  expect(people.headOf(home)?.staff_id).toBe(staff_id)
  // Somebody else leads it meanwhile.
  await move(TRANSFER, '2026-03-12', { change_department: there })
  to('2026-03-12')
  const other = people.membersOf(home)[0]!.staff_id
  people.setHead(home, other)
  // This time the place has been given to somebody else before he returns. He is home again, but
  // the lead isn't taken from who has it now.
  await move(TRANSFER, '2026-03-12', { change_department: home })
  expect([about().depart_id, people.headOf(home)?.staff_id]).toEqual([home, other])
})

it('asks the next leader up whom a department takes in whose head was moved, or has left', async () => {
  for (const isLeaving of [false, true]) {
    const { house, people, personnel, home, there, move, resign, decide } = open(25)
    const hire = { applicant_name: '沈一舟', mobile: '13911112222', sex: 1, depart_id: home }
    const { data } = await personnel.post('desktop/approval.StaffApproval/sendEmployeeApproval', {
      ...{ ...hire, entry_date: '2026-03-20' },
    })
    const { staff_approval_id } = data as { staff_approval_id: number }
    // Makes sure that the request really waits for the head who is about to go; otherwise the
    // consent at the end would prove nothing.
    expect(house.approvals.store.running(people.headOf(home)!.staff_id)).toContain(staff_approval_id)
    if (isLeaving) await resign({ expect_dimission_date: '2026-03-11' })
    else await move(TRANSFER, '2026-03-11', { change_department: there })
    // Whoever comes next up can decide at once, without the request being sent anew.
    expect((await decide(1, staff_approval_id)).code).toBe(200)
  }
})

it('tells where somebody will work only himself and who moves people', async () => {
  const { house, personnel, staff_id, there, move } = open()
  await move(TRANSFER, '2026-04-01', { change_department: there })
  const told = async (who: TestPerson) => {
    const about = { staff_id, date: '2026-04-01' }
    const { data } = await who.get('desktop/approval.StaffApproval/staffInfo', about)
    return (data as { depart_cn: string }).depart_cn
  }
  const asked = [personnel, house.as(27), house.as(26)].map(told)
  // The same question gets two answers. Personnel and he himself read of the department he will be
  // in on 1 April; a colleague reads of the one he is in now.
  expect(await Promise.all(asked)).toEqual(['研发中心', '研发中心', '客户服务部'])
})

it('leaves what a request for another department does not fill in', async () => {
  const { house, people, staff_id, about, there, ask, decide, to } = open()
  const { post_id, post_name } = about()
  const places = { change_post: '', change_job: '', change_customer_contract_company_id: '' }
  const form = { abnormal_type: TRANSFER, change_department: there, date: '2026-03-12', ...places }
  // The request claims to show his whole place and sends the other fields empty. Since `is_whole`
  // is an inner field, that claim doesn't count when it comes from outside: the new post is shown
  // as empty and not as 无, and he keeps the one he has.
  const id = await ask('sendAbnormalApproval', { ...form, is_whole: 1 })
  expect(Object.fromEntries(house.approvals.store.get(id)!.lines)).toMatchObject({
    ...{ 原岗位: post_name, 新岗位: '' },
  })
  // A move into another department needs two decisions here, where a promotion within his own
  // needs one.
  for (const leader of [25, 2]) await decide(leader, id)
  to('2026-03-12')
  expect(people.staff(staff_id)).toMatchObject({ depart_id: there, post_id })
})

it('goes on with what was planned when each plan still remembered how things had been', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-plans-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open(27, { data })
  const { service, people } = before.house
  const { staff_id, home, there } = before
  const [post_id, new_post] = [before.about().post_id, people.post(1001, '客服组长')]
  await before.move(PROMOTION, '2026-03-11', { change_post: new_post })
  // Promotion and loan start on the same day and the resignation is far off, so the update has to
  // tell three things apart: what stays, what ends, and what hasn't come yet.
  await before.lend('2026-03-11', '2026-03-20')
  await before.move(TRANSFER, '2026-04-01', { change_department: there })
  await before.resign({ expect_dimission_date: '2026-05-01' })
  // As it was kept then, in the order of the numbers.
  const [promoted, lent, moved] = (await before.changes()).map((one) => one.staff_abnormal_record_id).sort()
  // Takes away whatever the later layout knows: the standings, the jobs that are due and the mark
  // for the lead. The plans must be rebuilt from `planned_changes` alone. `seen` is set back to 2
  // so that the steps after the second run on the next opening.
  service.db.exec(`CREATE TABLE planned_changes (id INTEGER PRIMARY KEY, customer_id INTEGER, data TEXT);
    DROP TABLE standings; DELETE FROM due_jobs; UPDATE departments SET led_until_moved = 0;
    UPDATE schema_steps SET seen = 2 WHERE module IN ('planned changes', 'resignations')`)
  const plan = { who: staff_id, until: '', before: null, led: 0, by: before.personnel.staff_id }
  const [march, april] = ['2026-03-11', '2026-04-01']
  // What is done remembers in `before` what it had replaced, and the loan also which department he
  // led. The transfer of 1 April still waits and has nothing to put back.
  for (const one of [
    { cause: promoted, date: march, change: { post_id: new_post }, before: { post_id }, state: 'done' },
    {
      ...{ cause: lent, date: march, until: '2026-03-20', change: { depart_id: there } },
      ...{ before: { depart_id: home }, led: home, state: 'done' },
    },
    { cause: moved, date: april, change: { depart_id: there }, state: 'waiting' },
  ])
    service.db
      .prepare('INSERT INTO planned_changes (customer_id, data) VALUES (1001, ?)')
      .run(JSON.stringify({ ...plan, ...one }))
  // The folder must be let go before it is opened again, and it is the opening that runs the
  // steps.
  before.house.close()

  const { about, changes, house, to, onDays } = open(27, { data })
  expect((await changes()).map(({ abnormalStatus }) => abnormalStatus!.title)).toEqual([
    ...['待生效', '已生效', '已生效'],
  ])
  expect(house.standings.on(about(), '2026-05-01')).toBeUndefined()
  // The loan still ends after the 20th and the transfer still comes on 1 April, though the jobs
  // for both had been deleted. They must have been planned anew.
  expect(onDays('2026-03-20', '2026-03-21', '2026-04-01')).toEqual(['there', 'home', 'there'])
  expect(about()).toMatchObject({ post_id: new_post, staff_status: LEAVING })
  to('2026-05-01')
  expect(about().staff_status).toBe(LEFT)
  house.close()
})

/**
 * Undoes what `inItsOwnName` does, to get back to the state before that step: PROBATION plus
 * `is_regular`, so 0 gives probation and 1 gives the number after it, which has to be REGULAR.
 * Rows that say nothing about it are left alone.
 */
const asBefore = (table: string, column: string, change: string) =>
  `UPDATE ${table} SET "${column}" = json_remove(json_set("${column}", '${change}.employee_status',
     ${PROBATION} + ("${column}" ->> '${change}.is_regular')), '${change}.is_regular')
   WHERE "${column}" ->> '${change}.is_regular' IS NOT NULL`
it.each([
  ['had the name of his state', asBefore('personnel_changes', 'data', '$.change')],
  ['was kept apart from its record', "UPDATE personnel_changes SET data = json_remove(data, '$.change')"],
])('makes somebody regular whose plan %s', async (_, records) => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-regular-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open(27, { data })
  const { info } = (
    await before.personnel.get('desktop/hr.Staff/info', { type: 1, staff_id: before.staff_id })
  ).data as { info: object }
  await before.done('Staff/modify', { ...info, method: 2, employee_status: PROBATION })
  await before.becomeRegular('2026-03-20')
  // In both cases the standings get the old name. They differ in the record of the plan, which has
  // the old name too or has lost its change altogether and must get it back.
  before.house.service.db.exec(`${asBefore('standings', 'change', '$')}; ${records};
    UPDATE schema_steps SET seen = 6 WHERE module = 'planned changes'`)
  before.house.close()

  const { house, about, to, changes, done } = open(27, { data })
  to('2026-03-19')
  expect(about().staff_status).toBe(PROBATION)
  // It comes on the day that his file says by then.
  const later = { staff_id: [before.staff_id], expect_to_formal_time: '2026-03-23' }
  // Moves the day in his file from the 20th to the 23rd. The plan must follow, and the list has to
  // show one record with the new day rather than two.
  await house.as(5).get('desktop/hr.StaffTurnRegular/batchModifyToFormalDate', later)
  to('2026-03-23')
  expect(about().staff_status).toBe(REGULAR)
  expect(await changes()).toMatchObject([{ date: '2026-03-23', abnormalStatus: { title: '已生效' } }])
  await done('StaffDimission/handleDimission', {
    ...{ expect_dimission_date: '2026-03-23', dimission_reason: 241 },
    ...{ apply_date: '2026-03-23', salary_settlement_date: '2026-03-31' },
  })
  // He leaves on the very day on which he became regular, and must be kept as a regular employee.
  expect(house.departures.statusOf(about())).toBe(REGULAR)
  house.close()
})

it.each(['kept each plan by itself', 'was taken over from such a one'])(
  'leaves people where they were moved for good while they were lent out, in a state that %s',
  async (kind) => {
    const data = mkdtempSync(join(tmpdir(), 'velqa-loans-'))
    onTestFinished(() => rmSync(data, { recursive: true, force: true }))
    const { house, there, home, move, changes, to } = open(27, { data })
    // One is transferred for good in the middle of his loan, the other has such a transfer still
    // ahead. Both go to the department they are lent to, so the end of the loan must change
    // nothing for either.
    const [moved, staying] = [27, 26].map((ending) => house.as(ending).staff_id) as [number, number]
    to('2026-02-16')
    const place = { change_department: there }
    for (const staff_id of [moved, staying])
      await move(SECONDMENT, '2026-02-09', { staff_id, ...place, end_date: '2026-03-20' })
    await move(TRANSFER, '2026-02-16', place)
    await move(TRANSFER, '2026-03-16', { staff_id: staying, ...place })
    // In the order in which they were entered: the loan of the first, the loan of the second, the
    // transfer of the first, the transfer of the second.
    const [first, second, third, last] = (await changes()).map((one) => one.staff_abnormal_record_id).sort()
    const { db } = house.service
    if (kind.startsWith('kept')) {
      db.exec(`CREATE TABLE planned_changes (id INTEGER PRIMARY KEY, customer_id INTEGER, data TEXT);
        DROP TABLE standings; DELETE FROM due_jobs; UPDATE personnel_changes SET data = json_remove(data, '$.change');
        UPDATE schema_steps SET seen = 2 WHERE module = 'planned changes'`)
      const change = { depart_id: there }
      const done = { until: '', change, before: { depart_id: home }, led: 0, state: 'done', by: 1 }
      const from = '2026-02-09'
      // The first loan was ended early, on the day before the transfer. The last plan has an empty
      // change, since he was in that department already when it was made; its whole place is kept
      // beside it.
      for (const plan of [
        { ...done, cause: first, who: moved, date: from, until: '2026-02-15', state: 'over' },
        { ...done, cause: second, who: staying, date: from, until: '2026-03-20' },
        { ...done, cause: third, who: moved, date: '2026-02-16', place: change },
        {
          ...done,
          cause: last,
          who: staying,
          date: '2026-03-16',
          place: change,
          change: {},
          before: null,
          state: 'waiting',
        },
      ])
        db.prepare('INSERT INTO planned_changes (customer_id, data) VALUES (1001, ?)').run(
          JSON.stringify(plan),
        )
    } else
      db.exec(`UPDATE standings SET until = '2026-02-15' WHERE cause = ${first};
        UPDATE standings SET "change" = '{}' WHERE cause = ${last};
        INSERT INTO attendance_members SELECT staff_id, '2026-02-16', attendance_group_id, depart_id, '', ''
          FROM attendance_members WHERE staff_id = ${moved} AND from_date < '2026-02-09';
        UPDATE schema_steps SET seen = 4 WHERE module = 'planned changes'`)
    house.close()

    const after = open(27, { data })
    const { groups } = after.house.attendance
    // Checks 6 February before the loan and then four days from its start to the day after its
    // end. The group may change once, on 9 February, and not again when the transfer comes or the
    // loan is over.
    const places = (staff_id: number) =>
      ['2026-02-06', '2026-02-09', '2026-02-16', '2026-03-11', '2026-03-21'].map(
        (day) => groups.plans(after.about()).group(staff_id, day)!.attendance_group_name,
      )
    const expected = ['客服排班组', ...Array<string>(4).fill('总部考勤组')]
    expect([places(moved), places(staying)]).toEqual([expected, expected])
    after.to('2026-03-21')
    expect([moved, staying].map((staff_id) => after.people.staff(staff_id)!.depart_id)).toEqual([
      there,
      there,
    ])
    // He was in 研发中心 already when the transfer came, but merely on loan. The text must name his
    // own department as where he comes from.
    expect((await after.changes())[1]!.abnormal_details).toBe('调岗：客户服务部→研发中心（已生效）')
    after.house.close()
  },
)

type Company = ReturnType<typeof open>
/**
 * The transfer is a plan with a record, the way back is not. `ONLY_PLANS` deletes that entry by
 * its day, so 2 March must be the same in both.
 */
const putBackByHand = async ({ staff_id, home, there, move, done, to }: Company) => {
  await move(TRANSFER, '2026-02-02', { change_department: there })
  to('2026-03-02')
  await done('Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id: home })
}
/** The first version wrote down only what was planned. */
const ONLY_PLANS = `DELETE FROM standings WHERE cause = 0 AND "from" = '2026-03-02'; UPDATE schema_steps SET seen = 9`
/** Each remembered what it had changed. */
const EACH_PLAN = `CREATE TABLE planned_changes (id INTEGER PRIMARY KEY, customer_id INTEGER, data TEXT);
  INSERT INTO planned_changes (customer_id, data) SELECT customer_id, json_object('cause', id,
    'who', data ->> 'staff_id', 'date', data ->> 'date', 'until', data ->> 'end_date', 'change', data -> 'change',
    'before', json_object('depart_id', data ->> '$.was.depart_id'), 'led', 0, 'state', 'done', 'by', 1)
    FROM personnel_changes ORDER BY id;
  DROP TABLE standings; UPDATE schema_steps SET seen = 2`
// The third part is SQL whose last statement sets `seen` and has no condition. The test adds the
// module to it, so a new case must end in the same way. Without that, the steps of other modules
// would run again as well.
it.each<[string, (company: Company) => Promise<unknown>, string]>([
  ['was put back by hand after a move', putBackByHand, ONLY_PLANS],
  [
    'was put back by hand, and is to move on a day on which the service is off',
    async (company) => {
      await putBackByHand(company)
      const { depart_id } = company.people.staff(company.house.as(22).staff_id)!
      // The house is closed while this is still to come and opened when the day is over, so the
      // transfer has to be caught up with.
      await company.move(TRANSFER, '2026-03-10', { change_department: depart_id })
    },
    ONLY_PLANS,
  ],
  [
    'was put back by hand, and is lent out since then',
    async (company) => {
      await putBackByHand(company)
      const { depart_id } = company.people.staff(company.house.as(22).staff_id)!
      await company.move(SECONDMENT, '2026-03-09', { change_department: depart_id, end_date: '2026-03-10' })
      // Closed on the first day of the loan, which ends on the 10th. Afterwards he has to be back
      // where he was put by hand, not where the old transfer had sent him.
      company.to('2026-03-09')
    },
    EACH_PLAN,
  ],
  [
    'was put back by hand, and has left',
    async (company) => {
      await putBackByHand(company)
      // The comparison takes him back later. That must bring him to the department he was put into
      // by hand.
      await company.resign({ expect_dimission_date: '2026-03-04' })
      company.to('2026-03-04')
    },
    ONLY_PLANS,
  ],
  [
    'was put back on probation by hand',
    async ({ people, personnel, staff_id, becomeRegular, done, to }) => {
      people.changeStaff(staff_id, { staff_status: PROBATION })
      await becomeRegular('2026-02-02')
      to('2026-03-02')
      const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
      // The day in his file is new as well. If the old plan counted again, he would be regular and
      // 2 February would stand there.
      const again = { employee_status: PROBATION, to_formal_time: '2026-06-02' }
      await done('Staff/modify', { ...(data as { info: object }).info, method: 2, ...again })
    },
    ONLY_PLANS,
  ],
  [
    'had another first day for a moment',
    ({ staff_id, home, move }) => move(TRANSFER, '2026-02-02', { staff_id, change_department: home }),
    `INSERT INTO standings (customer_id, about, "from", until, "change", cause)
       SELECT customer_id, about, '2026-04-02', '', '{"depart_id":1}', 0 FROM standings LIMIT 1;
     UPDATE schema_steps SET seen = 9`,
  ],
  [
    'got another post, left and came back elsewhere',
    async ({ people, about, there, move, resign, done, to }) => {
      // Sent as a transfer, because the kind in the form comes after the first argument and
      // replaces it. He then starts anew in another department, where the post from his earlier
      // time must not follow him.
      await move(PROMOTION, '2026-02-02', { abnormal_type: TRANSFER, change_post: people.post(1001, '顾问') })
      await resign({ expect_dimission_date: '2026-02-09' })
      to('2026-03-02')
      const { real_name, mobile } = about()
      const again = { employee_status1: PROBATION, entry_time: '2026-03-02', depart_id: there }
      await done('StaffDimission/backToJob', { real_name, mobile, ...again })
    },
    'UPDATE schema_steps SET seen = 4',
  ],
  [
    'was moved before a loan began',
    async ({ there, house, people, move, to }) => {
      const { depart_id } = people.staff(house.as(22).staff_id)!
      await move(SECONDMENT, '2026-02-09', { change_department: depart_id, end_date: '2026-02-10' })
      // Entered after the loan but for a day before it. When the loan is over he belongs in the
      // department of this transfer, not in the one from which he was lent.
      await move(TRANSFER, '2026-02-03', { change_department: there })
      // Goes through the days one after the other, so that the move, the loan and the return each
      // take effect in turn.
      for (const day of ['2026-02-03', '2026-02-09', '2026-02-11']) to(day)
    },
    // The loan was taken over before the move.
    `INSERT OR REPLACE INTO attendance_members SELECT staff_id, '2026-02-11', attendance_group_id, depart_id, '', ''
       FROM attendance_members WHERE staff_id = (SELECT about FROM standings LIMIT 1) AND from_date < '2026-02-03';
     UPDATE schema_steps SET seen = 4`,
  ],
])('leaves who %s as he is when the service is updated', async (_, live, earlier) => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-update-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  // Both houses live through the same. One is left alone, the other is set back and updated, and
  // in the end they must not differ. This way no case has to spell out what is right.
  const [untouched, before] = [open(), open(27, { data })]
  for (const company of [untouched, before]) {
    company.to('2026-02-02')
    await live(company)
  }
  before.house.service.db.exec(`${earlier} WHERE module = 'planned changes'`)
  before.house.close()

  /** How he is once something else has been planned and taken back; who had left comes back. */
  const { staff_id } = before
  // Planning something and taking it back makes the service work out anew how he stands and write
  // it into his file. A wrong entry left by the update would come to light then, even if the file
  // looked right before.
  const later = async ({ house, people, personnel, move, done, changes, to }: Company) => {
    to('2026-03-11', '10:00')
    if (people.staff(staff_id)!.staff_status === LEFT)
      await done('StaffDimission/cancelDimission', { staff_id, employee_status: REGULAR })
    // Taken from his file as it is now, so that the promotion itself moves him nowhere.
    const { depart_id: change_department } = people.staff(staff_id)!
    await move(PROMOTION, '2026-06-01', {
      staff_id,
      change_department,
      change_post: people.post(1001, '客服主管'),
    })
    const [{ staff_abnormal_record_id } = {}] = await changes()
    await done('StaffAbnormalRecord/revoke', { staff_abnormal_record_id })
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
    const { depart_id, post_id, employee_status, to_formal_time } = (
      data as { info: Record<string, unknown> }
    ).info
    const plans = house.attendance.groups.plans(people.staff(staff_id)!)
    // One day after the loan of 9 and 10 February, today, and one after 2 April, on which the odd
    // entry in one of the cases would begin.
    const groups = ['2026-02-12', '2026-03-11', '2026-04-03'].map(
      (day) => plans.group(staff_id, day)?.attendance_group_name,
    )
    return { depart_id, post_id, employee_status, to_formal_time, groups }
  }
  // Opened for somebody else, so the helpers no longer stand for him by themselves. That is why
  // `later` names him in each form.
  const updated = open(26, { data })
  expect(await later(updated)).toEqual(await later(untouched))
  updated.house.close()
})
