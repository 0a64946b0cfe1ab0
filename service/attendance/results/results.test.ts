/*
 * Checks how single days are read when circumstances change around them. One test has somebody
 * leave at a date ahead and compares the days before and after it has passed. The other writes a
 * state to disk, takes it back to an earlier form, and opens it again to see which days keep their
 * old reading.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openHouse } from '../../house.ts'
import { modules } from '../../modules.ts'
import { openTestHouse } from '../../testing.ts'
import { AttendanceType, scheduledDay } from '../groups/groups-plans.ts'
import { type ResultDay, Turn } from './results.ts'

it('says of somebody who is to leave that he has left on the days after, as it does later', async () => {
  const house = openTestHouse()
  const { staff_id } = house.as(4)
  // Staff are looked up anew on each call, since the departure changes their record.
  const days = () => {
    const staff = house.people.staff(staff_id)!
    return house.results
      .of(staff)(staff)
      .between('2026-03-12', '2026-03-15')
      .map(({ why, turn }) => [why, turn])
  }
  const ahead = '未到考勤日期'
  expect(days()).toEqual([ahead, ahead, ahead, ahead].map((why) => [why, Turn.none]))
  const { code } = await house.as(5).post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-14', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  expect(code).toBe(200)
  const gone = ['已离职', Turn.none]
  // Leaving on the 14th makes the 13th the last day; from the 14th on he is gone, though these
  // days are still ahead.
  expect(days()).toEqual([[ahead, Turn.none], [ahead, Turn.left], gone, gone])
  house.to('2026-03-16')
  // Once the days are over only the note about the future goes; the turns stay.
  expect(days()).toEqual([['', Turn.none], ['', Turn.left], gone, gone])
  house.close()
})

it('leaves the days of an earlier state as people have read them, and goes by the new halves from then on', async () => {
  // The state lies in a folder because a second service has to open what the first one wrote.
  const data = mkdtempSync(join(tmpdir(), 'velqa-days-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  // A service that opens a state asks what day it is.
  vi.useFakeTimers({ now: Date.parse('2026-03-11T10:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const before = openTestHouse({ data })
  const { groups, shifts, turns } = before.attendance
  const [free, planned] = [before.as(3), before.as(27)].map(({ staff_id }) => before.people.staff(staff_id)!)
  const { attendance_group_id: _, ...group } = groups.plans(free!).group(free!.staff_id, '2026-03-11')!
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1' }))
  // Free attendance on the five workdays, spread over the copied group so that it replaces the old
  // plan.
  const plan = { attendance_type: AttendanceType.free, attendance_value: { weekday } }
  groups.save(
    free!,
    { ...group, ...plan, join_attendance_depart: [] },
    { staff: [free!.staff_id], leftOut: [] },
  )
  const trip = { staff_id: free!.staff_id, kind: 'trip' } as const
  before.whereabouts.add(1, 1001, { ...trip, start_time: '2026-03-12 14:00', end_time: '2026-03-13 12:00' })

  const { shift_setting_id, values } = shifts.all(planned!).find((one) => one.shift_name === '早班')!
  // The parts last 3.5, 3 and 2 hours, 8.5 together. Half of that is 4.25, reached 45 minutes into
  // the second part, at 14:15. By the earlier reading the second half was just the last part, from
  // 18:00.
  const parts = [
    ['08:00', '11:30'],
    ['13:30', '16:30'],
    ['18:00', '20:00'],
  ].map(([work_time, closing_time]) => ({
    ...values[0]!,
    work_time: work_time!,
    closing_time: closing_time!,
  }))
  shifts.change(planned!, { shift_setting_id, values: parts })
  // One of these days lies before the state is opened again on the 20th, the other after it.
  for (const day of [19, 26]) turns.plan(planned!.staff_id, `2026-03-${day}`, scheduledDay(shift_setting_id))
  const annual = before.leaves.kinds(1001).find((kind) => kind.vacation_name === '年假')!
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  for (const day of ['2026-03-19', '2026-03-26']) {
    const form = { start_time: day, end_time: day, start_action: '2', end_action: '2', remarks: '休息' }
    const asked = { ...form, type: annual.vacation_setting_id }
    const { data: request } = await before.as(27).post(call('senAskForLeaveApproval'), asked)
    await before.as(25).post(call('approvalAction'), { ...(request as object), type: 1 })
  }
  // The afternoon was the last part, and whoever was away over midnight had nothing to do on either day.
  before.service.db.exec(
    `UPDATE absences SET start_time = substr(start_time, 1, 10) || ' 18:00' WHERE kind = 'leave'`,
  )
  before.to('2026-03-20')
  // Taking away the column and the record of its step lets that step run again on opening. The
  // range compares texts, so punches of the 12th and 13th go, while those of the 14th, which have
  // a time behind the date, stay.
  before.service.db.exec(`
    DELETE FROM clockings WHERE staff_id = ${free!.staff_id} AND time BETWEEN '2026-03-12' AND '2026-03-14';
    ALTER TABLE absences DROP COLUMN settled_until;
    DELETE FROM schema_steps WHERE module = 'settled absences';
    UPDATE schema_steps SET seen = 5 WHERE module = 'attendance rounds'`)
  // Closed first, as the next service opens the same folder.
  before.close()

  vi.setSystemTime(Date.parse('2026-03-20T08:00'))
  const house = openHouse({ data })
  modules.forEach((module) => module(house))
  // Only after opening does the clock move on to the 27th, so that the 26th is over too but wasn't
  // when the state was taken over.
  house.service.clock.set(Date.parse('2026-03-27T08:00'))
  house.jobs.catchUp()
  const read = (staff: typeof free, ...dates: string[]) =>
    dates.map((date) => {
      // Asking from a date to itself gives exactly one day.
      const [{ texts, away, attended }] = house.results.of(staff!)(staff!).between(date, date) as [ResultDay]
      return [texts.join('；'), away[0]!.days, attended]
    })
  expect(read(free, '2026-03-12', '2026-03-13')).toEqual([
    ['出差：14:00起', 1, 0],
    ['出差：至12:00', 0.5, 0],
  ])
  // The same request reads differently: the 19th keeps 18:00, the 26th begins at 14:15. Both
  // remain half a day away and half a day attended.
  expect(read(planned, '2026-03-19', '2026-03-26')).toEqual([
    ['请假：18:00 至 20:00', 0.5, 0.5],
    ['请假：14:15 至 20:00', 0.5, 0.5],
  ])
  house.close()
})
