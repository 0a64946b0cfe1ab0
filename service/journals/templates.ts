/*
 * Stores the templates and decides who may write on one, who has to, and who looks after it.
 * `openTemplates` wraps a record store and adds these questions to its methods; writers and exempt
 * people are kept as comma-separated ids and become audiences when a question is asked. May and
 * must differ on purpose of the rules: being exempt frees somebody from the duty but doesn't take
 * away the right.
 */
import { type Member, refuse } from '../frame.ts'
import { type Audience, audienceOf, isMeant } from '../ground/audience.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, num, orMade, orNum, orText } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { CycleType } from './cycles.ts'
import { form } from './fields.ts'

/**
 * Serves twice: as the shape of what Add and Edit accept, and as part of the stored fields. Owner,
 * status, is_top and is_default are left out, so the form can't set them.
 */
export const template = {
  name: must('请填写日志标题'),
  sub_name: orText(),
  form,
  written_by_staff_id: orMade,
  written_by_depart_id_for_front_end: orMade,
  white_list_for_staff_id: orMade,
  white_list_for_depart_id_for_front_end: orMade,
  type: orNum(CycleType.daily),
  end_time_type: orNum(1),
  end_time_day: orText('1'),
  end_time: orText('10:00'),
  is_remind: orNum(),
  remind_time_day: orText('1'),
  remind_time: orText('10:00'),
  skip_weekend: orNum(),
  skip_festival: orNum(),
  is_multiple: orNum(1),
  is_modify: orNum(1),
  is_notice: orNum(1),
  icon: orText(),
  recipient_staff_id: orMade,
  cc_staff_id: orMade,
}

/**
 * Empty parts become 0 and words NaN, and both are dropped with the duplicates: '3,,x,3,8' gives
 * [3, 8], and '' gives [].
 */
export const numbers = (text: string) => [...new Set(text.split(',').map(Number).filter(Boolean))]
const range = (staff: string, departs: string): Audience => ({
  all: 0,
  staff: numbers(staff),
  departs: numbers(departs),
})

/** What journals are written on, and by whom. */
export function openTemplates(house: House) {
  const { people } = house
  const kept = records(house, 'journal_templates', {
    id: 'journal_setting_id',
    fields: {
      ...template,
      /** Who looks after it. */
      owner_staff_id: num,
      status: orNum(1),
      is_top: orNum(),
      /** Of the system: everybody may write on it, and nobody has to. */
      is_default: orNum(),
    },
    by: ['owner_staff_id', 'status'],
    search: ['name'],
    // The names are derived from the owner's id, so they follow a transfer. A default template
    // shows none, and an unknown owner gives an empty text.
    show: ({ owner_staff_id, is_default }) => {
      const owner = is_default ? '' : (people.staff(owner_staff_id)?.real_name ?? '')
      return { owner_staff_name: owner, create_staff_name: owner }
    },
  })
  type Me = Pick<Member, 'staff_id' | 'customer_id'>
  type Template = ReturnType<typeof kept.one>

  const writers = (one: Template): Audience =>
    range(one.written_by_staff_id, one.written_by_depart_id_for_front_end)
  const exempt = (one: Template): Audience =>
    range(one.white_list_for_staff_id, one.white_list_for_depart_id_for_front_end)
  // Looks at neither status nor is_default; callers that care about these test them themselves.
  const mustWrite = (one: Template, staff: Staff) =>
    isMeant(people, staff, writers(one)) && !isMeant(people, staff, exempt(one))
  /** Whoever is known already, but begins later, doesn't write yet. */
  function writersOf(one: Template, customer_id: number) {
    // Both are worked out once, before the filter goes through the staff. Dates compare as text,
    // and somebody whose entry_date is today already counts.
    const [today, others] = [house.service.clock.today(), exempt(one)]
    return audienceOf(people, customer_id, writers(one)).filter(
      (staff) => staff.entry_date <= today && !isMeant(people, staff, others),
    )
  }

  // The exempt list isn't asked here. Status 1 is needed for default templates, too.
  const mayWrite = (one: Template, staff: Staff) =>
    one.status === 1 && (one.is_default === 1 || isMeant(people, staff, writers(one)))
  return {
    ...kept,
    mustWrite,
    mayWrite,
    writersOf,
    /** Those on which somebody can write. */
    writable: (me: Me) => {
      const staff = people.staff(me.staff_id)!
      return kept.all(me, { status: 1 }).filter((one) => mayWrite(one, staff))
    },
    /** One that the person looks after. */
    own(me: Me, id: number): Template {
      // `refuse` doesn't return, so whoever goes on from here has a template whose owner is the
      // caller.
      const found = kept.one(me, id)
      return found.owner_staff_id === me.staff_id ? found : refuse('只有模板管理者可以进行该操作')
    },
    /** Those whose journals somebody gets; of the templates `got` he has some already. */
    readBy: (me: Me, got: ReadonlySet<number>) =>
      kept
        .all(me, {})
        .filter(
          (one) => got.has(one.journal_setting_id) || numbers(one.recipient_staff_id).includes(me.staff_id),
        ),
    // Pinned ones come first, as 1 - 0 is positive for the later one; the sort is stable, so
    // equals keep the order of the store.
    managed: (me: Me) =>
      kept.all(me, { owner_staff_id: me.staff_id }).toSorted((one, other) => other.is_top - one.is_top),
  }
}
export type Templates = ReturnType<typeof openTemplates>
export type Template = ReturnType<Templates['one']>
