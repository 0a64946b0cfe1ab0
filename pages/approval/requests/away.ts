/*
 * Builds the forms for going out and for a business trip from one shared definition. The type
 * given to `away` decides whether the trip's own fields take part and how a missing answer is
 * worded. `stretch` supplies the time fields, `endsOf` takes the two ends for the length, and
 * `byLength` makes the flow's input from it.
 */
import dayjs from 'dayjs'
import { notes, shown, text } from '@/kit/form/fields.ts'
import { sendOutApproval, senEvectionApproval } from '../api.ts'
import { mustHave } from '../form/must-have.ts'
import { requestForm, type RequestForm } from '../form/request-form.ts'
import { byLength, endsOf, type RequestedStretch, stretch } from '../form/stretch.ts'
import { ApprovalType } from '../kinds.ts'

interface Away extends RequestedStretch {
  /** When the form was begun. */
  self_time: string
  remarks: string
  out_addrs?: string
  tool?: string
}
const must = { required: true }

/** Some hours away from the company; a trip also has its places and the way there. */
function away(own: Pick<RequestForm<Away>, 'type' | 'name' | 'send'>) {
  const { type, name } = own
  const when = () => type === ApprovalType.businessTrip
  // A business trip says 出差事由不能为空 where going out says 请填写外出事由.
  const missing = (called: string) => (when() ? `${called}不能为空` : `请填写${called}`)
  return requestForm<Away>({
    ...own,
    defaults: () => ({ start_time: '', end_time: '', self_time: '', remarks: '' }),
    restore({ record }) {
      // Without a start time the form counts as newly begun and gets the present moment; a
      // restored record that has one keeps its `self_time`.
      if (!record.start_time) record.self_time = dayjs().format('YYYY-MM-DD HH:mm:ss')
    },
    fields: (filling) =>
      mustHave(
        filling,
        [
          text('out_addrs', '出差地点', { ...must, wide: true, placeholder: '如:上海、南京', when }),
          ...stretch<Away>(filling, name, {
            ...(when() ? { missing } : { endName: '外出结束时间' }),
          }),
          shown('self_time', '当前时间'),
          notes('remarks', `${name}事由`, must),
          notes('tool', '出差工具', { ...must, when }),
        ],
        missing,
      ),
    duration: ({ record }) => endsOf(record),
    flow: byLength,
    // No field fills `sen_addrs`, so it goes out empty, on a copy that leaves the record as it
    // was.
    payload: ({ record }) => ({ ...record, sen_addrs: '' }),
  })
}

export const goingOut = away({ type: ApprovalType.goingOut, name: '外出', send: sendOutApproval })
export const businessTrip = away({
  type: ApprovalType.businessTrip,
  name: '出差',
  send: senEvectionApproval,
})
