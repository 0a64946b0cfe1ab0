/*
 * Lets a person pick who writes on a journal template and stores that choice. chooseWriters loads
 * the template to preselect its present writers, then hands the new ids to changeRules, which
 * loads it again and sends it back whole with the changes laid over it.
 */
import type { Id } from '@bridge'
import type { ServiceReply } from '@/core/http.ts'
import { useAction } from '@/kit/action.ts'
import { idsOf } from '@/kit/form/audience.ts'
import { pickOrganization } from '@/kit/organization/organization.ts'
import { editJournal, fetchJournalDetail, type JournalFillSettings } from '../api.ts'

/** Changes some of the rules of a template as it is now. */
export async function changeRules(
  id: Id,
  changes: Partial<JournalFillSettings>,
): Promise<ServiceReply<unknown>> {
  const { data, ...reply } = await fetchJournalDetail({ journal_setting_id: id })
  return reply.code === 200
    ? editJournal({ ...data, ...changes, form: JSON.stringify(data.form) })
    : { ...reply, data: null }
}

/** Asks who is to write on a template; true once that is kept. */
export async function chooseWriters(journal_setting_id: Id, pickerId: string) {
  const template = (await useAction(() => fetchJournalDetail({ journal_setting_id })).run())?.data
  if (!template) return false
  const picked = await pickOrganization({
    kind: 'both',
    multiple: true,
    title: '请选择接收人',
    id: pickerId,
    selected: {
      people: idsOf(template.written_by_staff_id),
      departments: idsOf(template.written_by_depart_id_for_front_end),
    },
  })
  // An empty array passes this check, so a pick of nobody is stored as two empty strings.
  if (!picked) return false
  const staff = picked.flatMap((one) => (one.type === 'member' ? one.staff_id : []))
  const departs = picked.flatMap((one) => (one.type === 'depart' ? one.depart_id : []))
  const writers = {
    written_by_staff_id: [...new Set(staff)].join(','),
    written_by_depart_id_for_front_end: departs.join(','),
  }
  // run gives null after a refusal or an error, so true means that the service answered with 200.
  return (await useAction(() => changeRules(journal_setting_id, writers), { ok: '操作成功' }).run()) !== null
}
