/*
 * Puts together what `askFields` needs for the dialogs about leaving, staying after all and coming
 * back: how the record is loaded, which fields there are and what is sent. Where there is a
 * `load`, it stores lists or the whole reply in a ref made for that one call, and `fields` is a
 * function so that it can read them from there once they have come. The form's own record may be
 * only a part of the reply. The staff id isn't asked for but added on sending, and the `employee`
 * line, which is only shown, is left out.
 */
import type { Id } from '@bridge'
import { computed, shallowRef } from 'vue'
import { LAST_DAY } from '@/approval/open.ts'
import type { HrLists } from '@/core/api/records.ts'
import type { ServiceReply } from '@/core/http.ts'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { choice, date, isEmpty, own, radio, shown } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { mapReply } from '@/kit/form/record.ts'
import { askAbout } from '@/kit/people/whom.ts'
import type { EmployeeKnown } from '../EmployeeHead.vue'
import * as api from './api.ts'
import ContractEnds from './ContractEnds.vue'
import {
  type Confirmation,
  type HandleDimissionForm,
  reasonTypeOf,
  resignationFields,
} from './resignation.ts'
import type { Resigned } from './resigned.ts'
import { type BackToJobForm, reHireFields } from './re-hire.ts'

/** What is asked about people who leave, each in a dialog that answers once the service has taken it. */

/** Whom it is about, as a field that is only read. */
const whom = <R extends { employee?: undefined }>({ info }: { info?: EmployeeKnown } = {}) =>
  shown<R>('employee', '员工', {
    wide: true,
    // The text comes from `info` and not from the form's record, which holds no `employee`. Parts
    // that are missing are filtered out, so before anything is loaded the line is simply empty.
    show: () =>
      [
        info?.real_name,
        info?.employeeType && `员工性质：${info.employeeType.title}`,
        info?.employeeStatus && `员工状态：${info.employeeStatus.title}`,
      ]
        .filter(Boolean)
        .join('　'),
  })
/**
 * The payload type of a request function, so that the refs below follow the api without naming its
 * types again.
 */
type DataOf<T> = T extends (...args: never[]) => Promise<ServiceReply<infer D>> ? D : never

export function editResignation({ staff_id }: Resigned) {
  type Form = HandleDimissionForm & { employee?: undefined }
  const known = shallowRef<DataOf<typeof api.fetchEditDimissionForm>>()
  const options = computed(() => hrOptions(known.value))
  return askFields({
    title: '修改离职',
    keep: `resignation.${staff_id}`,
    onlyByButton: true,
    note: '请录入员工的离职信息，离职原因记录有助于企业分析与规避人才流失。',
    width: 650,
    columns: 2,
    // Runs against whatever `known` holds at the time: before the reply there is no employee to
    // show and `hrOptions` gets undefined.
    fields() {
      const { planned, applied, settled, reason, remarks } = resignationFields<Form>(staff_id, options.value)
      return [whom<Form>(known.value), planned, applied, settled, ...reason, remarks]
    },
    async load() {
      const reply = await api.fetchEditDimissionForm({ staff_id })
      // Turns a good reply into a 422 once approval has been started, so the form gets no record
      // to edit. Only a status that converts to 0 passes; one that is absent becomes NaN and is
      // refused as well. The code is checked first because the data is read only from a reply that
      // succeeded.
      if (reply.code === 200 && Number(reply.data.dimission_info.approval_status) !== 0)
        return { code: 422, msg: '该离职已发起审批，不能修改离职信息', data: {} }
      // The assignment keeps the whole reply for `fields` and the options, while only
      // `dimission_info` becomes the record.
      return mapReply(reply, (data) => (known.value = data).dimission_info)
    },
    // The kind of reason is worked out again from the reason that is sent, so the two agree even
    // if the field's `changed` never ran.
    send: ({ employee: _, ...values }: Form) =>
      api.editDimission({
        ...values,
        dimission_reason_type: reasonTypeOf(options.value.reasons('离职原因'), values.dimission_reason),
        staff_id,
      }),
    ok: '修改成功',
    button: '保存',
  })
}

/** Contracts that were to end with him still do when his day changes, also if its field was empty in between. */
function endWithHim(form: Confirmation, { dimission_time: before }: Confirmation) {
  // Say he goes on 2026-04-30 and one contract ends that day, another on 2026-12-31. Clearing his
  // day leaves both ends alone but notes 2026-04-30 as `last_day` on the first. Choosing
  // 2026-05-15 then moves the first there and drops the note, while the second never matched and
  // stays.
  const { contracts, dimission_time: now } = form
  form.contracts = (contracts || []).map((contract) => {
    const { contract_dimission_date: end, last_day } = contract
    const last = before || last_day
    // Without the check for undefined, a contract that has no end would match when no earlier day
    // is known, and would wrongly be given his new day.
    const isWithHim = last !== undefined && end === last
    return {
      ...contract,
      contract_dimission_date: isWithHim && now ? now : end,
      last_day: isWithHim && !now ? last : undefined,
    }
  })
}

const endsIn = ({ contracts }: Confirmation) =>
  contracts.map(({ contract_dimission_date: end }) => (isEmpty(end) ? '不解除' : end)).join('、')

/** The last word on when he goes, who takes over, and what becomes of his contracts. */
export function confirmResignation(staff_id: Id) {
  type Form = Confirmation & { employee?: undefined }
  const known = shallowRef<DataOf<typeof api.fetchConfirmDimissionForm>>()
  const options = computed(() => hrOptions(known.value))
  return askFields({
    title: '确认离职',
    keep: `resignation.last.${staff_id}`,
    onlyByButton: true,
    note: LAST_DAY,
    width: 980,
    columns: 3,
    // Until the reply is there the flags are undefined, and `Number` makes them NaN, which isn't
    // 1: the blacklist, the heir and the contracts stay away and appear only if the reply calls
    // for them.
    fields() {
      const { open_black_list, inherit_info, contract_info } = known.value ?? {}
      const { applied, settled, ends, reason, remarks, black, heir } = resignationFields<Form>(
        staff_id,
        options.value,
        {
          hasBlacklist: Number(open_black_list) === 1,
          inherited: inherit_info?.desc,
        },
      )
      return [
        whom<Form>(known.value),
        shown<Form>('expect_dimission_date', '计划离职日期'),
        date<Form>('dimission_time', '实际离职日期', { required: '请选择日期', changed: endWithHim }),
        ...[applied, settled, ...ends, ...reason],
        ...(Number(inherit_info?.can_inherit) === 1 ? [heir] : []),
        ...[black, remarks],
        ...(contract_info?.list.length
          ? [own(ContractEnds)<Form>('contracts', '离职后自动解除合同', { wide: true, show: endsIn })]
          : []),
      ]
    },
    load: async () =>
      mapReply(await api.fetchConfirmDimissionForm({ staff_id }), (data) => {
        const { dimission_info, info, contract_info } = (known.value = data)
        // The record is gathered from three parts of the reply. `contracts` falls back to an empty
        // list because `endsIn` maps over it without a check.
        return { ...dimission_info, is_black: info.is_black, contracts: contract_info?.list ?? [] }
      }),
    // The contracts travel as JSON text in `contract_dimission`, cut down to id and day, such as
    // [{"staff_contract_id":3,"contract_dimission_date":"2026-04-30"}]. So `last_day`, a note for
    // the form alone, doesn't reach the service.
    send: ({ employee: _, contracts, ...values }: Form) =>
      api.confirmDimission({
        ...values,
        staff_id,
        dimission_reason_type: reasonTypeOf(options.value.reasons('离职原因'), values.dimission_reason),
        contract_dimission: JSON.stringify(
          (contracts || []).map(({ staff_contract_id, contract_dimission_date }) => ({
            staff_contract_id,
            contract_dimission_date,
          })),
        ),
      }),
    ok: '确认成功',
  })
}

/** What becomes of the contracts of those who leave together. */
const CONTRACTS = [
  { value: 1, label: '离职当日自动解除合同' },
  { value: 2, label: '固定日期解除合同' },
  { value: 3, label: '无需解除合同' },
]
interface Departure {
  dimission_contract_type: Id
  cancel_contract_date: string
}
export function confirmResignations(people: readonly Resigned[]) {
  // The ids serve twice: joined, they make the key, so 7 and 9 give `resignations.7.9`; as an
  // array, they go out with the one request for everybody.
  const staff_id = people.map((one) => one.staff_id)
  return askFields({
    title: '批量离职',
    keep: `resignations.${staff_id.join('.')}`,
    onlyByButton: true,
    note: askAbout('执行操作后，员工将立即离职')(people),
    width: 550,
    fields: [
      radio<Departure>('dimission_contract_type', '离职后自动解除合同', CONTRACTS, { required: true }),
      date<Departure>('cancel_contract_date', '解除合同日期', {
        required: '请选择日期',
        // The day is asked for only with the fixed date; `Number` lets 2 count both as a number
        // and as text.
        when: ({ dimission_contract_type: type }) => Number(type) === 2,
      }),
    ],
    record: { dimission_contract_type: 1 },
    send: (departure: Departure) => api.batchConfirmDimission({ ...departure, staff_id }),
    ok: '批量离职成功',
  })
}

interface Staying {
  employee_status: Id
  employee?: undefined
}
/** As what somebody stays in the company after all. */
function stay(
  info: Resigned,
  load: () => Promise<ServiceReply<HrLists>>,
  send: (staying: Staying) => Promise<ServiceReply<unknown>>,
  texts: { title: string; note: string; ok: string; missing: string },
) {
  const statuses = shallowRef<HrLists>()
  // `missing` belongs to the status field and isn't an option of the dialog, so it is taken out
  // before the other texts are spread into it.
  const { missing, ...shownTexts } = texts
  return askFields({
    ...shownTexts,
    keep: `staying.${info.staff_id}`,
    width: 450,
    fields: () => [
      whom<Staying>({ info }),
      choice<Staying>('employee_status', '员工状态', hrOptions(statuses.value).dictionary('员工状态'), {
        required: missing,
      }),
    ],
    load: async () =>
      mapReply(await load(), (lists): Partial<Staying> => {
        statuses.value = lists
        // The record starts empty, so no status is chosen beforehand and the required field makes
        // the user pick one.
        return {}
      }),
    send,
  })
}
/**
 * The request for the form is handed over as it is, since `stay` calls it without arguments; the
 * staff id goes along only on sending.
 */
export const giveUpResignation = (row: Resigned) =>
  stay(
    row,
    api.fetchGiveUpDimissionForm,
    ({ employee_status }) => api.giveUpDimission({ employee_status, staff_id: row.staff_id }),
    {
      title: '放弃离职',
      note: '放弃离职后员工状态将恢复为在职员工',
      ok: '放弃离职成功',
      missing: '请先选择放弃离职状态',
    },
  )
/** What others have taken over comes back as far as they have left it as it was. */
const GIVEN_BACK =
  '已交接的部门、权限、待处理审批等将一并交还，离职时尚未审批完的申请将继续审批；交接后已处理或已另行安排的事项不会恢复'
/**
 * Unlike giving up, this form is fetched for one person, hence the wrapper that passes his id.
 */
export const cancelDeparture = (row: Resigned) =>
  stay(
    row,
    () => api.fetchCancelDimissionForm({ staff_id: row.staff_id }),
    ({ employee_status }) => api.cancelDimission({ employee_status, staff_id: row.staff_id }),
    {
      title: '撤销离职',
      note: `撤销离职后员工状态将恢复为在职员工；过去的人事异动记录不会修改，如需修改，请在人事异动记录中调整。${GIVEN_BACK}`,
      ok: '撤销离职成功',
      missing: '请选择员工状态',
    },
  )

/** He begins anew, with the number that he had. */
export function hireAgain({ staff_id }: Resigned) {
  const lists = shallowRef<HrLists>()
  // His old status is kept beside the form, whose own field is `employee_status1`. `load` sets it
  // and `send` puts it in after the form's values, so it is what the service gave, whatever the
  // form holds.
  let employee_status: Id
  return askFields({
    title: '重新入职',
    keep: `hiredAgain.${staff_id}`,
    onlyByButton: true,
    width: 650,
    columns: 2,
    fields: () => reHireFields(hrOptions(lists.value)),
    load: async () =>
      mapReply(await api.fetchBackToJobForm({ staff_id }), ({ info, ...others }) => {
        lists.value = others
        employee_status = info.employee_status
        return info
      }),
    send: (reHire: BackToJobForm) => api.backToJob({ ...reHire, employee_status, staff_id }),
    ok: '保存成功',
    // The label follows the switch for the registration invitation: 1 reads as sending it, 0 or
    // nothing as plain saving.
    button: ({ is_register }) => (Number(is_register) ? '发送邀请' : '保存'),
  })
}
