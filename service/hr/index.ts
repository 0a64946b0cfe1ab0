/*
 * Opens the parts of the personnel service one after another on the shared house and hands each
 * the stores that it works with. Parts whose result is kept in a constant serve later ones; the
 * others are called for their effect alone. Since everything passes as an argument, the order of
 * the calls follows from who needs whom: employees take the custom fields, pay takes the
 * employees, resignations take contracts and job changes, and signing takes the templates.
 */
import type { House } from '../house.ts'
import { applicants } from './applicants/applicants.ts'
import { openBackground } from './file/background.ts'
import { openCandidates } from './entry/candidates.ts'
import { openInductions } from './entry/inductions.ts'
import { openJobChanges } from './changes/job-changes.ts'
import { care } from './care/care.ts'
import { consent } from './consent.ts'
import { openContracts } from './contracts/contracts.ts'
import { contractDeals } from './contracts/contracts-deals.ts'
import { contractLists } from './contracts/contracts-lists.ts'
import { openCustomFields } from './registration/custom-fields.ts'
import { openDocuments } from './file/documents.ts'
import { openEmployment } from './file/employment.ts'
import { openEmployees } from './employees/employees.ts'
import { entry } from './entry/entry.ts'
import { entryRequest } from './entry/entry-request.ts'
import { staffFile } from './file/file.ts'
import { fileCompletion } from './file/completion.ts'
import { filePrint } from './file/file-print.ts'
import { openGrowth } from './file/growth.ts'
import { openGreetings } from './care/greetings.ts'
import { departed } from './leaving/departed.ts'
import { handover } from './leaving/handover.ts'
import { leaving } from './leaving/leaving.ts'
import { leavingLists } from './leaving/leaving-lists.ts'
import { moves } from './changes/moves.ts'
import { hrOptions } from './options.ts'
import { openPeopleKnown } from './employees/people-known.ts'
import { regularising } from './changes/regularising.ts'
import { registration } from './registration/registration.ts'
import { registrationByPhone } from './registration/registration-by-phone.ts'
import { openRegistrationForm } from './registration/registration-form.ts'
import { openResignations } from './leaving/resignations.ts'
import { roster } from './roster/roster.ts'
import { rosterImport } from './roster/roster-import.ts'
import { openPay } from './pay/index.ts'
import { openSettings } from './settings.ts'
import { openSigning } from './signing/signing.ts'
import { signingByPhone } from './signing/signing-by-phone.ts'
import { signingList } from './signing/signing-list.ts'
import { signingSends } from './signing/signing-sends.ts'
import { openContractTemplates } from './signing/signing-templates.ts'
import { rewards } from './file/rewards.ts'
import { taxes } from './file/tax.ts'
import { workHistory } from './file/work-history.ts'

/** Personnel files and what happens to people between their first and last day. */
export function hr(house: House) {
  const customFields = openCustomFields(house)
  const employees = openEmployees(house, customFields)
  const salaries = openPay(house, employees)
  applicants(house, employees)
  const settings = openSettings(house)
  const background = openBackground(house, employees)
  const documents = openDocuments(house, employees)
  const candidates = openCandidates(house, { employees, background })
  // Five earlier stores go in here, so this can't move above candidates, documents or pay.
  const inductions = openInductions(house, { candidates, employees, background, documents, salaries })
  const form = openRegistrationForm(house, { settings, customFields })
  hrOptions(house)
  consent(house)
  const known = openPeopleKnown(house, employees)
  const contracts = openContracts(house, employees)
  const jobChanges = openJobChanges(house, { employees, known, salaries })
  roster(house, { employees, candidates, jobChanges, customFields, settings })
  // Stands below contracts, job changes and known people because it is built from all three. The
  // import, regularising, leaving and its lists then share this one store.
  const resignations = openResignations(house, { employees, contracts, jobChanges, known })
  rosterImport(house, { employees, background, contracts, customFields, resignations })
  moves(house, { employees, known, jobChanges, settings })
  regularising(house, { employees, known, jobChanges, resignations, settings })
  leaving(house, { employees, known, resignations, settings })
  leavingLists(house, { employees, resignations })
  departed(house, { employees, candidates, inductions, resignations })
  handover(house, { employees, resignations })
  contractLists(house, { employees, contracts, jobChanges, resignations, known })
  contractDeals(house, { employees, contracts, known })
  // Employment, growth, rewards, work history and taxes are opened inside this argument because
  // nothing else here takes them. Opening them has effects of its own, such as registering the
  // work history calls, so dropping an entry would drop those calls too.
  staffFile(house, {
    employees,
    customFields,
    background,
    contracts,
    documents,
    employment: openEmployment(house, employees),
    growth: openGrowth({
      rewards: rewards(house, employees),
      history: workHistory(house, employees),
      moves: jobChanges.of,
      // Growth gets functions instead of the whole store: this one fetches the finished departures
      // of one person on behalf of whoever asks.
      left: (me, staff_id) => resignations.store.all(me, { staff_id, state: 'left' }),
      // The id has to be that of a known employee, since `!` checks nothing when the program runs.
      statusOf: (staff_id) => house.departures.statusOf(house.people.staff(staff_id)!),
    }),
    taxes: taxes(house, employees),
    salaries,
  })
  care(house, { employees, known, greetings: openGreetings(house) })
  filePrint(house, { employees, background, documents })
  fileCompletion(house, { employees, background, documents, form })
  // The result goes straight into `entry` on the next line, so the two stay in this order.
  const request = entryRequest(house, { employees, candidates, inductions, known })
  entry(house, { employees, candidates, inductions, request, settings })
  registration(house, { candidates, customFields, documents })
  registrationByPhone(house, { candidates, customFields, documents, form, settings })
  const templates = openContractTemplates(house, { employees, known, salaries })
  // The list, the sends and the calls by phone below work on this one instance.
  const signing = openSigning(house, { employees, contracts, templates })
  signingList(house, { employees, contracts, templates, signing })
  signingSends(house, { employees, candidates, templates, signing })
  signingByPhone(house, { templates, signing })
  // Comes last, when the parts above have been opened and could register their stores with the
  // employees, as work history does through `keeps`.
  employees.forgetDeleted()
}
