/*
 * Builds two message lists from a person's notices and stores nothing itself. `told` brings the
 * notices of one kind into a common shape and `named` makes the title filter; the first route
 * merges both kinds, the second pages through company notices alone.
 */
import { pageSize, paged, paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { orText } from '../input.ts'
import { KINDS, NoticeType } from '../notices/kinds.ts'

/** What is said of a notice here, and how lists of messages tell the two kinds apart. */
const MODULES = [
  { notice_type: NoticeType.companyNotice, field: 'customer_notice', field_type: 1 },
  { notice_type: NoticeType.institution, field: 'customer_institution', field_type: 2 },
] as const

const MOST = 1_000

/** What the company has published to a person: the same notices that his notification centre collects. */
export function messages({ service, notices }: House) {
  // Asks for a single page of `MOST` entries per kind, so filtering and sorting happen here in
  // memory and older entries beyond it are not searched.
  const told = (me: { staff_account_id: number; customer_id: number }, of: (typeof MODULES)[number]) =>
    notices.page(me, of.notice_type, { page: 1, page_size: MOST }).data.map((entry) => {
      const { relation_id, send_time } = entry as { relation_id?: number | string; send_time?: string }
      return { ...of, id: relation_id, title: entry.title, time: send_time ?? '', is_read: entry.is_read }
    })
  // A blank text matches every title, since each string includes the empty one.
  const named = (text: string) => {
    const wanted = text.trim().toLowerCase()
    return ({ title }: { title: string }) => title.toLowerCase().includes(wanted)
  }

  service.get(
    'desktop/staff.Message/indexTop',
    { page_size: pageSize(MOST), title: orText() },
    (me, { page_size, title }) => {
      // Times are compared as text, newest first; a notice without `send_time` has '' and comes
      // last.
      const found = MODULES.flatMap((module) => told(me, module))
        .filter(named(title))
        .sort((one, other) => other.time.localeCompare(one.time))
      // `total` counts the matches before the cut: with 30 matches and a `page_size` of 10, the
      // list holds 10 and `total` is 30.
      return {
        list: found.slice(0, page_size).map(({ notice_type, time, is_read: _, ...message }) => ({
          ...message,
          field_name: KINDS[notice_type].name,
          relaese_time: time,
        })),
        total: found.length,
      }
    },
  )

  service.get(
    'desktop/staff.CustomerNotice/List',
    { ...paging, notice_title: orText() },
    (me, { notice_title, ...page }) => ({
      list: paged(
        told(me, MODULES[0])
          .filter(named(notice_title))
          .map(({ id, title, time, is_read }) => ({
            customer_notice_staff_id: id,
            notice_title: title,
            create_time: time,
            read_status: is_read ? 2 : 1,
          })),
        page,
      ),
      type_list: [],
    }),
  )
}
