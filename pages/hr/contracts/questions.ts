/*
 * Opens the dialogs that act on contracts: renewing, signing, ending, changing the type, entering
 * or editing one, changing who minds them, and settling one that ran out. Each function hands
 * `askFields` its fields and a `send` that passes the answers to the service. Where the choices
 * must be fetched first, `load` puts them into a `lists` ref that `fields` reads. Renewing,
 * signing and entering wait for `checkSigning` before anything is sent; editing and the rest go
 * straight to the service.
 */
import type { Id } from '@bridge'
import { shallowRef } from 'vue'
import type { HrLists } from '@/core/api/records.ts'
import type { ServiceReply } from '@/core/http.ts'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { choice, date, type Field, person, radio, shown, tree, yesNo } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { mapReply } from '@/kit/form/record.ts'
import { namesOf } from '@/kit/people/whom.ts'
import { type Contract, contractParts, inOrder, isOpenEnded } from '../file/contract.ts'
import { checkSigning } from '../signing/before-sending.ts'
import * as api from './api.ts'
import type { RecordsReply } from './api.ts'

/** What is asked about contracts, each in a dialog that answers once the service has taken it. */

/** How long a new contract is to be, and from when on. */
export interface Term {
  contract_type: number | ''
  /**
   * Empty for an open-ended contract, which has no period.
   */
  contract_period: Id
  start_date_type: Id
  start_date: string
}
/**
 * Choosing 1 brings up the field for the start date; with 2 no date is asked.
 */
const STARTS = [
  { value: 1, label: '按固定日期' },
  { value: 2, label: '按上份合同结束日期' },
]
/** Whom it is about, which the dialog covers. */
interface About {
  /**
   * Names for reading only. Each `send` leaves them out, so they don't reach the service.
   */
  people: string
}
const about = <R extends About>() => shown<R>('people', '员工')

interface Party {
  staff_id: Id
  real_name: string
}
interface Signed extends Party {
  staff_contract_id: number
}
const idsOf = (contracts: readonly Signed[]) => contracts.map((one) => one.staff_contract_id)

/**
 * The shared dialog for renewing and signing. The two differ in whose ids go along, which the
 * caller's `send` adds to the term.
 */
function askTerm(
  title: string,
  keep: string,
  parties: readonly Party[],
  send: (term: Term) => Promise<ServiceReply<unknown>>,
) {
  // Empty until `load` has run. It is made anew for each dialog, so two dialogs don't share their
  // choices.
  const lists = shallowRef<HrLists>()
  return askFields({
    title,
    keep,
    onlyByButton: true,
    width: 580,
    note: '选择合同期限和合同开始日期，系统将帮您自动计算合同结束时间',
    // A function and not a fixed list, because the choices aren't known before `lists` is filled.
    fields() {
      const { dictionary } = hrOptions(lists.value)
      return [
        about<Term & About>(),
        choice<Term & About>('contract_type', '合同类型', dictionary('合同类型'), {
          required: '请选择类型',
          // Clears a period that was picked before the type became open-ended; the field is
          // disabled from then on, so nobody could empty it by hand.
          changed: (term) => isOpenEnded(term) && Object.assign(term, { contract_period: '' }),
        }),
        choice<Term & About>('contract_period', '合同期限', dictionary('合同期限'), {
          disabled: isOpenEnded,
          // The period is needed for some types only, which a plain `required` couldn't express.
          check: (period, term) => (period || isOpenEnded(term) ? undefined : '请选择合同期限'),
        }),
        radio<Term & About>('start_date_type', '开始日期', STARTS),
        date<Term & About>('start_date', '合同开始时间', {
          required: '请选择日期',
          when: ({ start_date_type }) => Number(start_date_type) === 1,
        }),
      ]
    },
    // Does two things: it stores the choice lists for `fields` and returns the first answers.
    // Beginning with start type 1 means that the date is asked for at once.
    load: async () =>
      mapReply(await api.fetchBatchRenewSignContractForm(), (data): Partial<Term & About> => {
        lists.value = data
        return { people: namesOf(parties), start_date_type: 1 }
      }),
    // `people` is taken off here. If `checkSigning` rejects, `send` isn't reached and nothing is
    // changed.
    async send({ people: _, ...term }: Term & About) {
      await checkSigning(parties.map(({ staff_id }) => staff_id))
      return send(term)
    },
    ok: '续签合同成功',
  })
}
/**
 * Looks at the length alone: one contract gives 续签合同, three give 批量续签合同.
 */
const titled = (title: string, { length }: unknown[]) => (length > 1 ? `批量${title}` : title)
export function renewContracts(contracts: readonly Signed[]) {
  const staff_contract_id = idsOf(contracts)
  // Built from the ids, so contracts 12 and 15 give `contracts.renew.12.15` and another selection
  // has a key of its own. The same ids in another order make a different key.
  const keep = `contracts.renew.${staff_contract_id.join('.')}`
  return askTerm(titled('续签合同', staff_contract_id), keep, contracts, (term) =>
    api.batchRenewSignContract({ ...term, staff_contract_id }),
  )
}
/**
 * For people and not for contracts, so it sends staff ids and asks for no contract id.
 */
export function signContracts(people: readonly Party[]) {
  const staff_id = people.map((one) => one.staff_id)
  return askTerm('批量续签合同', `contracts.sign.${staff_id.join('.')}`, people, (term) =>
    api.batchSignContract({ ...term, staff_id }),
  )
}

interface End extends About {
  contract_dimission_date: string
}
export const endContracts = (contracts: readonly Signed[]) =>
  askFields({
    title: titled('解除合同', idsOf(contracts)),
    keep: `contracts.end.${idsOf(contracts).join('.')}`,
    width: 580,
    note: '此功能只修改合同记录状态，请先与员工解除合同，再进行此操作',
    fields: [about<End>(), date<End>('contract_dimission_date', '解除合同时间', { required: '请选择日期' })],
    record: { people: namesOf(contracts) },
    // Picks out the date by name, which leaves `people` behind, and adds the ids of the contracts.
    send: ({ contract_dimission_date }: End) =>
      api.batchDimissionContract({ contract_dimission_date, staff_contract_id: idsOf(contracts) }),
    ok: '解除合同成功',
  })

type Kind = About & Pick<Term, 'contract_type'>
/**
 * Uses the lists that the caller already has, so there is nothing to load and the fields can be a
 * fixed array.
 */
export const changeContractType = (contracts: readonly Signed[], lists: HrLists | undefined) =>
  askFields({
    title: '调整合同类型',
    keep: `contracts.type.${idsOf(contracts).join('.')}`,
    fields: [
      about<Kind>(),
      choice<Kind>('contract_type', '调整合同类型', hrOptions(lists).dictionary('合同类型'), {
        required: '请选择合同类型',
        placeholder: '请选择合同类型',
      }),
    ],
    record: { people: namesOf(contracts) },
    send: ({ contract_type }: Kind) =>
      api.batchChangeContractType({ staff_contract_id: idsOf(contracts), contract_type }),
    ok: '调整合同类型成功',
  })

/** One that was signed on paper, as far as it is known. */
type Paper = Contract & { staff_id: Id; depart_name: string }
/**
 * Loosens the shared contract fields for paper contracts, where much may be unknown. The end date
 * loses its `when`, so it stays in view and is merely disabled for an open-ended contract.
 * `wrongDays` is what is said when the dates are out of order.
 */
function paperFields(lists: HrLists | undefined, wrongDays: string): Field<Paper>[] {
  const parts = contractParts<Paper>(lists)
  return [
    { ...parts.number, required: false },
    { ...parts.type, required: '请选择类型', placeholder: '请选择类型' },
    parts.period,
    { ...parts.begin, required: false },
    { ...parts.end, required: false, when: undefined, disabled: isOpenEnded, check: inOrder(wrongDays) },
    parts.state,
    { ...parts.company, label: '合同公司', required: false, placeholder: '请选择合同公司' },
    parts.signed,
    parts.reminder,
    parts.remarks,
    parts.ended,
  ]
}
/** Enters a contract for somebody who is picked first. */
export function enterContract() {
  const lists = shallowRef<HrLists>()
  return askFields({
    title: '新增合同信息',
    keep: 'contract.new',
    onlyByButton: true,
    stays: true,
    width: 700,
    columns: 2,
    fields: () => [
      person<Paper>('staff_id', '选择员工', {
        title: '选择员工',
        placeholder: '请选择员工',
        named: 'depart_name',
        required: '员工姓名不能为空',
      }),
      ...paperFields(lists.value, '合同开始日期要小于合同结束日期'),
    ],
    load: async () =>
      mapReply(await api.fetchCreateContractForm(), (data): Partial<Paper> => {
        // Stores the choices and returns no answers, so the form starts blank.
        lists.value = data
        return {}
      }),
    // Checks the one person who was picked, which can't happen earlier because he is chosen in
    // this very form.
    async send(contract: Paper) {
      await checkSigning([contract.staff_id])
      return api.createContract(contract)
    },
    ok: '新增成功',
  })
}
export function askContract({ staff_contract_id, real_name }: Signed) {
  const lists = shallowRef<HrLists>()
  return askFields({
    title: `编辑${real_name}的合同信息`,
    keep: `contract.${staff_contract_id}`,
    width: 700,
    columns: 2,
    fields: () => paperFields(lists.value, '合同结束日期要大于合同开始日期'),
    // Splits the reply: `info` fills the form, and what remains is kept as the choice lists.
    load: async () =>
      mapReply(await api.fetchEditContractForm({ staff_contract_id }), ({ info, ...others }) => {
        lists.value = others
        return info as Partial<Paper>
      }),
    // The id comes after the spread, so it stays that of the contract the dialog was opened for,
    // whatever the form holds.
    send: (contract: Paper) => api.editContract({ ...contract, staff_contract_id }),
    ok: '编辑成功',
  })
}

interface Minder {
  depart_id: Id
  server_user_id: Id
}
/** Who minds the ends of contracts: of one that was signed online, or of all in a department. */
export function changeMinder(
  { server_user_list = [], ...lists }: Partial<RecordsReply>,
  one?: { contract_sign_id: Id; server_user_id: Id; real_name: string },
) {
  // The service names a minder by `admin_user_id`, and a choice needs `value` and `label`. `known`
  // looks an id up in this list and gives '' when it isn't there or is missing.
  const people = server_user_list.map(({ admin_user_id: value, name: label }) => ({ value, label }))
  /** Who can't any more isn't offered. */
  const known = (id?: Id | null) => people.find(({ value }) => String(value) === String(id))?.value ?? ''
  // Counts the lookups, so that a slow reply can't overwrite a later one. If department A is
  // picked (1) and then B (2), A's reply finds 1 against 2 and is dropped.
  let asked = 0
  async function findMinder(form: Minder) {
    // Counted before the check for an empty department, so clearing the field also makes a pending
    // reply stale.
    const mine = ++asked
    // Emptied at once, so the minder of the former department doesn't stand there while the new
    // one is looked up.
    form.server_user_id = ''
    if (!form.depart_id) return
    const { code, data } = await api.fetchWarningServer({ depart_id: form.depart_id })
    // A failed reply leaves the field empty, and so does a department without a minder, whose
    // `info` is null.
    if (mine === asked && code === 200) form.server_user_id = known(data.info?.server_user_id)
  }
  return askFields({
    title: one ? `切换${one.real_name}合同的负责人` : '切换负责人',
    keep: `contracts.minder.${one?.contract_sign_id ?? ''}`,
    width: 500,
    fields: [
      ...(one
        ? []
        : [
            tree<Minder>('depart_id', '部门', hrOptions(lists).departments, {
              required: true,
              // Not waited for: the form stays usable while the minder is looked up.
              changed: (form) => void findMinder(form),
            }),
          ]),
      choice<Minder>('server_user_id', '负责人', people, { required: '请先选择负责人' }),
    ],
    record: { server_user_id: known(one?.server_user_id) },
    // For a single contract there is no department field, so `depart_id` falls back to ''; for a
    // department it is `contract_sign_id` that is sent empty.
    send: ({ server_user_id, depart_id = '' }: Minder) =>
      api.changeWarningServer({ server_user_id, depart_id, contract_sign_id: one?.contract_sign_id ?? '' }),
    ok: '切换成功',
  })
}

interface Outcome {
  is_renew: Id
  is_delete: Id
}
/** What has become of one that ran out. */
export const settleContract = ({
  staff_contract_id,
  real_name,
}: {
  staff_contract_id: Id
  real_name: string
}) =>
  askFields({
    title: `处理${real_name}的合同`,
    keep: `contract.outcome.${staff_contract_id}`,
    width: 500,
    fields: [yesNo<Outcome>('is_renew', '已续签'), yesNo<Outcome>('is_delete', '作废')],
    // Sends both answers together with the contract's id, which isn't a field of the form.
    send: (outcome: Outcome) => api.processContract({ ...outcome, staff_contract_id }),
    ok: '处理成功',
  })
