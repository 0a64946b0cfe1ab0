/*
 * Serves the routes that list, add, edit, copy, switch, hand over and delete templates, and passes
 * them on when somebody leaves. Changes go through `templates`; where rules or status may have
 * changed, `follow` then brings the stretches in `dues` and the schedule in `reminders` into line.
 * Most changing routes call `templates.own` first, which refuses whoever isn't the owner. Deleting
 * can outlast its request, so a job stands behind it to finish the clearing.
 */
import { randomBytes } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import { refuse } from '../frame.ts'
import { paged, paging, type Paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { num, orNum, orText } from '../input.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import type { FormField } from './fields.ts'
import type { Dues } from './dues.ts'
import { BASE, type Journals, type Me, Role } from './journals.ts'
import type { JournalReminders } from './reminders.ts'
import { numbers, template, type Template, type Templates } from './templates.ts'

export const ICONS = ['note', 'calendar', 'people', 'chart', 'task', 'star'].map(
  (name) => `icons/journal/${name}.svg`,
)

const MINUTE = 60_000

/** What journals are written on, and who looks after it. */
export function templateCalls(
  { service, people, departures, jobs }: House,
  {
    templates,
    journals,
    dues,
    reminders,
  }: { templates: Templates; journals: Journals; dues: Dues; reminders: JournalReminders },
) {
  const { get, post, clock } = service
  // Lists carry the names of the fields in place of the whole form; `detail` gives the form
  // itself.
  const titles = (one: Template) => ({ ...one, form: one.form.map(({ name }) => name) })
  /** The templates that somebody looks after, whose journals he gets, or on which he can write. */
  function listed(me: Me, wanted: Paging & { is_my_manage: number; is_my_accept: number; name: string }) {
    // If both flags are set, `is_my_manage` wins; with neither, the list holds what the caller can
    // write on.
    const all = wanted.is_my_manage
      ? templates.managed(me)
      : wanted.is_my_accept
        ? templates.readBy(me, journals.templatesOf(me, Role.recipient))
        : templates.writable(me)
    // Filtering comes before paging, so `total` counts the matches and not the page. An empty name
    // matches everything.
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
    // This goes by the journals that reached him as a copy, not by the template's present
    // `cc_staff_id`, so a template stays listed after he is taken off that list.
    const these = journals.templatesOf(me, Role.copy)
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

  /** It is new, or its rules have changed: what is due and when people are asked goes by them from now on. */
  function follow(me: Me, id: number) {
    // Read anew after the change, so that deadlines and reminders are reckoned from what is stored
    // rather than from what was sent.
    const found = templates.one(me, id)
    dues.follow(found, me.customer_id)
    reminders.schedule(found, me.customer_id)
  }

  /** Fields are known by their keys, which new ones get here. */
  const keyed = <G extends { form: FormField[] }>(given: G): G => ({
    ...given,
    form: given.form.map((field) => ({ ...field, key: field.key || randomBytes(6).toString('hex') })),
  })
  /** Those of the system are for everybody anyway. */
  const checkWriters = (
    given: Pick<Template, 'written_by_staff_id' | 'written_by_depart_id_for_front_end'>,
    is_default = 0,
  ) =>
    is_default ||
    numbers(`${given.written_by_staff_id},${given.written_by_depart_id_for_front_end}`).length ||
    refuse('请选择提交人')
  post(`${BASE}/Add`, template, (me, given) => {
    // With both lists empty the joined text is ',', which `numbers` turns into [], and the length
    // 0 leads to the refusal before anything is added.
    checkWriters(given)
    const added = templates.add(me, {
      ...keyed(given),
      owner_staff_id: me.staff_id,
      status: 1,
      is_top: 0,
      is_default: 0,
    })
    follow(me, added.journal_setting_id)
    return added
  })
  post(`${BASE}/Edit`, { ...template, ...one }, (me, { journal_setting_id, ...given }) => {
    // Besides checking the owner, this fetches the four values that the edit form doesn't carry,
    // and they are handed back unchanged. Fields that come with a key keep it, so that answers
    // already written still find their column in an export.
    const { owner_staff_id, status, is_top, is_default } = templates.own(me, journal_setting_id)
    checkWriters(given, is_default)
    templates.change(me, { journal_setting_id, ...keyed(given), owner_staff_id, status, is_top, is_default })
    follow(me, journal_setting_id)
  })
  post(`${BASE}/templateCopy`, one, (me, { journal_setting_id: id }) => {
    const { name, is_default, ...rest } = templates.own(me, id)
    // A default template is open to everybody without naming writers, but its copy is no longer a
    // default one. It therefore names the first department as its writers; otherwise it might have
    // none. The status is taken over, so a copy of a stopped template is stopped, too.
    const [company] = people.departments(me.customer_id)
    const added = templates.add(me, {
      ...rest,
      ...(is_default && { written_by_depart_id_for_front_end: String(company!.depart_id) }),
      name: `${name}（副本）`,
      owner_staff_id: me.staff_id,
      is_top: 0,
      is_default: 0,
    })
    follow(me, added.journal_setting_id)
    return added
  })
  post(`${BASE}/delete`, one, (me, { journal_setting_id: id }) => {
    // Has to come before the removal, as it needs the stored template to compare the owner.
    templates.own(me, id)
    templates.remove(me, { journal_setting_id: [id] })
    reminders.drop(id, me.customer_id)
    dues.forget(id, me.customer_id)
    // What was written on it goes along. Where that is much, others are answered in between.
    const all = { id, customer_id: me.customer_id }
    // `clear` takes away one portion and tells whether more is left. Small templates are finished
    // here, within the request.
    if (!journals.clear(all)) return null
    // Set before the long clearing starts, so that the remainder is taken up a minute later even
    // if the loop below never gets to its end.
    rest.at(clock.stamp(clock.now() + MINUTE), all)
    return async () => {
      // Each portion has its own transaction, and `setImmediate` lets waiting requests in before
      // the next one.
      while (service.transact(() => journals.clear(all))) await setImmediate()
    }
  })
  /** Should the service have stopped meanwhile. */
  const rest = jobs.later('clear journals', (all: { id: number; customer_id: number }) => {
    // Clears one portion a run and puts itself off by another minute until nothing is left. If the
    // loop was done first, it finds nothing and stops.
    if (journals.clear(all)) rest.at(clock.stamp(clock.now() + MINUTE), all)
  })
  post(`${BASE}/setSetting`, { ...one, is_top: num, status: num }, (me, changes) => {
    // The result isn't needed, just the refusal. `follow` comes last because a status other than 1
    // ends the running stretch and 1 begins one again.
    templates.own(me, changes.journal_setting_id)
    templates.change(me, changes)
    follow(me, changes.journal_setting_id)
  })
  post(
    `${BASE}/transfer`,
    { ...one, transfer_staff_id: num },
    (me, { journal_setting_id, transfer_staff_id }) => {
      templates.own(me, journal_setting_id)
      const heir = people.staff(transfer_staff_id)
      // An unknown id gives undefined here, which differs from the caller's company as well, so
      // one test covers both cases.
      if (heir?.customer_id !== me.customer_id) refuse('请选择转交人')
      if (heir.staff_status === LEFT) refuse(`${heir.real_name}已离职，请重新选择转交人`)
      templates.change(me, { journal_setting_id, owner_staff_id: transfer_staff_id })
    },
  )
  const isReader = ({ staff_id }: Staff, { recipient_staff_id, cc_staff_id }: Template) =>
    [recipient_staff_id, cc_staff_id].some((list) => numbers(list).includes(staff_id))
  /**
   * Whoever writes next finds his heir among the recipients, or one fewer. The heir has his templates, too; without one
   * they are for who looks after the staff, so that nobody is asked for journals that can't be switched off.
   */
  function passTemplates(from: Staff, heir?: Staff) {
    // Without an heir the first minder other than the leaver takes over. If there is none, the
    // owner stays as he was.
    const owner = heir ?? people.minders(from.customer_id).find((one) => one.staff_id !== from.staff_id)
    // For '5,7' with 5 leaving, heir 7 gives '7,7', which the Set makes '7'; heir 9 gives '9,7'.
    // Without an heir 5 maps to [] and vanishes, leaving '7'.
    const replaced = (list: string) =>
      [
        ...new Set(
          numbers(list).flatMap((one) => (one === from.staff_id ? (heir ? heir.staff_id : []) : one)),
        ),
      ].join()
    // Both states are recorded for each template, so that `back` can undo the handover later.
    return heldBy(from).map((template) => {
      const before = passing(template)
      const { owner_staff_id, recipient_staff_id, cc_staff_id } = before
      const after = {
        owner_staff_id: owner_staff_id === from.staff_id && owner ? owner.staff_id : owner_staff_id,
        recipient_staff_id: replaced(recipient_staff_id),
        cc_staff_id: replaced(cc_staff_id),
      }
      const { journal_setting_id } = template
      templates.change(from, { journal_setting_id, ...after })
      return { journal_setting_id, before, after }
    })
  }
  // The order of these three fields matters: `back` compares them as JSON text, and another order
  // would make equal values differ.
  const passing = ({ owner_staff_id, recipient_staff_id, cc_staff_id }: Template) => ({
    ...{ owner_staff_id, recipient_staff_id, cc_staff_id },
  })
  const heldBy = (staff: Staff) =>
    templates.all(staff, {}).filter((one) => one.owner_staff_id === staff.staff_id || isReader(staff, one))
  departures.duty('journal', {
    held: (staff) => heldBy(staff).map(({ name }) => name),
    pass: passTemplates,
    // Nobody takes over here, so the leaver drops out of the lists and a minder becomes the owner.
    lapse: (from) => passTemplates(from),
    back(staff, passed) {
      for (const { journal_setting_id, before, after } of passed) {
        // A template deleted since isn't found and is skipped. One whose owner or readers were
        // changed after the handover no longer equals `after` and keeps its newer values.
        const now = templates.all(staff, {}).find((one) => one.journal_setting_id === journal_setting_id)
        if (now && JSON.stringify(passing(now)) === JSON.stringify(after))
          templates.change(staff, { journal_setting_id, ...before })
      }
    },
  })

  return { listed }
}
