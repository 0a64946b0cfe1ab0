/*
 * Checks that the changes stored about number 7 in company 1001 add up to the right state on each
 * day. `openPlaces` gives every test a house of its own with the same two changes: A as clerk from
 * 1 March without end, and B for April only. The tests then add, undo or end changes and read the
 * state back through `on`.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { datedChanges } from './dated-changes.ts'

const me = { customer_id: 1001 }
const [HIRED, LENT, MOVED] = [1, 2, 3]

function openPlaces() {
  const house = openTestHouse()
  const places = datedChanges<{ depart: string; post: string }>(house, 'places')
  const add = (from: string, change: object, cause: number, until = '') =>
    places.add(me, { about: 7, from, until, change, cause })
  // Joins the field values of each day, so 'A clerk' is depart and post, and '' means that nothing
  // counts yet.
  const on = (...days: string[]) => days.map((day) => Object.values(places.on(me, 7, day)).join(' '))
  add('2026-03-01', { depart: 'A', post: 'clerk' }, HIRED)
  add('2026-04-01', { depart: 'B' }, LENT, '2026-04-30')
  return { house, places, add, on }
}

it('lays changes over each other by day, each with its own fields and for its own time', () => {
  const { places, add, on } = openPlaces()
  expect(on('2026-02-28', '2026-03-01', '2026-03-31', '2026-04-01', '2026-04-30', '2026-05-01')).toEqual([
    ...['', 'A clerk', 'A clerk', 'B clerk', 'B clerk', 'A clerk'],
  ])
  // Whatever is written later may count earlier; of one day the last word holds.
  add('2026-03-10', { depart: 'C', post: 'head' }, MOVED)
  add('2026-03-10', { depart: 'D' }, MOVED)
  // On 30 April the loan lies over D but brings no post, so 'head' shows through; on 1 May it has
  // ended and D is back.
  expect(on('2026-03-09', '2026-03-10', '2026-04-30', '2026-05-01')).toEqual([
    ...['A clerk', 'D head', 'B head', 'D head'],
  ])
  const placeOf = places.all(me)
  expect([placeOf(7, '2026-04-10'), placeOf(8, '2026-04-10')]).toEqual([{ depart: 'B', post: 'head' }, {}])
  expect(places.on({ customer_id: 1002 }, 7, '2026-04-10')).toEqual({})
})

it('takes back what one cause has brought, and leaves all others', () => {
  const { places, add, on } = openPlaces()
  add('2026-04-10', { post: 'head' }, MOVED)
  expect(places.undo(me, LENT)).toMatchObject([{ about: 7, from: '2026-04-01', change: { depart: 'B' } }])
  expect(on('2026-04-10')).toEqual(['A head'])
  // What nothing has brought, nothing takes back.
  add('2026-04-11', { depart: 'E' }, 0)
  expect(places.undo(me, 0)).toEqual([])
  expect(on('2026-04-11')).toEqual(['E head'])
})

it('ends all that was and was to come for who begins anew', () => {
  const { places, add, on } = openPlaces()
  add('2026-06-01', { post: 'head' }, MOVED)
  // Cuts all three changes off at 14 April, June's too, which then ends before it begins and never
  // counts. It has to come before the next `add`, or F would be cut off as well.
  places.end(me, 7, '2026-04-14')
  add('2026-04-15', { depart: 'F' }, HIRED)
  expect(on('2026-04-14', '2026-04-15', '2026-06-01')).toEqual(['B clerk', 'F', 'F'])
  places.forget(me, 7)
  expect(places.of(me, 7)).toEqual([])
})

it('tells open windows of changes to what they show', async () => {
  const { house, places, add } = openPlaces()
  house.service.for('staff_roster').get('places/one', {}, () => places.on(me, 7, '2026-04-01'))
  const personnel = house.as(5)
  // Has to come before the change: this read is what ties the window to 1001/places/7.
  await personnel.get('places/one')
  add('2026-04-01', { depart: 'G' }, MOVED)
  await expect
    .poll(() => personnel.pushed)
    .toContainEqual(expect.objectContaining({ action: 'record_changes', of: ['1001/places/7'] }))
})
