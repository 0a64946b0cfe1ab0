/*
 * Carries the parts of an employee's file to and from the service. The parts of the main record
 * share two addresses and are told apart by the numbers `type` and `method`; rewards, work
 * periods, certificates, self-evaluation and contracts have addresses of their own. Three kinds of
 * call do more than pass their argument on: `modifyPart` reads before it writes, `saveRetirement`
 * asks before it writes, and contracts are turned into a form with their files. A `code` of 200 is
 * what counts as success here.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import { formOf, heldIn } from '@/kit/files/upload.ts'
import type { Archive } from '../print/archive.ts'
import type { Certificate, SelfEvaluation } from './abilities.ts'
import type { BackgroundLists } from './background.ts'
import type { CompanyFields, Definitions } from './company-fields.ts'
import type { Contact } from './contact.ts'
import { type Contract, WRITTEN } from './contract.ts'
import type { Employment, Retirement } from './employment.ts'
import type { Job } from './job.ts'
import type { Overview } from './overview.ts'
import type { TaxLists } from './income-tax.ts'
import type { PersonalDetails } from './person.ts'
import type { Reward, RewardCategory } from './rewards.ts'
import type { MonthlySalary, SalaryCard, SocialInsurance } from './wages.ts'
import type { Period } from './work-history.ts'

/** `type` names the part of the file, and decides what comes with it. */
export const fetchStaffInfo = <T = Overview>(query: { type: number; staff_id: Id }) =>
  httpGet<T>('/desktop/hr.Staff/info', query)
/** `method` names what is changed. */
export const modifyStaff = (body: { method: number; staff_id: Id; began?: object } | FormData) =>
  httpPost('/desktop/hr.Staff/modify', body)
/** The same for a part that is a list, to which it adds. */
export const addToStaff = (body: { method: number; staff_id: Id }) =>
  httpCreate('/desktop/hr.Staff/modify', body)
/** A part with fields of the company's own. All parts keep these in one text, so they go into the newest. */
export async function modifyPart(
  { began, ...body }: { method: number; staff_id: Id; began: object },
  own: CompanyFields,
) {
  // Type 1 is the job part, whose `info` carries that text, so it is fetched whichever part is
  // being changed. Writing from what was stored when the form opened would undo answers saved
  // since then.
  const newest = await fetchStaffInfo<JobReply>({ type: 1, staff_id: body.staff_id })
  // A failed read ends the change, and the caller gets that reply in place of one from
  // `modifyStaff`.
  if (newest.code !== 200) return newest
  const { custom } = newest.data.info
  // Both calls start from the same newest text. The first puts in the changed answers; the second,
  // as long as `began` holds the values the form opened with, changes none. The two texts then
  // differ only by what was changed here, and the `company_` keys are gone from both objects.
  return modifyStaff({ ...own.take(body, custom), began: own.take(began, custom) })
}
/**
 * `custom` comes twice: inside `info` it is the text with this person's answers, beside it the
 * definitions of the fields. `companyFields` needs both.
 */
export type JobReply = HrLists & {
  info: Job & Employment & Retirement & { custom: string }
  custom: Definitions
}
export interface ContactReply {
  /**
   * The answers lie one level deeper here than in `JobReply` and may be absent, which
   * `companyFields` reads as no answers yet.
   */
  info: Contact & { staffJob?: { custom: string } }
  custom?: Definitions
}
export type PersonReply = HrLists & {
  info: PersonalDetails & BackgroundLists & { staffJob?: { custom: string } }
  custom?: Definitions
}
export interface WagesReply {
  info: MonthlySalary & {
    staffBankCard: SalaryCard | null
    staffSocialSecurityAccount: SocialInsurance | null
    custom: string
  }
  custom: Definitions
}

export const fetchArchivesPrintInfo = (query: { staff_id: Id }) =>
  httpGet<Archive>('/desktop/hr.StaffCompleteArchives/getPrintInfo', query)

const checkIsRetire = (body: { staff_id: Id }) => httpPost('/desktop/hr.StaffJob/isRetire', body)
/** Whoever may not retire yet is shown as he was. */
export async function saveRetirement(retirement: Retirement, began: Retirement, staff_id: Id) {
  // Only a yes is checked first; 0, '0' and an empty answer go straight to saving.
  if (Number(retirement.is_retire)) {
    const answer = await checkIsRetire({ staff_id })
    // This changes the object that the caller passed in, so a form bound to it goes back to no.
    if (answer.code === 422) retirement.is_retire = 0
    // Anything but 200 ends here, 422 included, so nothing of the retirement is saved. The text
    // stands in only where the service sent no message.
    if (answer.code !== 200) return { ...answer, msg: answer.msg || '请先查询是否退休' }
  }
  return modifyStaff({ ...retirement, began, method: 3, staff_id })
}

export const fetchRewardPunishmentCategoryDic = () =>
  httpGet<{ category_list: RewardCategory[] }>('/desktop/hr.StaffRewardPunishment/categoryDic')
export const fetchStaffRewardPunishment = (query: { staff_id: Id }) =>
  httpGet<{ list: Reward[] }>('/desktop/hr.StaffRewardPunishment/staffRewardPunishment', query)
export const addStaffRewardPunishment = (body: Reward & { staff_id?: Id }) =>
  httpCreate('/desktop/hr.StaffRewardPunishment/add', body)
export const editStaffRewardPunishment = (body: Reward) =>
  httpPost('/desktop/hr.StaffRewardPunishment/edit', body)

export const fetchStaffJobWorkList = (query: { staff_id: Id }) =>
  httpGet<{ list: Period[] }>('/desktop/hr.StaffJobWork/workList', query)
export const addStaffJobWork = (body: Period) => httpCreate('/desktop/hr.StaffJobWork/add', body)
export const editStaffJobWork = (body: Period) => httpPost('/desktop/hr.StaffJobWork/edit', body)
export const deleteStaffJobWork = (body: { job_work_id: Id }) =>
  httpPost('/desktop/hr.StaffJobWork/delete', body)

export const fetchStaffContinueEducationList = (query: { staff_id: Id }) =>
  httpGet<{ list: Certificate[] }>('/desktop/hr.StaffContinueEducation/list', query)
export const addStaffContinueEducation = (body: Certificate & { staff_id: Id }) =>
  httpCreate('/desktop/hr.StaffContinueEducation/add', body)
export const editStaffContinueEducation = (body: Certificate) =>
  httpPost('/desktop/hr.StaffContinueEducation/edit', body)
/**
 * Sent as a GET with the id in the query, while `deleteStaffJobWork` posts its id.
 */
export const deleteStaffContinueEducation = (query: { continue_education_id: Id }) =>
  httpGet('/desktop/hr.StaffContinueEducation/delete', query)

/**
 * `info` can be null, so whoever fills a form from it needs a fallback.
 */
export const fetchStaffSelfEvaluationInfo = (query: { staff_id: Id }) =>
  httpGet<{ info: SelfEvaluation | null }>('/desktop/hr.StaffSelfEvaluation/info', query)
export const editStaffSelfEvaluation = (body: Partial<SelfEvaluation> & { staff_id: Id }) =>
  httpPost('/desktop/hr.StaffSelfEvaluation/edit', body)

export const fetchStaffContractAddForm = () => httpGet<HrLists>('/desktop/hr.StaffContract/add')
/** Files that are there already travel by where they lie, new ones as they are. */
const written = ({ contract_annex: files, staff_id, ...contract }: Contract & { staff_id: Id }) =>
  formOf(
    {
      staff_id,
      ...Object.fromEntries(WRITTEN.map((name) => [name, contract[name]])),
      contract_annex: files.flatMap(({ file_path }) => file_path ?? []).join(','),
    },
    { contract_annex: heldIn(files) },
  )
/**
 * In `written`, the paths of files that have one are joined with commas, two of them giving 'a,b';
 * a file without a path adds nothing to that text and can travel only through `heldIn`.
 */
export const addStaffContract = (contract: Contract & { staff_id: Id }) =>
  httpCreate('/desktop/hr.StaffContract/add', written(contract))
/** Of who has just begun: as far as it is known. */
export function addFirstContract(contract: Contract & { staff_id: Id }) {
  const form = written(contract)
  // Set on the finished form, because `written` copies only the names in `WRITTEN` and would drop
  // a `type` given with the contract.
  form.set('type', '1')
  return httpCreate('/desktop/hr.StaffContract/add', form)
}
export const editStaffContract = (contract: Contract & { staff_id: Id }) =>
  httpPost('/desktop/hr.StaffContract/edit', written(contract))

export const fetchPaySubmittingPersonnelDropDown = () =>
  httpGet<TaxLists>('/desktop/customer.CustomerPaySubmittingPersonnel/dropDown')
export const setStaffPersonalTax = (body: { staff_id: Id; began: object }) =>
  httpPost('/desktop/customer.CustomerPaySubmittingPersonnel/setStaffPersonalTax', body)
