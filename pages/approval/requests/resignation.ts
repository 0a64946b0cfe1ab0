/*
 * Describes the request for somebody's leaving, filed for oneself or for another person. Choosing
 * the applicant fills in his mobile number and decides whose department and entry date are looked
 * up as answers.who. The reasons offered and the reason type that is sent both come from one
 * dictionary tree in the settings, read by reasonsOf.
 */
import type { Id } from '@bridge'
import { choice, date, notes, type Option, person, radio, shown } from '@/kit/form/fields.ts'
import { sendDimissionApproval, type StaffInfo } from '../api.ts'
import { type About, aboutMe, applicant, knownOf } from '../form/about.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { LAST_DAY } from '../last-day.ts'
import type { ApprovalFormSettings } from '../types.ts'

interface Resignation extends About {
  mobile: string
  expect_dimission_date: string
  dimission_reason: Id
  /** 1 puts him on the company's blacklist, 2 doesn't. */
  is_black: Id
  /** Who takes over what he was responsible for. */
  inherit_staff_id: Id
  transfer_name: string
  remarks: string
  /** Shown only. */
  depart_cn?: undefined
  /**
   * Typed undefined so that shown() has a key to name while the value itself comes from
   * answers.who and never from the record.
   */
  entry_time?: undefined
}

interface Reason {
  dictionary_id: number
  parent_id: number
  title: string
}
/** Of the reasons only those below the first one can be given. */
function reasonsOf({ dimission_reason_list }: ApprovalFormSettings) {
  const all = (dimission_reason_list ?? []) as Reason[]
  // The root is the first entry whose parent isn't in the list. With 10 under 3, and 11 and 12
  // under 10, the root is 10, the options are 11 and 12, and the type is 3.
  const root = all.find(({ parent_id }) => !all.some((one) => one.dictionary_id === parent_id))
  const options: Option[] = all
    .filter(({ parent_id }) => parent_id === root?.dictionary_id)
    .map(({ dictionary_id: value, title: label }) => ({ value, label }))
  // With an empty list there is no root, so there are no options and the type is 0.
  return { options, type: root?.parent_id ?? 0 }
}

export const resignation = requestForm<Resignation, { who: StaffInfo }>({
  type: ApprovalType.resignation,
  name: '离职',
  defaults: () => ({
    ...aboutMe(),
    mobile: '',
    expect_dimission_date: '',
    dimission_reason: '',
    is_black: 0,
    inherit_staff_id: '',
    transfer_name: '',
    remarks: '',
  }),
  // Requests are sent without names; the field finds them by the numbers.
  restore({ record }) {
    // The ids are compared as text, so 7 and '7' are the same person. Anybody else's name is
    // emptied, so that no wrong name stays beside his number.
    const { applicant, applicant_name } = aboutMe()
    record.applicant_name = String(record.applicant) === String(applicant) ? applicant_name : ''
  },
  asks: { who: knownOf(ApprovalType.resignation, ({ applicant }) => applicant) },
  fields(filling) {
    const { answers, settings, label } = filling
    const blacklist = label('is_black', '加入黑名单')
    return [
      applicant(filling, {
        title: '选离职人员',
        // The void keeps accept from returning the record: in a shift change, what accept returns
        // is the message that refuses a person.
        accept: ({ mobile }, record) => void Object.assign(record, { mobile }),
      }),
      shown('mobile', '手机号'),
      shown('depart_cn', '所在部门', { show: () => answers.who?.depart_cn ?? '' }),
      shown('entry_time', '入职日期', { show: () => answers.who?.entry_time ?? '' }),
      date('expect_dimission_date', '计划离职日期', { required: true, hint: () => LAST_DAY }),
      choice('dimission_reason', '离职原因', reasonsOf(settings).options, { required: true }),
      radio(
        'is_black',
        '离职黑名单',
        [
          { value: '1', label: blacklist },
          { value: '2', label: '不加入黑名单' },
        ],
        {
          required: `请选择${label('is_black', '是否加入黑名单')}`,
          // The switch may arrive as text, and '0' would be truthy without Number. A missing
          // switch becomes NaN and hides the question too.
          when: () => Boolean(Number(settings.open_black_list)),
        },
      ),
      person('inherit_staff_id', '离职转让人', {
        title: '选转让人员',
        named: 'transfer_name',
        hint: () => '选择人员审批通过后，排班、组织负责人、考勤负责人及审批权限会继承转移',
      }),
      notes('remarks', '备注'),
    ]
  },
  // The route and the leaders depend on who leaves, not on who fills in the request.
  flow: ({ record }) => ({ staff_id: record.applicant }),
  leaders: ({ record }) => ({ staff_id: record.applicant }),
  // Both names are taken out of what is sent, which is why restore has to deal with the
  // applicant's name again.
  payload({ record: { transfer_name: _heir, applicant_name: _name, ...record }, settings }) {
    return { ...record, dimission_reason_type: reasonsOf(settings).type }
  },
  send: sendDimissionApproval,
})
