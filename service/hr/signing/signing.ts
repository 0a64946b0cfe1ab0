import { randomBytes } from 'node:crypto'
import { nullish, record, string } from 'valibot'
import { type Member, Refusal, refuse } from '../../frame.ts'
import { printPdf } from '../../ground/print.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orDate, orNum, orText, text } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { ContractState, isOpenEnded, periodOf } from '../contracts/contract-days.ts'
import type { Contracts } from '../contracts/contracts.ts'
import { addDays } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import { contractPaper, markupOf, paperOf } from './signing-paper.ts'
import type { ContractTemplates } from './signing-templates.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** How far the signing of a contract is; the numbers are on the wire. */
export const Signing = {
  /** Personnel looks at it once more before the employee hears of it. */
  held: 0,
  waiting: 1,
  signed: 2,
  /** The company has put its seal below, and the document is being made. */
  sealed: 3,
  done: 4,
  failed: 5,
  sealFailed: 6,
  archiveFailed: 7,
  /** The employee has filled in his part, but hasn't signed yet. */
  filled: 8,
} as const
const isWaiting = (status: number) => status === Signing.waiting || status === Signing.filled

const DAYS_TO_SIGN = 15
/** A document that isn't there by then never comes. */
const PRINTED_WITHIN = 90_000

/**
 * Contracts that are signed online, from the moment they are sent until both sides have signed and the contract stands
 * among those of the employee:
 *
 *     const contract_sign_id = signing.start(me, template, { staff_id, doc_title, contract_start_time, … })
 *     signing.sign(signing.one(me, contract_sign_id), picture)
 *     signing.seal(me, [task])
 */
export function openSigning(
  house: House,
  {
    employees,
    contracts,
    templates,
  }: { employees: Employees; contracts: Contracts; templates: ContractTemplates },
) {
  const { service, people, options, files, jobs } = house
  const { clock } = service

  const store = records(house, 'signing_tasks', {
    id: 'contract_sign_id',
    fields: {
      staff_id: num,
      contract_no: must('请输入合同编号'),
      doc_title: must('请输入合同标题'),
      template_id: text,
      customer_contract_company_id: num,
      contract_start_time: orDate,
      contract_end_time: orDate,
      is_expiration_reminder: orNum(),
      is_disable_download: orNum(),
      initiator_auto_sign: orNum(),
      /** What stands in its blanks. */
      values: record(string(), string()),
      status: orNum(),
      /** Why it went no further. */
      reason: orText(),
      /** Stands in the employee's link; whoever knows it reads the contract. */
      secret: text,
      /** When he was last sent it, and until when he can sign. */
      sent_time: orText(),
      sign_time_end: orText(),
      /** The picture of his signature, and the days on which both sides signed. */
      sign: orText(),
      /** What he has read and signed; whatever changes about him later isn't in it. */
      paper: nullish(contractPaper, null),
      signed_date: orDate,
      sealed_date: orDate,
      /** Where the signed document lies. */
      document: orText(),
      admin_user_id: num,
    },
    by: [
      'staff_id',
      'contract_no',
      'template_id',
      'customer_contract_company_id',
      'status',
      'secret',
      'signed_date',
    ],
    employees: true,
    check({ contract_start_time: from, contract_end_time: to }) {
      if (!from) refuse('请选择日期')
      if (to && from >= to) refuse('合同开始日期不能大于截止日期')
    },
  })
  employees.keeps(store)
  type Task = ReturnType<typeof store.one>
  const change = ({ customer_id, contract_sign_id, admin_user_id }: Owned, changes: Partial<Task>) =>
    store.change({ customer_id, staff_id: admin_user_id }, { ...changes, contract_sign_id })

  const hasLeft = ({ staff_id }: Pick<Task, 'staff_id'>) => people.staff(staff_id)?.staff_status === LEFT
  /** Who has left signs nothing any more; if he comes back in time, he can. */
  const asItStands = <T extends Task>(task: T): T =>
    isWaiting(task.status) && hasLeft(task) ? { ...task, status: Signing.failed, reason: '员工已离职' } : task

  /** Tasks with the company that they belong to, also for those who come with a link alone. */
  type Owned = Task & { customer_id: number }
  const owned = (task: Task): Owned => ({
    ...asItStands(task),
    customer_id: people.staff(task.staff_id)!.customer_id,
  })
  const one = (me: Reader, contract_sign_id: number) => owned(store.one(me, contract_sign_id))
  const readerOf = ({ customer_id, admin_user_id }: Owned): Reader => ({
    customer_id,
    staff_id: admin_user_id,
  })
  /** Those of these people that are neither finished nor given up, the newest last. */
  const underWay = (me: Reader, staff_id: number[]) =>
    store
      .all(me, { staff_id })
      .map(asItStands)
      .filter(({ status }) => status !== Signing.done && status !== Signing.failed)
      .toReversed()
  const nameOf = ({ real_name, doc_title }: Task) => `${real_name}的《${doc_title}》`

  const companyOf = (me: Reader, id: number) => options.contractCompanies.find(me, id)?.company_name ?? ''

  interface Draft {
    contract_no: string
    doc_title: string
    staff_id: number
    contract_start_time: string
    contract_end_time: string
    values: Record<string, string>
  }
  type Template = ReturnType<ContractTemplates['find']>
  /** The contract as it reads: until it is signed, with what is known of both sides now. */
  const read = (me: Reader, template: Template, draft: Draft & Partial<Task>) =>
    draft.paper ??
    paperOf(template, {
      ...draft,
      company: companyOf(me, template.customer_contract_company_id),
      employee: employees.one(me, draft.staff_id),
    })
  /** The document as it stands, with what was signed so far. */
  async function print(me: Reader, template: Template, draft: Draft & Partial<Task>) {
    const { sign, signed_date: signed, sealed_date: sealed } = draft
    const paper = read(me, template, draft)
    const picture = sign && `data:image/png;base64,${(await files.read(sign)).toString('base64')}`
    return printPdf(draft.doc_title, markupOf(paper, { sign: picture, signed, sealed }))
  }

  /** What isn't signed in time has failed. */
  interface About {
    customer_id: number
    contract_sign_id: number
  }
  const aboutOf = ({ customer_id, contract_sign_id }: About): About => ({ customer_id, contract_sign_id })
  const find = ({ customer_id, contract_sign_id }: About) => {
    const task = store.find({ customer_id, staff_id: 0 }, contract_sign_id)
    return task && owned(task)
  }
  const deadline = jobs.later('signing deadline', (about: About) => {
    // Also for who has left, and may come back later.
    const task = store.find({ ...about, staff_id: 0 }, about.contract_sign_id)
    if (task && isWaiting(task.status))
      change({ ...task, ...about }, { status: Signing.failed, reason: '员工未在截止时间前签署' })
  })

  /** Who begins anew signs nothing that was meant for his former time here. */
  people.returns(({ staff_id, customer_id }) => {
    for (const task of store.all({ customer_id, staff_id: 0 }, { staff_id }))
      if (isWaiting(task.status) || task.status === Signing.held)
        change({ ...task, customer_id }, { status: Signing.failed, reason: '员工已离职' })
  })

  function checkPresent(task: Owned) {
    if (hasLeft(task)) refuse(`${nameOf(task)}不能再签署，该员工已离职`)
  }

  /** The employee gets his link by SMS, and has two weeks from now on. */
  function send(task: Owned, changes: Partial<Task> = {}) {
    checkPresent(task)
    const sign_time_end = `${addDays(clock.today(), DAYS_TO_SIGN)} 23:59:59`
    change(task, { status: Signing.waiting, sent_time: clock.stamp(), sign_time_end, ...changes })
    deadline.at(sign_time_end, aboutOf(task))
  }

  function start(
    me: Reader,
    { template_id, contract_type, customer_contract_company_id }: Template,
    draft: Draft & {
      is_expiration_reminder: number
      is_disable_download: number
      initiator_auto_sign: number
      is_check: number
    },
  ) {
    const { is_check, contract_end_time, ...told } = draft
    if (store.all(me, { contract_no: draft.contract_no }).length) refuse('该合同已发起，请勿重复发起')
    if (hasLeft(draft)) refuse('该员工已离职')
    if (!contract_end_time && !isOpenEnded(contract_type)) refuse('请选择合同截止日期')
    const { contract_sign_id } = store.add(me, {
      ...told,
      ...{ template_id, customer_contract_company_id },
      contract_end_time: isOpenEnded(contract_type) ? '' : contract_end_time,
      ...{ status: Signing.held, reason: '', secret: newSecret(), sent_time: '', sign_time_end: '' },
      ...{
        sign: '',
        paper: null,
        signed_date: '',
        sealed_date: '',
        document: '',
        admin_user_id: me.staff_id,
      },
    })
    if (!is_check) send(one(me, contract_sign_id))
    return contract_sign_id
  }

  /** Once more to those who haven't signed yet, for the first time to those who were held back. */
  function urge(tasks: Owned[]) {
    for (const task of tasks) {
      checkPresent(task)
      if (task.status === Signing.held) send(task)
      else if (isWaiting(task.status)) change(task, { sent_time: clock.stamp() })
      else refuse(`${nameOf(task)}无需员工签署，不能发送短信`)
    }
  }

  /** Begins anew; where both sides had signed, only the document is made again. */
  function startAgain(tasks: Owned[]) {
    for (const task of tasks) {
      if (task.status === Signing.archiveFailed) archive(task)
      else if (task.status === Signing.sealed || task.status === Signing.done)
        refuse(`${nameOf(task)}双方已签署，不能重新发起`)
      else send(task, { reason: '', secret: newSecret(), sign: '', paper: null, signed_date: '' })
    }
  }

  function seal(tasks: Owned[]) {
    for (const task of tasks) {
      if (task.status !== Signing.signed && task.status !== Signing.sealFailed)
        refuse(`${nameOf(task)}尚未由员工签署或已盖章`)
      archive(task, { sealed_date: clock.today() })
    }
  }

  function archive(task: Owned, changes: Partial<Task> = {}) {
    change(task, { ...changes, status: Signing.sealed, reason: '' })
    archiving.at(clock.stamp(), aboutOf(task))
  }
  /** Set once more until the document is there, so that it also comes after a restart. */
  const archiving = jobs.later('signed contract', printSoon, { within: PRINTED_WITHIN })
  function printSoon(about: About) {
    const task = find(about)
    if (task?.status !== Signing.sealed) return
    archiving.at(clock.stamp(clock.now() + PRINTED_WITHIN), about)
    service.afterCommit(() => void finish(task))
  }
  async function finish(task: Owned) {
    const me = readerOf(task)
    try {
      const template = templates.find(me, task.template_id)
      const paper = await print(me, template, task)
      service.transact(() => {
        // Somebody may have taken it back meanwhile.
        if (find(task)?.status !== Signing.sealed) return
        const { path } = files.keep('contracts', paper, 0)
        contracts.add(me, contractOf(task, template, path))
        employees.log.note(me, task.staff_id, `线上签订了合同${task.contract_no}`)
        change(task, { status: Signing.done, document: path })
      })
    } catch (error) {
      if (!service.db.open) return
      if (!(error instanceof Refusal)) console.error(`${task.contract_no} could not be archived:`, error)
      const reason = error instanceof Refusal ? error.msg : '合同文件生成失败'
      service.transact(() => find(task) && change(task, { status: Signing.archiveFailed, reason }))
    }
    archiving.drop(aboutOf(task))
  }
  const contractOf = (task: Owned, template: Template, path: string) => ({
    staff_id: task.staff_id,
    contract_no: task.contract_no,
    contract_type: template.contract_type,
    contract_period: periodOf({ start_date: task.contract_start_time, end_date: task.contract_end_time }),
    start_date: task.contract_start_time,
    end_date: task.contract_end_time,
    customer_contract_company_id: task.customer_contract_company_id,
    contract_signing_date: task.signed_date,
    is_expiration_reminder: task.is_expiration_reminder,
    contract_annex: [path],
    contract_create_type: 1,
    contract_sign_id: task.contract_sign_id,
    template_id: task.template_id,
    template_name: template.template_name,
  })

  /** A contract that stands already ends today; it stays among those of the employee. */
  function dropAll(me: Reader, tasks: Owned[]) {
    const ended = { contract_dimission_date: clock.today(), is_settled: 1 }
    for (const task of tasks) {
      deadline.drop(aboutOf(task))
      archiving.drop(aboutOf(task))
      const { contract_sign_id } = task
      for (const { staff_contract_id, contract_status } of contracts.store.all(me, { contract_sign_id }))
        if (contract_status !== ContractState.expired) contracts.change(me, { staff_contract_id, ...ended })
    }
    store.remove(me, { contract_sign_id: tasks.map(({ contract_sign_id }) => contract_sign_id) })
  }

  /** As whom the employees have proved themselves when they first signed. */
  const identities = records(house, 'signing_identities', {
    id: 'identity_id',
    fields: { staff_id: num, real_name: must('请填写姓名'), mobile: must('请填写手机号') },
    by: ['staff_id'],
  })
  service.steps('signing identities', [
    `UPDATE signing_identities SET data = json_set(data, '$.real_name', person_name(data ->> 'real_name'))
     WHERE data ->> 'real_name' <> person_name(data ->> 'real_name')`,
  ])

  /** Whether he has done so as who he is in his file now. */
  const isProven = (task: Owned) =>
    identities
      .all(readerOf(task), { staff_id: task.staff_id })
      .some(({ real_name, mobile }) => real_name === task.real_name && mobile === task.mobile)

  /** With what stands in it now. He has proved himself with the code that was sent to the number in his file. */
  function sign(task: Owned, picture: Buffer) {
    const me = readerOf(task)
    const { staff_id, real_name, mobile } = task
    if (!isProven(task)) {
      identities.clear(me, { staff_id })
      identities.add(me, { staff_id, real_name, mobile })
    }
    const file = { name: '签名.png', type: 'image/png', bytes: picture }
    const { path } = files.keep('contracts', file, 0)
    const { values } = task
    const paper = read(me, templates.find(me, task.template_id), task)
    change(task, { values, paper, status: Signing.signed, sign: path, signed_date: clock.today() })
    if (task.initiator_auto_sign) seal([find(task)!])
  }

  return {
    store,
    identities,
    one,
    owned,
    asItStands,
    underWay,
    change,
    read,
    start,
    urge,
    startAgain,
    seal,
    isProven,
    sign,
    dropAll,
    print,
  }
}
export type SigningTasks = ReturnType<typeof openSigning>
export type ContractSignTask = ReturnType<SigningTasks['one']>

const newSecret = () => randomBytes(12).toString('base64url')
