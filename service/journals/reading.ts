/*
 * Registers the calls that list, open, mark read, praise and comment on journals, and tells
 * notices how a journal notice now stands. The list builds its filter from the request first and
 * fetches the page only in the function it returns. The calls about a single journal pass through
 * one shared lookup before they return or change anything, so access is decided in one place. The
 * list and detail handlers are also handed back to the caller.
 */
import { refuse } from '../frame.ts'
import { dayInWords } from '../ground/days.ts'
import { paging } from '../ground/pages.ts'
import { asText } from '../ground/print.ts'
import type { House } from '../house.ts'
import { checkLength, ids, num, orDate, orMade, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { textOf } from './fields.ts'
import { BASE, type Journal, type Journals, type Me, Role } from './journals.ts'
import type { Templates } from './templates.ts'

/**
 * Tags go before signs are decoded, so an escaped "&lt;b&gt;" survives as the visible text "<b>".
 * Names missing here, and numeric forms such as "&#39;", stay as they were written.
 */
const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' }
/** What markup says. */
const wordsIn = (markup: string) =>
  markup.replace(/<[^>]*>/g, '').replace(/&(\w+);/g, (sign, name: string) => SIGNS[name] ?? sign)

/** The journals that somebody has got or sent, each with what is said about it. */
export function readingCalls({ service, notices, people }: House, templates: Templates, journals: Journals) {
  const { get, post } = service

  const query = {
    ...paging,
    journal_setting_id: orNum(),
    type: orNum(1),
    recipient_type: orNum(1),
    is_read: orText(),
    name: orText(),
    start_time: orDate,
    end_time: orDate,
    staff_ids: ids,
    depart_id: orNum(),
    is_day_group: orNum(),
  }
  const list = post(`${BASE}/journalList`, query, (me, wanted) => {
    // Type 2 ignores the recipient type: without a role, the read state comes from the journal as
    // a whole and not from the caller's own reader row.
    const role = wanted.type === 2 ? undefined : wanted.recipient_type
    // One map serves both the row names and the title search, which gets the names in lower case.
    const names = new Map(templates.all(me).map((one) => [one.journal_setting_id, one.name]))
    const nameOf = ({ journal_setting_id: id }: Journal) => names.get(id) ?? '已删除的模板'
    // With a role, a caller who has no reader row on the journal counts as having read it (1).
    function isRead(journal: Journal): number {
      if (!role) return Number(journals.isRead(journal))
      return (
        journals.readers(journal.journal_id).find(({ staff_id }) => staff_id === me.staff_id)?.is_read ?? 1
      )
    }
    const { journal_setting_id: chosen, staff_ids, depart_id } = wanted
    // An empty staff list or a department of 0 is passed as undefined, not as an empty list. Only
    // the text '0' asks for unread journals; other values leave that filter off.
    const page = journals.page(
      me,
      {
        role,
        template: chosen,
        title: wanted.name.trim(),
        named: [...names].map(([id, name]) => [id, name.toLowerCase()]),
        writers: staff_ids.length ? staff_ids : undefined,
        departs: depart_id ? [...people.departmentsWithin(me.customer_id, [depart_id])] : undefined,
        from: wanted.start_time,
        to: wanted.end_time,
        isUnread: wanted.is_read === '0',
      },
      wanted,
    )
    return async () => {
      const { data: some, total: count, last_page: pages } = await page()
      // Later keys win: the template's name replaces any name that came with the writer.
      const data = some.map((journal) => ({
        ...journal,
        ...journals.person(journal.staff_id),
        id: journal.journal_id,
        name: nameOf(journal),
        is_read: isRead(journal),
        content: journal.form.map((field) => ({ name: field.name, value: textOf(field) })),
      }))
      if (!wanted.is_day_group) return { list: data, count, pages }
      // Days keep the order in which their first row appears. Only this page is grouped, so a day
      // can continue on the next page, and the count still counts journals: three rows over two
      // days give two groups, with the total untouched.
      const days = new Map<string, typeof data>()
      for (const row of data) {
        const time = dayInWords(row.release_time)
        days.set(time, [...(days.get(time) ?? []), row])
      }
      return { list: [...days].map(([time, list]) => ({ time, list })), count, pages }
    }
  })

  // Notices are about a journal, or ask for one on a template; a template takes its journals along.
  notices.views.set(
    NoticeType.journal,
    (journal_id, customer_id, { journal_setting_id, status }, account) => {
      // A journal id settles it at once; only a notice without one goes on to the template.
      if (journal_id) return journals.isThere(journal_id) ? {} : { is_delete: 1 }
      const template = templates.find({ staff_id: 0, customer_id }, Number(journal_setting_id))
      if (!template) return { is_delete: 1 }
      // Whenever he was asked to, he may be unable to write by now.
      const staff = people.staffOf(account, customer_id)
      // A status other than 0 means the request was already answered, so it isn't shown as closed
      // even if the person can't write any more.
      if (status || (staff && templates.mayWrite(template, staff))) return {}
      return { closed: template.status === 1 ? '无需填写' : '模板已停用' }
    },
  )

  const which = { journal_id: num }
  /** Who looks after a template may read what was written on it. */
  const shown = (me: Me, id: number) =>
    journals.one(
      me,
      id,
      (journal) => templates.find(me, journal.journal_setting_id)?.owner_staff_id === me.staff_id,
    )
  const detail = post(`${BASE}/journalDetail`, which, (me, { journal_id: id }) => {
    const journal = shown(me, id)
    const readers = journals.readers(id).map((one) => ({ ...one, ...journals.person(one.staff_id) }))
    const recipient = readers.filter(({ role }) => role === Role.recipient)
    const recipient_cc = readers.filter(({ role }) => role === Role.copy)
    const comments = journals.comments(id)
    // The parent id is swapped for the comment it points to, looked up in the same list. Quotes go
    // one level deep: if C answers B and B answers A, C carries B, but not A. A parent that isn't
    // found gives status 400.
    const comment = comments.map(({ parent_id, ...one }) => {
      const quoted = comments.find(({ journal_discuss_id }) => journal_discuss_id === parent_id)
      const quote = quoted ? { status: 200, ...quoted, ...journals.person(quoted.staff_id) } : { status: 400 }
      return { ...one, ...journals.person(one.staff_id), quote }
    })
    // The template may be gone while its journals remain, hence the fallback name and 0 for
    // changing.
    const found = templates.find(me, journal.journal_setting_id)
    return {
      ...journal,
      ...journals.person(journal.staff_id),
      name: found?.name ?? '已删除的模板',
      recipient,
      recipient_cc,
      recipient_staff_id: recipient.map(({ staff_id }) => staff_id).join(','),
      cc_staff_id: recipient_cc.map(({ staff_id }) => staff_id).join(','),
      praise: journals.praisers(id).map(journals.person),
      comment,
      is_modify: found?.is_modify ?? 0,
    }
  })
  // The journal and its notice are marked together, so that the two agree.
  get(`${BASE}/read`, which, (me, { journal_id: id }) => {
    shown(me, id)
    journals.markRead(me, id)
    notices.read(me, NoticeType.journal, id)
  })

  // What is said about it.

  post(`${BASE}/like`, which, (me, { journal_id: id }) => {
    shown(me, id)
    journals.praise(me, id)
  })
  // With writer 7, readers 8 and 9, a comment by 8 and caller 9, this gives 7 and 8, as far as
  // people.may lets them through.
  const related = (me: Me, id: number) => {
    const { staff_id } = shown(me, id)
    const all = [
      staff_id,
      ...journals.readers(id).map((one) => one.staff_id),
      ...journals.comments(id).map((one) => one.staff_id),
    ]
    return [...new Set(all)].filter((other) => other !== me.staff_id && people.may(other))
  }
  get(`${BASE}/getJournalRelatedStaff`, which, (me, { journal_id: id }) =>
    related(me, id).map(journals.person),
  )
  post(
    `${BASE}/discuss`,
    {
      ...which,
      content: orMade,
      notice_submit_staff: orNum(),
      at_staff_ids: ids,
      parent_journal_discuss_id: orNum(),
    },
    (me, { journal_id: id, content, notice_submit_staff, at_staff_ids, parent_journal_discuss_id }) => {
      const journal = shown(me, id)
      const words = wordsIn(content)
      // A comment of blanks or empty tags is refused, but a picture alone will do. The length is
      // checked on the words, without markup.
      if (!checkLength(words).trim() && !content.includes('<img')) refuse('请输入评论')
      journals.comment(me, id, content, parent_journal_discuss_id)
      // Mentions of people unrelated to the journal are dropped silently. The caller is removed
      // last, after the writer may have been added, so nobody is told of their own comment.
      const known = new Set(related(me, id))
      const told = new Set(at_staff_ids.filter((one) => known.has(one)))
      if (notice_submit_staff) told.add(journal.staff_id)
      told.delete(me.staff_id)
      notices.send(told, {
        notice_type: NoticeType.journal,
        title: `${me.real_name}评论了日志`,
        about: id,
        card: {
          type: 3,
          journal_id: id,
          content: [{ name: `<p>${asText(me.real_name)}：${asText(words.slice(0, 200))}</p>` }],
        },
      })
    },
  )

  return { list, detail }
}
