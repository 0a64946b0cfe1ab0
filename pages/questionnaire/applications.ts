import { type AppEntry, fetchIconSettingList } from '@/core/api/account.ts'
import { currentStaff } from '@/core/session.ts'
import { mapReply } from '@/kit/form/record.ts'

/** The applications of this module that the company has. */
export const fetchMicroApplications = async () =>
  mapReply(
    await fetchIconSettingList({ staff_id: currentStaff()?.staff_id, is_new: 1 }),
    ({ all_list }) => all_list.micro ?? [],
  )

/** Leads to the list, for one of them. */
export const listOf = (entry: AppEntry) => ({
  path: 'formList',
  title: entry.field_name,
  props: entry,
  icon: 'list3.png',
  isIdentical: true,
})
