import type { IconTable } from '../tints.ts'
import AddressBook from './AddressBook.ts'
import Approval from './Approval.ts'
import Dashboard from './Dashboard.ts'
import Hr from './Hr.ts'
import WorkAttendances from './WorkAttendances.ts'
import fileType from './fileType.ts'
import home from './home.ts'
import journal from './journal.ts'
import login from './login.ts'
import message from './message.ts'
import more from './more.ts'
import settingUp from './settingUp.ts'
import viewer from './viewer.ts'

/** Image folder to its table of name, icon and tint. A module that needs an image adds a row. */
export const tables: Readonly<Record<string, IconTable>> = {
  AddressBook,
  Approval,
  Dashboard,
  Hr,
  WorkAttendances,
  fileType,
  index: home,
  journal,
  login,
  message,
  more,
  settingUp,
  viewer,
}
