import { randomUUID } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type KeptState, keepState } from './damage.ts'
import { Approvals } from './approval/approvals.ts'
import { Whereabouts } from './attendance/whereabouts.ts'
import { type Attendance, openAttendance } from './attendance/attendance.ts'
import { Leaves } from './attendance/leaves/leaves.ts'
import { openTimeOff, type TimeOff } from './attendance/leaves/time-off.ts'
import { openResults, type Results } from './attendance/results/results.ts'
import { Service } from './frame.ts'
import { Jobs } from './ground/jobs.ts'
import { type Options, openOptions } from './ground/options.ts'
import { Notices } from './notices/notices.ts'
import { Departures } from './people/departures.ts'
import { People } from './people/directory.ts'
import { ClientNotice } from './people/records.ts'
import { seedPeople } from './people/seed.ts'
import { Sessions } from './people/sessions.ts'
import { SmsCodes } from './people/sms.ts'
import { openStandings, type Standings } from './people/standings.ts'
import { Badges } from './push/badges.ts'
import { PushChannel } from './push/channel.ts'
import { Files } from './storage/files.ts'
import { openTodos, type Todos } from './workbench/todos.ts'

/**
 * What every module of the service gets: a module is a function `chat(house)` that adds its calls,
 * listed in `modules.ts`. What others need of a module becomes a field here.
 */
export interface House {
  service: Service
  /** The file behind it all; without one everything is gone when the house closes. */
  state?: KeptState
  people: People
  standings: Standings
  departures: Departures
  sessions: Sessions
  sms: SmsCodes
  channel: PushChannel
  files: Files
  badges: Badges
  notices: Notices
  todos: Todos
  options: Options
  jobs: Jobs
  attendance: Attendance
  leaves: Leaves
  whereabouts: Whereabouts
  results: Results
  timeOff: TimeOff
  approvals: Approvals
  close(): void
}

export interface HouseOptions {
  /** Where the state is kept; without it everything is gone when the house closes. */
  data?: string
  /** How many people the first company starts with. */
  people?: number
  /** Whether tests may do what no screen does. */
  control?: boolean
  /** The code that every SMS carries, since none leaves this machine. */
  smsCode?: string
}

export function openHouse(options: HouseOptions = {}): House {
  const { data, control } = options
  if (data) mkdirSync(data, { recursive: true, mode: 0o700 })
  const state = data ? keepState(data, 'service.db') : undefined
  const service = new Service(state?.path, { control })
  try {
    return Object.assign(furnish(service, options), { state })
  } catch (error) {
    service.db.close()
    throw error
  }
}

function furnish(service: Service, { data, people: size, smsCode = '888888' }: HouseOptions): House {
  const folder = data ?? join(tmpdir(), `velqa-service-${randomUUID()}`)
  const people = new People(service)
  seedPeople(service, people, size)

  const sessions = new Sessions(service, people)
  const channel = new PushChannel()
  service.deliver = channel.deliver
  sessions.ends((session_id, why, request_client_id) =>
    channel.dismiss(
      session_id,
      // Whatever else a client is told of, it asks for its numbers, and learns then that the account is gone.
      { action: 'message_notice', notice_data: { type: ClientNotice[why], request_client_id } },
    ),
  )

  const jobs = new Jobs({ service, people })
  const standings = openStandings({ service, people })
  const departures = new Departures(people, service, standings)
  const attendance = openAttendance({ service, people, standings, departures })
  const whereabouts = new Whereabouts(service)
  const leaves = new Leaves(service, people, attendance)
  const results = openResults({ service, people, standings, departures, attendance, whereabouts })
  const house: Omit<House, 'approvals'> = {
    service,
    people,
    standings,
    departures,
    sessions,
    sms: new SmsCodes(service.clock, smsCode),
    channel,
    files: new Files(service, join(folder, 'files')),
    badges: new Badges(),
    notices: new Notices(service, people, jobs, departures),
    todos: openTodos({ service, people }),
    options: openOptions({ service, people }),
    jobs,
    attendance,
    leaves,
    whereabouts,
    results,
    timeOff: openTimeOff({ service, people, attendance, whereabouts, results, leaves }),
    close() {
      jobs.stop()
      service.news.stop()
      service.db.close()
      if (!data) rmSync(folder, { recursive: true, force: true })
    },
  }
  return Object.assign(house, { approvals: new Approvals(house) })
}
