import dayjs from 'dayjs'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { orNum, orText } from '../input.ts'
import { DAY } from './news.ts'

/** Once a year the clocks are put back. */
const LONGEST_DAY = 25 * 3_600_000

/** At midnight, open windows count their days anew. */
export function turnOfDay({ service, people, jobs }: House) {
  const { clock, news } = service
  const turning = jobs.later('turn of the day', turn, { within: LONGEST_DAY })
  function turn() {
    for (const { customer_id } of people.companies()) news.changed(customer_id, DAY)
    wait()
  }
  const wait = () => turning.at(dayjs(clock.now()).add(1, 'day').format('YYYY-MM-DD 00:00:00'), 0)
  service.steps('turn of the day', [wait])
}

/** Lets tests move the clock: to a time, or on by days and minutes. What falls due on the way is done. */
export function clockControl({ service, jobs }: House) {
  const { clock } = service
  service.control('clock', { to: orText(), days: orNum(), minutes: orNum() }, (_, { to, days, minutes }) => {
    const ms = to ? Date.parse(to.replace(' ', 'T')) - clock.now() : (days * 1_440 + minutes) * 60_000
    if (!Number.isFinite(ms)) refuse('时间格式不正确')
    clock.advance(ms)
    service.afterCommit(jobs.catchUp)
    return { now: clock.stamp() }
  })
}
