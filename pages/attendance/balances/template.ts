/*
 * Asks for kinds of leave in a dialog, has the service make a workbook for them and saves it under
 * a fixed name.
 */
import type { Id } from '@bridge'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { saveMade } from '@/kit/files/save-reply.ts'
import { choices } from '@/kit/form/fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import { exportStaffVacationBalanceTypeData, fetchOpenBalanceVacationList } from './api.ts'

interface Chosen {
  vacation_setting_id: Id[]
}

/** The workbook in which balances are changed, for the kinds of leave that somebody chooses. */
export async function saveTemplate() {
  // The field reads this through a function, so it sees the list that load assigns later.
  let kinds: { value: Id; label: string }[] = []
  const made = await askFields({
    title: '下载模板',
    keep: 'balances.template',
    load: async () =>
      mapReply(await fetchOpenBalanceVacationList(), (list): Partial<Chosen> => {
        // The options are set on the side; the empty record returned leaves nothing chosen
        // beforehand.
        kinds = list.map((kind) => ({ value: kind.vacation_setting_id, label: kind.vacation_name }))
        return {}
      }),
    fields: [choices<Chosen>('vacation_setting_id', '假期类型', () => kinds, { required: '请选择假期类型' })],
    send: exportStaffVacationBalanceTypeData,
    button: '下载模板',
    width: 450,
  })
  // Without a result from the dialog nothing is saved.
  if (made) await saveMade(made.data, '假期余额修改模板')
}
