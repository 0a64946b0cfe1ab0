/*
 * Plays through what becomes of requests when people leave, stay after all, return or change
 * departments. Two set-ups serve the tests: one follows an employee's granted requests past his
 * last day, the other a colleague's open ones and whose turn it is to decide. Each test drives the
 * house through its posts, moves the clock where a date matters, and then reads status, turn,
 * balances and notices. The people are chosen by number, and the order of the steps is usually
 * what is tested.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { ApprovalStore } from './store.ts'

const DAY = '2026-03-20'
const remarks = '家中有事'

/** 萧逸辰 works on shifts, his leader is 冯建国. */
function open() {
  const house = openTestHouse()
  const [personnel, boss, leader, him] = [house.as(5), house.as(1), house.as(25), house.as(27)]
  const { staff_id } = him
  const approval = (name: string) => `desktop/approval.StaffApproval/${name}`
  // Expects success right here, so that a refused step of personnel fails at once and not as a
  // puzzling status later.
  const done = async (name: string, form: object) =>
    expect(await personnel.post(`desktop/hr.${name}`, { staff_id, ...form })).toMatchObject({ code: 200 })
  const annual = house.leaves.kinds(1001).find((one) => one.vacation_name === '年假')!
  // Not each message is a notice with content; the others count as an empty text, which the filter
  // for requests below then drops.
  const content = ({ notice_data }: (typeof him.pushed)[number]) =>
    (notice_data as { content?: string } | undefined)?.content ?? ''
  return {
    ...{ house, staff_id, done, annual },
    async granted(name: string, form: object) {
      const { data, msg } = await him.post(approval(name), { remarks, ...form })
      if (!data) throw new Error(msg)
      const { staff_approval_id } = data as { staff_approval_id: number }
      // Both are asked in turn, whatever the kind of request needs. Their answers aren't checked,
      // since a request may be granted after the first; the final status is what counts.
      for (const one of [leader, boss])
        await one.post(approval('approvalAction'), { staff_approval_id, type: 1 })
      expect(house.approvals.store.get(staff_approval_id)).toMatchObject({ approval_status: 330 })
      return staff_approval_id
    },
    goes: (expect_dimission_date: string) =>
      done('StaffDimission/handleDimission', {
        ...{ expect_dimission_date, dimission_reason: 241 },
        ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
      }),
    // 330 is granted and 332 is revoked, in this file's expectations.
    status: (id: number) => house.approvals.store.get(id)!.approval_status,
    left: () => house.leaves.balances.left(house.people.staff(staff_id)!, annual) / 8,
    /** What he and his leader have read since they were asked last. */
    heard: () =>
      [him, leader].map(({ pushed }) =>
        pushed
          .splice(0)
          .map(content)
          .filter((text) => text.includes('申请')),
      ),
  }
}

it.each([
  ['请假', 'senAskForLeaveApproval', { start_time: '2026-03-23', end_time: '2026-03-24' }],
  ['外出', 'sendOutApproval', { start_time: '2026-03-23 09:00', end_time: '2026-03-23 18:00' }],
  ['出差', 'senEvectionApproval', { start_time: '2026-03-23 09:00', end_time: '2026-03-24 18:00' }],
  ['加班', 'senWorkovertimeApproval', { start_time: '2026-03-23 06:00', end_time: '2026-03-23 08:00' }],
])('ends %s after somebody’s last day once he has left, and no earlier', async (kind, name, form) => {
  const { house, staff_id, granted, goes, done, status, heard, left, annual } = open()
  // The fields that the four kinds need between them; each request is sent with all of these, and
  // its own form is spread last.
  const more = { type: annual.vacation_setting_id, out_addrs: '苏州', tool: '高铁', calculate: 1 }
  const id = await granted(name, { ...more, ...form })
  // Taken after the granting, so a leave is already deducted here.
  const before = left()
  // Reading empties the lists, so what was heard of the granting doesn't show up in the checks
  // below.
  heard()

  // His head and he hear of a departure otherwise, and nothing of one that is given up or moved.
  await goes(DAY)
  await done('StaffDimission/giveUpDimission', { employee_status: 53 })
  await goes('2026-03-19')
  await done('StaffDimission/giveUpDimission', { employee_status: 53 })
  await goes(DAY)
  // A departure that is still to come touches nothing, however often it is planned, given up or
  // moved.
  expect([status(id), heard()]).toEqual([330, [[], []]])

  house.to(DAY)
  // On the last day itself the request, which lies after it, is revoked. He is told, and his
  // leader isn't.
  expect([status(id), heard()]).toEqual([332, [[`萧逸辰已离职，您的${kind}申请已自动撤销`], []]])

  await done('StaffDimission/cancelDimission', { employee_status: 53 })
  expect([status(id), heard()]).toEqual([330, [[`您的${kind}申请已通过`], []]])
  // Revoking gives leave back and granting again takes it once more; the balance must end where it
  // was.
  expect(left()).toBe(before)
  // Exactly one absence: none would mean that it wasn't restored, two that it was entered twice.
  expect(house.whereabouts.between(staff_id, '2026-03-23', '2026-03-23')).toHaveLength(1)
})

it('grants again what is before the day on which somebody turns out to have left', async () => {
  const { house, staff_id, granted, goes, done, status } = open()
  const out = (day: string) =>
    granted('sendOutApproval', { start_time: `${day} 16:00`, end_time: `${day} 18:00` })
  // One outing before the last day set next, and two after it.
  const ids = [await out('2026-03-17'), await out('2026-03-19'), await out('2026-03-24')]
  await goes('2026-03-18')
  house.to('2026-03-24')
  // The 17th lies before the last day of the 18th and stays granted; the 19th and the 24th don't.
  expect(ids.map(status)).toEqual([330, 332, 332])
  // Changing a record sends the whole of it, so it is read first and only the date of leaving is
  // replaced.
  const { info } = (await house.as(5).get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  const left = (dimission_time: string) => done('Staff/modify', { ...info, method: 2, dimission_time })
  await left('2026-03-20')
  // With the 20th as the last day, the outing of the 19th lies before it and is granted again;
  // that of the 24th stays revoked.
  expect(ids.map(status)).toEqual([330, 330, 332])
  await left('2026-03-16')
  // An earlier day works the other way and revokes even the outing of the 17th.
  expect(ids.map(status)).toEqual([332, 332, 332])
  const place = { real_name: '萧逸辰', mobile: '13800000027', employee_status1: 52 }
  await done('StaffDimission/backToJob', { ...place, entry_time: '2026-03-24' })
  await goes('2026-03-24')
  await done('StaffDimission/cancelDimission', { employee_status: 52 })
  // Coming back to a new job closes the old one: cancelling the later departure brings back
  // nothing from before.
  expect(ids.map(status)).toEqual([332, 332, 332])
})

it('grants once again, and not what he has taken back himself since', async () => {
  const { house, granted, goes, done, status, heard } = open()
  const id = await granted('sendOutApproval', {
    start_time: '2026-03-27 16:00',
    end_time: '2026-03-27 18:00',
  })
  const leavesAndStays = async (day: string) => {
    await goes(day)
    house.to(day)
    // Drops the news of the revoking, so the check afterwards sees just what staying has caused.
    heard()
    await done('StaffDimission/cancelDimission', { employee_status: 53 })
  }
  // That his leader once refused to take it back is another matter.
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  await house.as(27).post(call('revoke'), { staff_approval_id: id, remarks })
  // Type 2 refuses. The attempt to take the outing back fails, and it stays granted.
  await house.as(25).post(call('approvalAction'), { staff_approval_id: id, type: 2 })
  await leavesAndStays('2026-03-18')
  expect([status(id), heard()]).toEqual([330, [['您的外出申请已通过'], []]])
  // Now he takes it back successfully himself, before he leaves for the second time.
  house.approvals.takeBack(house.as(27), id)
  await leavesAndStays('2026-03-20')
  // It was revoked before he left and not because of it, so staying doesn't revive it or send a
  // word.
  expect([status(id), heard()]).toEqual([332, [[], []]])
})

it.each(['at once', 'late', 'deleted'])('says nothing of a roster to who leaves: %s', async (how) => {
  const { house, staff_id, annual, granted, goes, done, status, heard } = open()
  const leave = (start_time: string, end_time: string) =>
    granted('senAskForLeaveApproval', { type: annual.vacation_setting_id, start_time, end_time })
  // The first leave spans the last day of 11 March, the second begins after it.
  const [across, after] = [await leave('2026-03-10', '2026-03-12'), await leave('2026-03-16', '2026-03-19')]
  heard()
  // Here the departure is entered a week after the fact, when the second leave has already begun.
  if (how === 'late') house.to('2026-03-18')
  if (how === 'deleted') await done('Staff/delete', { staff_id: [staff_id] })
  else await goes('2026-03-11')
  // A leave that had begun by the last day stands; the later one is revoked, in each of the three
  // ways.
  expect([across, after].map(status)).toEqual([330, 332])
  // A single notice about requests, for the revoked leave, and none for his leader.
  expect(heard()).toEqual([['萧逸辰已离职，您的请假申请已自动撤销'], []])
})

/** 董晓燕 and what she has asked for, as those see it who decide. */
function openAsked() {
  const house = openTestHouse()
  const [boss, her] = [house.as(1), house.as(26)]
  // Maps the numbers that the tests use for people to their staff ids.
  const ids = Object.fromEntries([1, 2, 17, 25, 26, 27, 30].map((one) => [one, house.as(one).staff_id]))
  // The departments as they are at the start, named by somebody who belongs there; later moves
  // don't change this map.
  const departs = Object.fromEntries(
    [3, 17, 26].map((one) => [one, house.people.staff(house.as(one).staff_id)!.depart_id]),
  )
  const { store } = house.approvals
  const done = async (name: string, form: object) =>
    expect(await boss.post(`desktop/hr.${name}`, form)).toMatchObject({ code: 200 })
  const annual = house.leaves.kinds(1001).find((one) => one.vacation_name === '年假')!
  const ask = async (name: string, form: object, by = her) => {
    const { data, msg } = await by.post(`desktop/approval.StaffApproval/${name}`, { remarks, ...form })
    // A request refused while setting up stops the test with the house's own message.
    if (!data) throw new Error(msg)
    return (data as { staff_approval_id: number }).staff_approval_id
  }
  return {
    ...{ house, boss, her, ids, departs, done, ask, annual },
    goOut: (by = her) =>
      ask('sendOutApproval', { start_time: '2026-03-23 09:00', end_time: '2026-03-23 18:00' }, by),
    /** Five days, on which the head of the company decides as well. */
    leave: () =>
      ask('senAskForLeaveApproval', {
        ...{ type: annual.vacation_setting_id, start_time: '2026-04-13', end_time: '2026-04-17' },
      }),
    // Gives back just the code, and doesn't check it: some tests let people decide whose turn it
    // may not be.
    decide: async (by: number, staff_approval_id: number, type = 1) =>
      (await house.as(by).post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type }))
        .code,
    /** Whose turn it is, or how it has ended. */
    waitsFor(id: number) {
      // While the request is running (329) this gives the names of those whose place has status 1,
      // otherwise the final status. One comparison thus covers both "whose turn" and "how it
      // ended".
      const { approval_status, flow_id } = store.get(id)!
      const places = store.steps(flow_id).flatMap((step) => step.people)
      const names = places
        .filter(({ status }) => status === 1)
        .map(({ staff_id }) => house.people.staff(staff_id)!.real_name)
      return approval_status === 329 ? names.join() : approval_status
    },
    // The last day of 11 March takes effect at once in these tests, without moving the clock.
    goes: (ending: number, form = {}) =>
      done('StaffDimission/handleDimission', {
        ...{ staff_id: ids[ending], expect_dimission_date: '2026-03-11', dimission_reason: 241 },
        ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31', ...form },
      }),
    stays: (ending: number) =>
      done('StaffDimission/cancelDimission', { staff_id: ids[ending], employee_status: 53 }),
    moves: (ending: number, depart_id: number) =>
      done('StaffAbnormalRecord/handleAbnormal', {
        ...{ staff_id: ids[ending], abnormal_type: 81, date: '2026-03-11', change_department: depart_id },
      }),
  }
}

it('asks again what was still to be decided about who was dismissed by mistake, but not what she has taken back', async () => {
  const { house, her, ids, departs, ask, goOut, leave, decide, waitsFor, goes, stays, annual } = openAsked()
  const move = { applicant: ids[26], abnormal_type: 81, date: '2026-04-01', change_department: departs[3] }
  // Two requests of her own, a transfer that she asks for, and another transfer of hers that a
  // colleague has sent.
  const [out, off, moved, theirs] = [
    await goOut(),
    await leave(),
    await ask('sendAbnormalApproval', move),
    await ask('sendAbnormalApproval', { ...move, date: '2026-05-01', change_department: departs[17] }, house.as(27)), // prettier-ignore
  ]
  const dropped = await ask('sendOutApproval', {
    start_time: '2026-03-24 09:00',
    end_time: '2026-03-24 18:00',
  })
  const revoke = (staff_approval_id: number) =>
    her.post('desktop/approval.StaffApproval/revoke', { staff_approval_id, remarks })
  // Taken back before anybody decided, so it ends at once as 332.
  await revoke(dropped)
  // Whether to take back what was granted is asked as well.
  const granted = await ask('sendOutApproval', {
    start_time: '2026-03-25 09:00',
    end_time: '2026-03-25 18:00',
  })
  await decide(25, granted)
  // Taking back what was granted needs a decision of its own, so this request waits for her head a
  // second time.
  await revoke(granted)
  // The long leave has passed its first step and now waits for the owner.
  await decide(25, off)

  const all = [out, off, moved, theirs, dropped, granted]
  const before = all.map(waitsFor)
  expect(before).toEqual(['冯建国', '周明远', '冯建国', '冯建国', 332, '冯建国'])
  const balance = () => house.leaves.balances.left(house.people.staff(ids[26]!)!, annual)
  const left = balance()
  const records = async () =>
    ((await house.as(5).get('desktop/hr.StaffAbnormalRecord/list')).data as { data: object[] }).data
  const changes = await records()
  // Twice, because a second dismissal must find the same state as the first: nothing lost, doubled
  // or left over.
  for (const round of [1, 2]) {
    await goes(26)
    expect(all.map(waitsFor), `${round}`).toEqual([332, 332, 332, 332, 332, 332])
    // Cleared after she has gone, so what is heard below comes from her staying.
    house.as(25).pushed.length = 0
    her.pushed.length = 0
    await stays(26)
    // Each request resumes at the step where it stood, the leave with the owner, not at its
    // beginning. The one she had dropped stays at 332.
    expect(all.map(waitsFor), `${round}`).toEqual(before)
    // Open requests have taken effect nowhere yet, so neither the leave balance nor the list of
    // changes may differ.
    expect([balance(), await records()]).toEqual([left, changes])
    const heard = [25, 26].map((one) => JSON.stringify(house.as(one).pushed))
    for (const text of ['董晓燕的外出申请待审批', '董晓燕撤销外出的申请待审批'])
      expect(heard[0]).toContain(text)
    for (const text of ['您的外出申请已恢复审批', '您撤销外出的申请已恢复审批'])
      expect(heard[1]).toContain(text)
  }
  // The revived requests must still be decidable to the end. Whoever isn't asked gets a code that
  // nobody checks here.
  for (const id of [out, moved]) for (const by of [25, 2]) await decide(by, id)
  await decide(25, granted)
  // Agreeing to the last one agrees to take it back, hence 332 and not 330.
  expect([out, moved, granted].map(waitsFor)).toEqual([330, 330, 332])
  // The outing of the 23rd counts; the one of the 25th was taken back and mustn't appear.
  expect(house.whereabouts.between(ids[26]!, '2026-03-23', '2026-03-25')).toHaveLength(1)
})

it.each([
  ['she is back first', [26, 25], [25, 26]],
  ['he is back first', [26, 25], [26, 25]],
  ['he has left before her, and she is back first', [25, 26], [26, 25]],
  ['he has left before her, and is back first', [25, 26], [25, 26]],
])('asks her head again when both were dismissed by mistake: %s', async (_, gone, back) => {
  const { goOut, leave, waitsFor, goes, stays } = openAsked()
  const all = [await goOut(), await leave()]
  // The order matters: if her head goes first, her requests pass to somebody else before she
  // leaves herself.
  for (const one of gone) await goes(one)
  expect(all.map(waitsFor)).toEqual([332, 332])
  await stays(back[0]!)
  // If she is back first, her head is still gone and the owner is asked in his place. If he is
  // back first, she is still away and nothing is asked.
  expect(all.map(waitsFor)).toEqual(back[0] === 26 ? ['周明远', '周明远'] : [332, 332])
  await stays(back[1]!)
  // Whatever the order, the end is as if neither had left.
  expect(all.map(waitsFor)).toEqual(['冯建国', '冯建国'])
})

/**
 * Keys of the departments above: the one she starts in, and another.
 */
const [HOME, AWAY] = [26, 3]
/**
 * A number as the second entry is the department to move to. The third entry is who must be asked
 * right after that step.
 */
type Step = [who: number, what: number | 'goes' | 'stays', expected: string]
/**
 * Each course checks after every step, since a wrong turn could cancel out by the end. Take the
 * one where he moves, then she: her department has no head, so the owner is asked; in the new one
 * she gets its head; his return doesn't concern her there; her own return brings him back. If she
 * comes home before he does, the owner is asked again in the meantime.
 */
const COURSES: Record<string, Step[]> = {
  'she is moved, and back': [
    [26, AWAY, '林晓峰'],
    [26, HOME, '冯建国'],
  ],
  'her head is, and back': [
    [25, AWAY, '周明远'],
    [25, HOME, '冯建国'],
  ],
  'he, then she, and back': [
    [25, AWAY, '周明远'],
    [26, AWAY, '林晓峰'],
    [25, HOME, '林晓峰'],
    [26, HOME, '冯建国'],
  ],
  'she, then he, and back': [
    [26, AWAY, '林晓峰'],
    [25, AWAY, '林晓峰'],
    [26, HOME, '周明远'],
    [25, HOME, '冯建国'],
  ],
  'her next head is moved as well': [
    [26, AWAY, '林晓峰'],
    [2, 17, '周明远'],
    [2, AWAY, '林晓峰'],
  ],
  'she comes where nobody leads yet': [
    [2, 17, '冯建国'],
    [26, AWAY, '周明远'],
    [2, AWAY, '林晓峰'],
  ],
  'she is moved while her head is gone': [
    [25, 'goes', '袁立新'],
    [26, AWAY, '林晓峰'],
    [25, 'stays', '林晓峰'],
    [26, HOME, '冯建国'],
  ],
  'his heir goes as well, and is back first': [
    [25, 'goes', '袁立新'],
    [30, 'goes', '周明远'],
    [30, 'stays', '袁立新'],
    [25, 'stays', '冯建国'],
  ],
  'his heir goes as well, and is back last': [
    [25, 'goes', '袁立新'],
    [30, 'goes', '周明远'],
    [25, 'stays', '冯建国'],
    [30, 'stays', '冯建国'],
  ],
}
it.each(Object.entries(COURSES))('asks whoever leads somebody by now: %s', async (_, course) => {
  const { ids, departs, goOut, leave, waitsFor, moves, goes, stays, decide } = openAsked()
  const all = [await goOut(), await leave()]
  for (const [who, what, expected] of course) {
    // When her head leaves, a successor is named, which is why the work passes to that person and
    // not to the owner.
    if (what === 'stays') await stays(who)
    else if (what === 'goes') await goes(who, who === 25 ? { inherit_staff_id: ids[30] } : {})
    else await moves(who, departs[what]!)
    // The outing and the long leave begin with the same step, so both must follow the leader
    // alike.
    expect(all.map(waitsFor), `${who} ${what}`).toEqual([expected, expected])
  }
  // The courses end either with her old head or with the head of the other department, who then
  // has to be able to decide.
  const last = course.at(-1)![2] === '冯建国' ? 25 : 2
  expect([await decide(last, all[0]!), await decide(last, all[1]!)]).toEqual([200, 200])
  // One decision settles the outing, while the leave goes on to the owner.
  expect(all.map(waitsFor)).toEqual([330, '周明远'])
})

// Doubly nested because the outer array of each case is spread into arguments; the test gets the
// inner one as a list.
it.each([[[25, 26]], [[26, 25]]])('does so when both are moved at once, in the order %j', async (both) => {
  const { ids, departs, done, goOut, leave, waitsFor } = openAsked()
  const all = [await goOut(), await leave()]
  const staff_id = both.map((one) => ids[one])
  for (const [whereOf, expected] of [
    [AWAY, '林晓峰'],
    [HOME, '冯建国'],
  ] as const) {
    // Both move in one call. The result mustn't depend on who is handled first, or she would for a
    // moment be led by nobody or by the wrong person.
    await done('Staff/batchUpdateDepart', { staff_id, depart_id: departs[whereOf] })
    expect(all.map(waitsFor)).toEqual([expected, expected])
  }
})

it('still asks who decided for two once somebody else leads whom it is about', async () => {
  const { house, ids, departs, ask, annual, waitsFor, moves, decide } = openAsked()
  const [head, mate] = [house.as(25), house.as(27)]
  const days = { type: annual.vacation_setting_id, start_time: '2026-04-13', end_time: '2026-04-17' }
  const exchange = { applicant: ids[27], change_type: 2, change_staff_id: ids[26], change_date: '2026-03-24' }
  // The owner leads him, and decides on long leave; her head leads her colleague, too.
  const long = await ask('senAskForLeaveApproval', days, head)
  // An exchange of shifts concerns two people whom the same head leads, so his one place stands
  // for both.
  const both = await ask('sendChangeShift', { ...exchange, change_reason: remarks }, mate)
  // There, back and there again: the first step of his own leave must follow each move, not just
  // the first one.
  for (const depart of [AWAY, HOME, AWAY]) {
    await moves(25, departs[depart]!)
    expect(waitsFor(long)).toBe(depart === AWAY ? '林晓峰' : '周明远')
  }
  await decide(2, long)
  // The owner was asked as his leader for a while, but that was the first step; the second is
  // still his to decide.
  expect(waitsFor(long)).toBe('周明远')
  await decide(1, long)
  expect(waitsFor(long)).toBe(330)

  await moves(25, departs[HOME]!)
  await moves(27, departs[AWAY]!)
  // The colleague now has another head, but she is still led by hers, so he remains the one to
  // ask.
  expect(waitsFor(both)).toBe('冯建国')
})

it('leaves as it is what was decided, or handed on to a colleague, before somebody moves', async () => {
  const { house, ids, departs, goOut, leave, waitsFor, moves, decide } = openAsked()
  const [out, off, handed, own] = [await goOut(), await leave(), await goOut(), await goOut(house.as(27))]
  // The open place of her head in this request, which handing it on has to name.
  const place = house.approvals.turnOf({ staff_id: ids[25]! }, house.approvals.store.get(handed)!)!
  const hand = { ...place, new_staff_id: ids[30], change_remarks: '我在出差' }
  await house.as(25).post('desktop/approval.StaffApproval/transmitApprover', hand)
  await decide(25, off)
  await moves(25, departs[AWAY]!)
  // With her head moved, the outing had come to the owner, and he grants it while it is his turn.
  await decide(1, out)
  await moves(26, departs[AWAY]!)
  // Granted stays granted, the leave is past the leader's step, and what was handed on stays with
  // the colleague. The last one still follows its applicant's department, which has no head now.
  expect([out, off, handed, own].map(waitsFor)).toEqual([330, '周明远', '袁立新', '周明远'])
  await moves(25, departs[HOME]!)
  await moves(26, departs[HOME]!)
  // After both have moved back, just that last request changes; the other three were settled or
  // passed on by somebody's own act.
  expect([out, off, handed, own].map(waitsFor)).toEqual([330, '周明远', '袁立新', '冯建国'])
})

it('goes on with requests of a state in which those who had moved were still decided on by their former heads', async () => {
  const { house, ids, departs, goOut, waitsFor, moves, goes, stays } = openAsked()
  const { service, approvals } = house
  const [left, handed, chosen] = [await goOut(), await goOut(), await goOut(house.as(27))]
  // Two requests are handed on by hand, one to somebody who stays and one to somebody who leaves
  // next.
  for (const [id, heir] of [
    [handed, 30],
    [chosen, 17],
  ] as const) {
    const place = approvals.turnOf({ staff_id: ids[25]! }, approvals.store.get(id)!)!
    const hand = { ...place, new_staff_id: ids[heir], change_remarks: '工作交接给你' }
    await house.as(25).post('desktop/approval.StaffApproval/transmitApprover', hand)
  }
  await goes(17)
  const away = await goOut(house.as(27))
  await moves(25, departs[AWAY]!)
  // Puts the tables back into an earlier state: the column and the index go, the count of steps
  // for this module drops by one, and she changes departments directly in the table. No post runs
  // for that move, so her request still waits for her former head.
  service.db.exec(`ALTER TABLE approval_places DROP COLUMN passed_on; DROP INDEX approvals_unasked;
    UPDATE approval_places SET approved_by = 1;
    UPDATE staff SET depart_id = ${departs[AWAY]} WHERE staff_id = ${ids[26]};
    UPDATE schema_steps SET seen = seen - 1 WHERE module = 'approvals'`)
  // Making a store anew runs the schema step that was just set back; without it, settling would
  // lack the dropped column.
  new ApprovalStore(service)
  approvals.store.allRunning().forEach(approvals.succession.settle)
  // The first request catches up with her new head, and the one handed on stays where it is.
  expect([left, handed, away].map(waitsFor)).toEqual(['林晓峰', '袁立新', '周明远'])
  await moves(25, departs[HOME]!)
  // His return changes the request of the colleague who stayed in his department, but not hers, as
  // she is elsewhere by now.
  expect([left, handed, away].map(waitsFor)).toEqual(['林晓峰', '袁立新', '冯建国'])
  await stays(17)
  // The heir who had gone gets back what was handed to him by name.
  expect(waitsFor(chosen)).toBe('高若曦')
  service.db.exec(`UPDATE staff SET depart_id = ${departs[17]} WHERE staff_id = ${ids[27]}`)
  // The department was changed behind the house's back, so settling is called by hand here; it
  // looks up the present leader.
  approvals.succession.settle(away)
  expect(waitsFor(away)).toBe('高若曦')
})

it('asks again only what can still be asked for, and once all are back whom it concerns', async () => {
  const { house, ids, ask, waitsFor, goes, stays } = openAsked()
  const exchange = { applicant: ids[27], change_type: 2, change_staff_id: ids[26], change_date: '2026-03-24' }
  const both = await ask('sendChangeShift', { ...exchange, change_reason: remarks }, house.as(27))
  // She can't be asked to become regular while she already is, so she gets another status first.
  house.people.changeStaff(ids[26]!, { staff_status: 52 })
  const regular = { applicant: ids[26], to_formal_time: '2026-04-01', regular_salary: '9000' }
  const formal = await ask('sendFormalApproval', regular)
  for (const one of [26, 27]) await goes(one)
  // Personnel has her back as a regular employee.
  await stays(26)
  // The exchange needs both people and one is still away. The other request is pointless now,
  // since she came back as a regular employee.
  expect([both, formal].map(waitsFor)).toEqual([332, 332])
  await stays(27)
  // With the second person back, the exchange is asked again; the other stays revoked for good.
  expect([both, formal].map(waitsFor)).toEqual(['冯建国', 332])

  // Who begins anew asks anew.
  await goes(26)
  const { real_name, mobile, depart_id } = house.people.staff(ids[26]!)!
  const back = { staff_id: ids[26], real_name, mobile, depart_id, employee_status1: 52 }
  const again = await house
    .as(1)
    .post('desktop/hr.StaffDimission/backToJob', { ...back, entry_time: '2026-03-11' })
  expect(again.code).toBe(200)
  await goes(26)
  await stays(26)
  // Her new job began after the exchange was sent, so staying in it doesn't bring back a request
  // from the old one.
  expect(waitsFor(both)).toBe(332)
})
