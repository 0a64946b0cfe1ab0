import { randomBytes } from 'node:crypto'
import { type Member, refuse } from '../frame.ts'
import { paged, paging, type Paging } from '../ground/pages.ts'
import { type Column, writeSheet } from '../ground/workbooks.ts'
import type { House } from '../house.ts'
import { ids, num, orDate, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { cycleAt, nextReminder } from './cycles.ts'
import { type Journal, Journals, Role } from './journals.ts'
import { seedJournals } from './seed.ts'
import { isSkipped, openStatistics } from './statistics.ts'
import { FieldType, type FormField, numbers, openTemplates, type Template, template } from './templates.ts'

const BASE = 'desktop/journal.Journal'
const ICONS = ['note', 'calendar', 'people', 'chart', 'task', 'star'].map(
  (name) => `icons/journal/${name}.svg`,
)
type Me = Pick<Member, 'staff_id' | 'staff_account_id' | 'customer_id'>

const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** A value in words, for cards and workbooks. */
function textOf({ type, value, values }: FormField): string {
  if (type === FieldType.department) return (values ?? []).map((one) => one.depart_name ?? '').join('、')
  if (type === FieldType.member) return (values ?? []).map((one) => one.real_name ?? '').join('、')
  if (type === FieldType.signature) return value ? '已签名' : ''
  if (!Array.isArray(value)) return String(value ?? '')
  return value
    .map((one) => (typeof one === 'object' ? ((one as { name?: string }).name ?? '') : String(one)))
    .join('、')
}

/** Reports by day, week or month: what they are written on, who gets them, and who is late. */
export function journals(house: House) {
  const { service, people, notices, files, jobs, departures } = house
  const { get, post, clock } = service
  const templates = openTemplates(house)
  const kept = new Journals(house)
  const statistics = openStatistics(house, templates, kept)
  const nameOf = (staff_id: number) => people.staff(staff_id)?.real_name ?? ''
  const person = (staff_id: number) => {
    const { real_name = '', avatar = '' } = people.staff(staff_id) ?? {}
    return { staff_id, real_name, staff_name: real_name, recipient_name: real_name, avatar }
  }

  // What journals are written on.

  const titles = (one: Template) => ({ ...one, form: one.form.map(({ name }) => name) })
  /** The templates that somebody looks after, whose journals he gets, or on which he can write. */
  function listed(me: Me, wanted: Paging & { is_my_manage: number; is_my_accept: number; name: string }) {
    const got = () => {
      const these = new Set(received(me, Role.recipient).map((journal) => journal.journal_setting_id))
      return templates
        .all(me, {})
        .filter(
          (one) => these.has(one.journal_setting_id) || numbers(one.recipient_staff_id).includes(me.staff_id),
        )
    }
    const all = wanted.is_my_manage
      ? templates.managed(me)
      : wanted.is_my_accept
        ? got()
        : templates.writable(me)
    const { data, total } = paged(
      all.filter(({ name }) => name.toLowerCase().includes(wanted.name.trim().toLowerCase())),
      wanted,
    )
    return { list: data.map(titles), count: total }
  }
  const listQuery = { ...paging, is_my_manage: orNum(), is_my_accept: orNum(), name: orText() }
  get(`${BASE}/list`, listQuery, listed)
  post(`${BASE}/list`, listQuery, listed)
  get(`${BASE}/getJournalCcMyTemplateList`, paging, (me) => {
    const these = new Set(received(me, Role.copy).map((journal) => journal.journal_setting_id))
    return {
      list: templates
        .all(me, {})
        .filter((one) => these.has(one.journal_setting_id))
        .map(titles),
    }
  })
  const one = { journal_setting_id: num }
  get(`${BASE}/detail`, one, (me, { journal_setting_id: id }) => templates.one(me, id))
  get(`${BASE}/iconList`, {}, () => ICONS)

  const remind = jobs.later(
    'journal reminder',
    ({ id, customer_id }: { id: number; customer_id: number }) => {
      const found = templates.find({ staff_id: 0, customer_id }, id)
      if (!found?.is_remind || found.status !== 1) return
      const owner = people.staff(found.owner_staff_id)
      if (owner && !isSkipped(found, cycleAt(clock.stamp(), found))) tellMissing(owner, found)
      schedule(found, customer_id)
    },
  )
  function schedule(found: Template, customer_id: number) {
    const about = { id: found.journal_setting_id, customer_id }
    if (found.is_remind && found.status === 1) remind.at(nextReminder(clock.stamp(), found), about)
    else remind.drop(about)
  }
  function tellMissing(me: Me, found: Template) {
    const late = statistics.silentNow(me, found)
    notices.send(
      late.map(({ staff_id }) => staff_id),
      {
        notice_type: NoticeType.journal,
        title: found.name,
        content: `请填写${found.name}`,
        card: {
          type: 2,
          content: `请填写${found.name}`,
          journal_type: found.type,
          status: 0,
          journal_setting_id: found.journal_setting_id,
          cycle: cycleAt(clock.stamp(), found).day,
        },
      },
    )
    return late.length
  }

  /** Fields are known by their keys, which new ones get here. */
  const keyed = <G extends { form: FormField[] }>(given: G): G => ({
    ...given,
    form: given.form.map((field) => ({ ...field, key: field.key || randomBytes(6).toString('hex') })),
  })
  post(`${BASE}/Add`, template, (me, given) => {
    const added = templates.add(me, {
      ...keyed(given),
      owner_staff_id: me.staff_id,
      status: 1,
      is_top: 0,
      is_default: 0,
    })
    schedule(templates.one(me, added.journal_setting_id), me.customer_id)
    return added
  })
  post(`${BASE}/Edit`, { ...template, ...one }, (me, { journal_setting_id, ...given }) => {
    const { owner_staff_id, status, is_top, is_default } = templates.own(me, journal_setting_id)
    templates.change(me, { journal_setting_id, ...keyed(given), owner_staff_id, status, is_top, is_default })
    schedule(templates.one(me, journal_setting_id), me.customer_id)
  })
  post(`${BASE}/templateCopy`, one, (me, { journal_setting_id: id }) => {
    const { name, ...rest } = templates.own(me, id)
    return templates.add(me, {
      ...rest,
      name: `${name}（副本）`,
      owner_staff_id: me.staff_id,
      is_top: 0,
      is_default: 0,
    })
  })
  post(`${BASE}/delete`, one, (me, { journal_setting_id: id }) => {
    templates.own(me, id)
    templates.remove(me, { journal_setting_id: [id] })
    remind.drop({ id, customer_id: me.customer_id })
  })
  post(`${BASE}/setSetting`, { ...one, is_top: num, status: num }, (me, changes) => {
    templates.own(me, changes.journal_setting_id)
    templates.change(me, changes)
    schedule(templates.one(me, changes.journal_setting_id), me.customer_id)
  })
  post(
    `${BASE}/transfer`,
    { ...one, transfer_staff_id: num },
    (me, { journal_setting_id, transfer_staff_id }) => {
      templates.own(me, journal_setting_id)
      if (people.staff(transfer_staff_id)?.customer_id !== me.customer_id) refuse('请选择转交人')
      templates.change(me, { journal_setting_id, owner_staff_id: transfer_staff_id })
    },
  )
  departures.duty('journal', {
    held: (staff) => templates.managed(staff).map(({ name }) => name),
    pass: (from, to) =>
      templates
        .managed(from)
        .forEach(({ journal_setting_id }) =>
          templates.change(from, { journal_setting_id, owner_staff_id: to.staff_id }),
        ),
  })

  // Journals.

  const received = (me: Me, role: number) =>
    kept.find(
      me,
      `JOIN journal_readers r USING (journal_id)
       WHERE r.staff_id = @staff_id AND r.role = @role AND j.release_status = 1`,
      { staff_id: me.staff_id, role },
    )
  const sent = (me: Me) => kept.find(me, 'WHERE j.staff_id = @staff_id', { staff_id: me.staff_id })
  const templateOf = (me: Me, { journal_setting_id }: Journal) => templates.find(me, journal_setting_id)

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
  post(`${BASE}/journalList`, query, (me, wanted) => {
    const all = wanted.type === 2 ? sent(me) : received(me, wanted.recipient_type)
    const text = wanted.name.trim().toLowerCase()
    const rows = all
      .map((journal) => {
        const mine = kept.readers(journal.journal_id).find(({ staff_id }) => staff_id === me.staff_id)
        return {
          ...journal,
          ...person(journal.staff_id),
          id: journal.journal_id,
          name: templateOf(me, journal)?.name ?? '已删除的模板',
          is_read: wanted.type === 2 ? Number(kept.isRead(journal.journal_id)) : (mine?.is_read ?? 1),
          content: journal.form.map((field) => ({ name: field.name, value: textOf(field) })),
        }
      })
      .filter(
        (row) =>
          (!wanted.journal_setting_id || row.journal_setting_id === wanted.journal_setting_id) &&
          (wanted.is_read !== '0' || !row.is_read) &&
          (!text || row.name.toLowerCase().includes(text)) &&
          (!wanted.start_time || row.release_time >= wanted.start_time) &&
          (!wanted.end_time || row.release_time.slice(0, 10) <= wanted.end_time) &&
          (!wanted.staff_ids.length || wanted.staff_ids.includes(row.staff_id)),
      )
    const { data, total: count, last_page: pages } = paged(rows, wanted)
    if (!wanted.is_day_group) return { list: data, count, pages }
    const days = new Map<string, typeof data>()
    for (const row of data) {
      const [year, month, day] = row.release_time.slice(0, 10).split('-').map(Number)
      const time = `${year}年${month}月${day}日`
      days.set(time, [...(days.get(time) ?? []), row])
    }
    return { list: [...days].map(([time, list]) => ({ time, list })), count, pages }
  })

  const which = { journal_id: num }
  /** Who looks after a template may read what was written on it. */
  const looksAfter = (me: Me) => (journal: Journal) => templateOf(me, journal)?.owner_staff_id === me.staff_id
  const shown = (me: Me, id: number) => kept.one(me, id, looksAfter(me))
  post(`${BASE}/journalDetail`, which, (me, { journal_id: id }) => {
    const journal = shown(me, id)
    const readers = kept.readers(id).map((one) => ({ ...one, ...person(one.staff_id) }))
    const recipient = readers.filter(({ role }) => role === Role.recipient)
    const recipient_cc = readers.filter(({ role }) => role === Role.copy)
    const comments = kept.comments(id)
    const comment = comments.map(({ parent_id, ...one }) => {
      const quoted = comments.find(({ journal_discuss_id }) => journal_discuss_id === parent_id)
      const quote = quoted ? { status: 200, ...quoted, ...person(quoted.staff_id) } : { status: 400 }
      return { ...one, ...person(one.staff_id), quote }
    })
    const found = templateOf(me, journal)
    return {
      ...journal,
      ...person(journal.staff_id),
      name: found?.name ?? '已删除的模板',
      recipient,
      recipient_cc,
      recipient_staff_id: recipient.map(({ staff_id }) => staff_id).join(','),
      cc_staff_id: recipient_cc.map(({ staff_id }) => staff_id).join(','),
      praise: kept.praisers(id).map(person),
      comment,
      is_modify: found?.is_modify ?? 0,
    }
  })
  get(`${BASE}/read`, which, (me, { journal_id: id }) => {
    shown(me, id)
    kept.markRead(me, id)
    notices.read(me, NoticeType.journal, id)
  })

  /** Its readers learn of a journal, and whoever was asked to write it is done. */
  function tell(me: Me, journal: Journal) {
    const found = templateOf(me, journal)
    const { journal_id, journal_setting_id, form, create_time, staff_id } = journal
    notices.send(found?.is_notice === 0 ? [] : kept.readers(journal_id).map((one) => one.staff_id), {
      notice_type: NoticeType.journal,
      title: `${nameOf(staff_id)}的${found?.name ?? '日志'}`,
      about: journal_id,
      card: {
        type: 1,
        journal_id,
        journal_setting_id,
        submit_time: create_time,
        content: form.slice(0, 3).map((field) => ({ name: field.name, value: textOf(field) })),
      },
    })
    if (found) {
      const cycle = cycleAt(clock.stamp(), found).day
      const done = { card: { status: 1, submit_time: create_time, journal_id }, of: staff_id }
      notices.change(NoticeType.journal, '', { ...done, where: { journal_setting_id, type: 2, cycle } })
    }
  }
  const release = jobs.later('release journal', (id: number) => {
    const journal = kept.release(id)
    const writer = journal && people.staff(journal.staff_id)
    if (journal && writer) tell(writer, journal)
  })

  const fields = {
    ...one,
    recipient_staff_id: orText(),
    recipient_cc_staff_id: orText(),
    form: template.form,
    is_release: orNum(1),
    reservation_release_time: orText(),
  }
  const isMissing = ({ type, value, values }: FormField) =>
    type === FieldType.department || type === FieldType.member
      ? !values?.length
      : Array.isArray(value)
        ? !value.length
        : !String(value ?? '').trim()
  function check(given: {
    recipient_staff_id: string
    form: FormField[]
    is_release: number
    reservation_release_time: string
  }) {
    if (!numbers(given.recipient_staff_id).length) refuse('请选择汇报人')
    const missing = given.form.find((field) => field.required && isMissing(field))
    if (missing) refuse(`${missing.name} 必填`)
    if (given.is_release) return
    if (!/^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(given.reservation_release_time)) refuse('请选择定时发送时间')
    if (given.reservation_release_time <= clock.stamp().slice(0, 16)) refuse('定时发送时间需晚于当前时间')
  }
  function settle(me: Me, journal: Journal, isNew: boolean) {
    if (!journal.release_status) release.at(`${journal.reservation_release_time}:00`, journal.journal_id)
    else {
      release.drop(journal.journal_id)
      if (isNew) tell(me, journal)
    }
    return { journal_id: journal.journal_id }
  }
  post(`${BASE}/submit`, fields, (me, { journal_setting_id, ...given }) => {
    const found = templates.writable(me).find((one) => one.journal_setting_id === journal_setting_id)
    if (!found) refuse('该模板已停用，或您不在提交人范围内')
    check(given)
    const { start, next } = cycleAt(clock.stamp(), found)
    const isIn = (journal: Journal) =>
      journal.journal_setting_id === journal_setting_id &&
      journal.create_time >= start &&
      journal.create_time < next
    if (!found.is_multiple && sent(me).some(isIn)) refuse('本周期已提交过日志，不能重复提交')
    return settle(me, kept.write(me, journal_setting_id, given), true)
  })
  post(`${BASE}/journalEdit`, { ...fields, ...which }, (me, { journal_id, journal_setting_id, ...given }) => {
    const journal = kept.own(me, journal_id)
    if (journal.journal_setting_id !== journal_setting_id) refuse('日志与模板不符')
    if (templateOf(me, journal)?.is_modify === 0) refuse('该日志不允许修改')
    if (kept.isRead(journal_id)) refuse('日志已被查看，不能修改')
    check(given)
    // What the others can see already isn't taken back.
    const timing = journal.release_status ? { is_release: 1, reservation_release_time: '' } : {}
    return settle(
      me,
      kept.write(me, journal_setting_id, { ...given, ...timing }, journal_id),
      !journal.release_status,
    )
  })
  post(`${BASE}/journalDelete`, which, (me, { journal_id: id }) => {
    kept.own(me, id)
    if (kept.isRead(id)) refuse('日志已被查看，不能删除')
    release.drop(id)
    kept.remove(me, id)
    notices.change(NoticeType.journal, id, { card: { is_delete: 1 } })
  })
  post(`${BASE}/saveDraft`, fields, (me, { journal_setting_id, ...draft }) =>
    kept.saveDraft(me, journal_setting_id, draft),
  )
  get(`${BASE}/getDraft`, one, (me, { journal_setting_id: id }) => {
    const draft = kept.draft(me, id)
    if (!draft) return null
    const { recipient_staff_id, recipient_cc_staff_id, ...rest } = draft
    return {
      ...rest,
      recipient_staff_list: numbers(recipient_staff_id).map(person),
      recipient_cc_staff_list: numbers(recipient_cc_staff_id).map(person),
    }
  })

  post(`${BASE}/like`, which, (me, { journal_id: id }) => {
    shown(me, id)
    kept.praise(me, id)
  })
  const related = (me: Me, id: number) => {
    const { staff_id } = shown(me, id)
    const all = [
      staff_id,
      ...kept.readers(id).map((one) => one.staff_id),
      ...kept.comments(id).map((one) => one.staff_id),
    ]
    return [...new Set(all)].filter((other) => other !== me.staff_id)
  }
  get(`${BASE}/getJournalRelatedStaff`, which, (me, { journal_id: id }) => related(me, id).map(person))
  post(
    `${BASE}/discuss`,
    {
      ...which,
      content: orText(),
      notice_submit_staff: orNum(),
      at_staff_ids: ids,
      parent_journal_discuss_id: orNum(),
    },
    (me, { journal_id: id, content, notice_submit_staff, at_staff_ids, parent_journal_discuss_id }) => {
      const journal = shown(me, id)
      if (!content.replace(/<(?!img)[^>]*>|&nbsp;/g, '').trim()) refuse('请输入评论')
      kept.comment(me, id, content, parent_journal_discuss_id)
      const known = new Set(related(me, id))
      const told = new Set(at_staff_ids.filter((one) => known.has(one)))
      if (notice_submit_staff) told.add(journal.staff_id)
      told.delete(me.staff_id)
      const words = escaped(
        content
          .replace(/<[^>]*>/g, '')
          .replaceAll('&nbsp;', ' ')
          .slice(0, 200),
      )
      notices.send(told, {
        notice_type: NoticeType.journal,
        title: `${nameOf(me.staff_id)}评论了日志`,
        about: id,
        card: {
          type: 3,
          journal_id: id,
          content: [{ name: `<p>${escaped(nameOf(me.staff_id))}：${words}</p>` }],
        },
      })
    },
  )

  // Who is late, and who isn't.

  get(`${BASE}/statistics`, { type: num }, (me, { type }) => {
    const staff = people.staff(me.staff_id)!
    if (type === 2) return templates.managed(me).map((one) => statistics.card(me, one))
    if (type === 3)
      return listed(me, { page: 1, page_size: 1000, is_my_manage: 0, is_my_accept: 1, name: '' }).list.map(
        ({ journal_setting_id }) => statistics.card(me, templates.one(me, journal_setting_id)),
      )
    return templates
      .writable(me)
      .filter((found) => found.is_default || templates.mustWrite(found, staff))
      .map((found) => statistics.card(me, found, true))
  })
  get(`${BASE}/getJournalReceiveTimeList`, { ...one, end_time: orText() }, (me, { journal_setting_id: id }) =>
    statistics.cycles(me, templates.one(me, id)),
  )
  const cycle = { ...one, end_time: orText() }
  post(`${BASE}/statisticsByTimeCycleJournalId`, cycle, (me, { journal_setting_id: id, end_time }) =>
    statistics.people(me, templates.own(me, id), end_time),
  )
  get(`${BASE}/journalCycleStaffList`, cycle, (me, { journal_setting_id: id, end_time }) => {
    const found = templates.one(me, id)
    const all = statistics.people(me, found, end_time)
    if (found.owner_staff_id === me.staff_id || numbers(found.recipient_staff_id).includes(me.staff_id))
      return all
    // Who got some of them learns of those only.
    const mine = new Set(received(me, Role.recipient).map(({ journal_id }) => journal_id))
    return { journal_list: all.journal_list.filter(({ journal_id }) => mine.has(journal_id)), answer: [] }
  })
  post(`${BASE}/sendFillNotification`, one, (me, { journal_setting_id: id }) => {
    if (!tellMissing(me, templates.own(me, id))) refuse('已全部提交，无需提醒')
  })
  post(
    `${BASE}/exportJournal`,
    { ...one, start_time: orText(), end_time: orText(), export_type: orNum() },
    (me, { journal_setting_id: id, start_time, end_time, export_type }) => {
      const found = export_type === 2 ? templates.one(me, id) : templates.own(me, id)
      const all =
        export_type === 2
          ? received(me, Role.recipient)
          : kept.find(me, 'WHERE j.journal_setting_id = @id AND j.release_status = 1', { id })
      const rows = all.filter(
        (journal) =>
          journal.journal_setting_id === id &&
          (!start_time || journal.release_time >= start_time) &&
          (!end_time || journal.release_time <= (end_time.length === 10 ? `${end_time} 23:59:59` : end_time)),
      )
      if (!rows.length) refuse('暂无可导出的日志')
      const columns: Column<Journal>[] = [
        { title: '提交人', value: ({ staff_id }) => nameOf(staff_id) },
        { title: '部门', value: ({ staff_id }) => people.staff(staff_id)?.depart_name },
        { title: '提交时间', value: ({ release_time }) => release_time, width: 20 },
        ...found.form.map((field) => ({
          title: field.name,
          value: ({ form }: Journal) => textOf(form.find(({ key }) => key === field.key) ?? field),
          width: 30,
        })),
      ]
      return files.made(me, () => writeSheet(found.name, columns, rows))
    },
  )

  seedJournals(house, templates, ICONS)
}
