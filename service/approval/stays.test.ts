import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

const DAY = '2026-03-20'
const remarks = '家中有事'

/** 萧逸辰 works on shifts, his leader is 冯建国. */
function open() {
  const house = openTestHouse()
  const [personnel, boss, leader, him] = [house.as(5), house.as(1), house.as(25), house.as(27)]
  const { staff_id } = him
  const approval = (name: string) => `desktop/approval.StaffApproval/${name}`
  const done = async (name: string, form: object) =>
    expect(await personnel.post(`desktop/hr.${name}`, { staff_id, ...form })).toMatchObject({ code: 200 })
  const annual = house.leaves.kinds(1001).find((one) => one.vacation_name === '年假')!
  const content = ({ notice_data }: (typeof him.pushed)[number]) =>
    (notice_data as { content?: string } | undefined)?.content ?? ''
  return {
    ...{ house, staff_id, done, annual },
    async granted(name: string, form: object) {
      const { data, msg } = await him.post(approval(name), { remarks, ...form })
      if (!data) throw new Error(msg)
      const { staff_approval_id } = data as { staff_approval_id: number }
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
  const more = { type: annual.vacation_setting_id, out_addrs: '苏州', tool: '高铁', calculate: 1 }
  const id = await granted(name, { ...more, ...form })
  const before = left()
  heard()

  // His head and he hear of a departure otherwise, and nothing of one that is given up or moved.
  await goes(DAY)
  await done('StaffDimission/giveUpDimission', { employee_status: 53 })
  await goes('2026-03-19')
  await done('StaffDimission/giveUpDimission', { employee_status: 53 })
  await goes(DAY)
  expect([status(id), heard()]).toEqual([330, [[], []]])

  house.to(DAY)
  expect([status(id), heard()]).toEqual([332, [[`萧逸辰已离职，您的${kind}申请已自动撤销`], []]])

  await done('StaffDimission/cancelDimission', { employee_status: 53 })
  expect([status(id), heard()]).toEqual([330, [[`您的${kind}申请已通过`], []]])
  expect(left()).toBe(before)
  expect(house.whereabouts.between(staff_id, '2026-03-23', '2026-03-23')).toHaveLength(1)
})

it('grants again what is before the day on which somebody turns out to have left', async () => {
  const { house, staff_id, granted, goes, done, status } = open()
  const out = (day: string) =>
    granted('sendOutApproval', { start_time: `${day} 16:00`, end_time: `${day} 18:00` })
  const ids = [await out('2026-03-17'), await out('2026-03-19'), await out('2026-03-24')]
  await goes('2026-03-18')
  house.to('2026-03-24')
  expect(ids.map(status)).toEqual([330, 332, 332])
  const { info } = (await house.as(5).get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  const left = (dimission_time: string) => done('Staff/modify', { ...info, method: 2, dimission_time })
  await left('2026-03-20')
  expect(ids.map(status)).toEqual([330, 330, 332])
  await left('2026-03-16')
  expect(ids.map(status)).toEqual([332, 332, 332])
  const place = { real_name: '萧逸辰', mobile: '13800000027', employee_status1: 52 }
  await done('StaffDimission/backToJob', { ...place, entry_time: '2026-03-24' })
  await goes('2026-03-24')
  await done('StaffDimission/cancelDimission', { employee_status: 52 })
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
    heard()
    await done('StaffDimission/cancelDimission', { employee_status: 53 })
  }
  // That his leader once refused to take it back is another matter.
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  await house.as(27).post(call('revoke'), { staff_approval_id: id, remarks })
  await house.as(25).post(call('approvalAction'), { staff_approval_id: id, type: 2 })
  await leavesAndStays('2026-03-18')
  expect([status(id), heard()]).toEqual([330, [['您的外出申请已通过'], []]])
  house.approvals.takeBack(house.as(27), id)
  await leavesAndStays('2026-03-20')
  expect([status(id), heard()]).toEqual([332, [[], []]])
})

it.each(['at once', 'late', 'deleted'])('says nothing of a roster to who leaves: %s', async (how) => {
  const { house, staff_id, annual, granted, goes, done, status, heard } = open()
  const leave = (start_time: string, end_time: string) =>
    granted('senAskForLeaveApproval', { type: annual.vacation_setting_id, start_time, end_time })
  const [across, after] = [await leave('2026-03-10', '2026-03-12'), await leave('2026-03-16', '2026-03-19')]
  heard()
  if (how === 'late') house.to('2026-03-18')
  if (how === 'deleted') await done('Staff/delete', { staff_id: [staff_id] })
  else await goes('2026-03-11')
  expect([across, after].map(status)).toEqual([330, 332])
  expect(heard()).toEqual([['萧逸辰已离职，您的请假申请已自动撤销'], []])
})
