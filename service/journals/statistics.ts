import { bitByBit } from '../ground/bit-by-bit.ts'
import { monthDay } from '../ground/days.ts'
import type { House } from '../house.ts'
import { CycleType } from './cycles.ts'
import type { Dues } from './dues.ts'
import type { Journals, Me } from './journals.ts'
import type { Stretch } from './stretches.ts'
import { numbers, type Template } from './templates.ts'

/** Who has written in time and who hasn't, as far as somebody may know. */
export function openStatistics({ people }: House, journals: Journals, dues: Dues) {
  /** Who looks after a template may read all that is written on it, others what they got. */
  const readerOf = ({ staff_id }: Me, { owner_staff_id }: Template) =>
    owner_staff_id === staff_id ? undefined : staff_id
  /** Its recipients learn who is missing, too. */
  const seesMissing = (me: Me, template: Template) =>
    !readerOf(me, template) || numbers(template.recipient_staff_id).includes(me.staff_id)
  /** How a stretch stands for somebody. */
  function standing(me: Me, template: Template) {
    const [reader, isTold] = [readerOf(me, template), seesMissing(me, template)]
    return (stretch: Stretch) => ({
      stretch,
      submit: dues.countInTime(stretch, reader),
      fault: isTold ? dues.countMissing(stretch, template) : 0,
    })
  }

  const stretchesFor = (me: Me, template: Template) =>
    dues.stretches(template.journal_setting_id, readerOf(me, template))

  function cycles(me: Me, template: Template) {
    journals.seen(me)
    const all = stretchesFor(me, template)
    return async () => {
      const found = await bitByBit(all, standing(me, template))
      return found.map(({ stretch: { type, day, start, end }, submit, fault }) => ({
        type,
        time:
          type === CycleType.daily
            ? monthDay(day)
            : `${monthDay(start.slice(0, 10))}-${monthDay(end.slice(0, 10))}`,
        full_time: end,
        full_range: { start, end },
        submit,
        answer: fault,
      }))
    }
  }

  /** The card of a template: how it stands in the newest stretch or, of one's own, how it went in all of them. */
  function card(me: Me, template: Template, isOwn = false) {
    journals.seen(me)
    const { journal_setting_id: id } = template
    const own = dues.record(me.staff_id, id)
    const [newest] = isOwn ? [] : stretchesFor(me, template)
    const { submit, fault } = isOwn ? own : newest ? standing(me, template)(newest) : { submit: 0, fault: 0 }
    return { ...template, id, submit, fault, curr_cycle_fill: own.curr_cycle_fill }
  }

  /** The people of the stretch that ends then. */
  function peopleIn(me: Me, template: Template, end_time: string) {
    journals.seen(me)
    const all = stretchesFor(me, template)
    const stretch = all.find(({ end }) => end === end_time) ?? all.find(({ start }) => start <= end_time)
    if (!stretch) return { journal_list: [], answer: [] }
    const known = new Map(people.colleagues(me.customer_id).map((staff) => [staff.staff_id, staff]))
    const person = (staff_id: number) => {
      const { real_name = '', avatar = '' } = known.get(staff_id) ?? people.staff(staff_id) ?? {}
      return { staff_id, real_name, avatar }
    }
    return {
      journal_list: dues
        .inTime(stretch, readerOf(me, template))
        .map((one) => ({ ...one, ...person(one.staff_id) })),
      answer: seesMissing(me, template) ? dues.missing(stretch, template).map(person) : [],
    }
  }
  return { cycles, card, people: peopleIn, readerOf }
}
export type Statistics = ReturnType<typeof openStatistics>
