import { asking, openTestHouse, type TestPerson } from '../testing.ts'

export const path = (name: string) => `desktop/journal.Journal/${name}`
export interface Row {
  journal_id: number
  journal_setting_id: number
  name: string
  form: { key: string; name: string }[]
  [more: string]: unknown
}

/** A house in which the head of a department has a template for two of its people, by the week unless `rules` say more. */
export async function openJournals(rules: object = {}, house = openTestHouse({ control: true })) {
  const [head, chen, wang] = [house.as(2), house.as(3), house.as(4)]
  const ask = asking(path)
  const template = {
    name: '周报',
    sub_name: '每周一次',
    form: JSON.stringify([{ key: '', name: '成果', type: 2, required: 1 }]),
    written_by_staff_id: `${chen.staff_id},${wang.staff_id}`,
    type: 2,
    end_time_type: 1,
    end_time_day: 5,
    end_time: '18:00',
    recipient_staff_id: head.staff_id,
    is_multiple: 0,
    ...rules,
  }
  const { journal_setting_id } = await ask<Row>(head, 'Add', template)
  const { form } = await ask<Row>(chen, 'detail', { journal_setting_id }, 'get')
  const write = (who: TestPerson, text: string, more: object = {}, call = 'submit') =>
    who.post(path(call), {
      journal_setting_id,
      recipient_staff_id: head.staff_id,
      form: JSON.stringify(form.map((field) => ({ ...field, value: text }))),
      is_release: 1,
      ...more,
    })
  const got = async () =>
    (await ask<{ list: Row[] }>(head, 'journalList', { type: 1, recipient_type: 1 })).list
  async function noticesOf(who: TestPerson) {
    const notices = await who.get('desktop/staff.Message/journalHelper', { page: 1 })
    return (notices.data as { list: { data: Row[] } }).list.data
  }
  /** The templates on which somebody has been asked to write, with 1 where he has since. */
  const asked = async (who: TestPerson) =>
    (await noticesOf(who)).flatMap(({ type, title, status }): [string, number][] =>
      type === 2 ? [[title as string, status as number]] : [],
    )
  return { house, head, chen, wang, ask, journal_setting_id, write, got, noticesOf, asked, template }
}
