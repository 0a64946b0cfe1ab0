import type { House } from '../../house.ts'
import { WHEREABOUTS } from '../whereabouts.ts'
import { dayBefore } from '../../ground/days.ts'
import type { Punch } from './slots.ts'

/** How somebody punched; the numbers are on the wire. */
export const ClockWay = { place: 1, machine: 2, face: 3 } as const

/** A punch as it was taken, or put in later for one that was forgotten. */
export interface ClockRecord extends Punch {
  staff_id: number
  /** The request by which it was put in, or 0. */
  staff_approval_id: number
  clock_way: number
  /** 1: nobody punched, the phone was played. */
  played: number
  machine_name: string
  clocking_address: string
  remarks: string
  take_picture: string
}

/** When people came and left. */
export function openClockings(
  { service, people }: Pick<House, 'service' | 'people'>,
  tell: (staff_id: number, first: string, last: string) => void,
) {
  const { db, news } = service
  service.steps('clockings', [
    `CREATE TABLE clockings (
       clocking_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL, time TEXT NOT NULL,
       staff_approval_id INTEGER NOT NULL DEFAULT 0, clock_way INTEGER NOT NULL DEFAULT 1,
       played INTEGER NOT NULL DEFAULT 0, machine_name TEXT NOT NULL DEFAULT '',
       clocking_address TEXT NOT NULL DEFAULT '', remarks TEXT NOT NULL DEFAULT '',
       take_picture TEXT NOT NULL DEFAULT '');
     CREATE INDEX clockings_of ON clockings (staff_id, time);
     CREATE INDEX clockings_by ON clockings (staff_approval_id) WHERE staff_approval_id > 0`,
    'CREATE INDEX clockings_at ON clockings (time)',
  ])
  const add = db.prepare<[Omit<ClockRecord, 'clocking_id'>]>(
    `INSERT INTO clockings (staff_id, time, staff_approval_id, clock_way, played, machine_name, clocking_address,
       remarks, take_picture)
     VALUES (@staff_id, @time, @staff_approval_id, @clock_way, @played, @machine_name, @clocking_address, @remarks,
       @take_picture)`,
  )
  const between = db.prepare<[number, string, string], ClockRecord>(
    'SELECT * FROM clockings WHERE staff_id = ? AND time >= ? AND time < ? ORDER BY time',
  )
  const first = db
    .prepare<[], string>(
      'SELECT substr(time, 1, 10) FROM clockings WHERE staff_approval_id = 0 ORDER BY time LIMIT 1',
    )
    .pluck()
  const remove = db.prepare<[number, string, string]>(
    'DELETE FROM clockings WHERE staff_id = ? AND time >= ? AND time < ?',
  )
  const forget = db.prepare<[number, string, string]>(
    'DELETE FROM clockings WHERE staff_id = ? AND time > ? AND time <= ? AND played = 1',
  )
  // Nobody's lists move with every single punch, only with what is put in or taken out later.
  function changed({ staff_id, time }: Pick<ClockRecord, 'staff_id' | 'time'>) {
    news.changed(people.staff(staff_id)!.customer_id, WHEREABOUTS)
    // After midnight it may belong to the day before.
    tell(staff_id, dayBefore(time), time.slice(0, 10))
  }
  type New = Pick<ClockRecord, 'staff_id' | 'time'> & Partial<ClockRecord>
  const complete = (punch: New) => ({
    staff_approval_id: 0,
    clock_way: ClockWay.place,
    played: 0,
    machine_name: '',
    clocking_address: '',
    remarks: '',
    take_picture: '',
    ...punch,
  })

  return {
    add(punch: New) {
      add.run(complete(punch))
      if (punch.staff_approval_id) changed(punch)
    },
    /** The day since which people punch; nothing before anybody has. What is put in later may lie before it. */
    since: () => first.get() ?? '',
    /** Somebody's from one moment until before another. */
    between: (staff_id: number, from: string, until: string) => between.all(staff_id, from, until),
    /** Whoever puts others in their place tells of it. */
    remove: (staff_id: number, from: string, until: string) => void remove.run(staff_id, from, until),
    /** Takes out what somebody's phone was played for after a moment, perhaps only until another. */
    forgetPlayed: (staff_id: number, after: string, until = '9999') =>
      void forget.run(staff_id, after, until),
    /** Somebody punches himself: what his phone was played for then counts no more. What needn't be punched stays. */
    replacePlayed(staff_id: number, from: string, until: string) {
      const { changes } = db
        .prepare(
          `DELETE FROM clockings WHERE staff_id = ? AND time >= ? AND time < ? AND played = 1 AND machine_name = ''`,
        )
        .run(staff_id, from, until)
      if (changes) changed({ staff_id, time: from })
    },
    /** What an approved request has put in. */
    takeBack: (staff_approval_id: number) =>
      db
        .prepare<[number], Pick<ClockRecord, 'staff_id' | 'time'>>(
          'DELETE FROM clockings WHERE staff_approval_id = ? AND staff_approval_id > 0 RETURNING staff_id, time',
        )
        .all(staff_approval_id)
        .forEach(changed),
  }
}
