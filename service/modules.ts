import { approval, decisionsLeftBehind } from './approval/index.ts'
import { attendance } from './attendance/index.ts'
import { bulletins } from './bulletins/index.ts'
import { chat } from './chat/index.ts'
import { clockControl, turnOfDay } from './ground/clock.ts'
import { answeredCalls } from './ground/repeats.ts'
import type { House } from './house.ts'
import { hr } from './hr/index.ts'
import { journals } from './journals/index.ts'
import { notices } from './notices/index.ts'
import { companyPeople } from './people/index.ts'
import { questionnaires } from './questionnaires/index.ts'
import { uploads } from './storage/uploads.ts'
import { workbench } from './workbench/index.ts'

/**
 * Every module of the service, in the order in which they are set up. What one puts right in the state of an earlier
 * version, those before it hear of: where `hr` moves somebody, `attendance` counts his days anew.
 */
export const modules: ((house: House) => void)[] = [
  companyPeople,
  uploads,
  notices,
  chat,
  approval,
  attendance,
  hr,
  decisionsLeftBehind,
  bulletins,
  questionnaires,
  journals,
  workbench,
  turnOfDay,
  answeredCalls,
  clockControl,
]
