/*
 * Checks the way of the clock settings from the stored form into the one for editing, and back
 * into what is sent.
 */
import { expect, it } from 'vitest'
import { readClock, sentClock } from './clock.ts'

// 60 from `clock_range_data` beats the 10 beside it, while 20 stays, having no deeper value. Hours
// "8" and minutes 5 become 08:05 and are split again for sending. An emptied `clock_on_after` is
// sent empty, but an emptied `relax_off` as zeros.
it('reads what lies deeper first, and sends all of it as text, also what is switched off', () => {
  const form = readClock({
    clock_on_front: 10,
    clock_off_after: 20,
    clock_range_data: { clock_on_front: 60 },
    relaxed_data: { clock_relax_on_h: '8', clock_relax_on_m: 5 },
    relaxed_open: '0',
    minutes_of_serious_miners: 90,
  })
  expect(form).toMatchObject({
    clock_on_front: 60,
    clock_on_after: 300,
    clock_off_after: 20,
    relax_on: '08:05',
    relax_off: '00:00',
  })
  expect(sentClock(7, { ...form, clock_on_after: '', relax_off: '' })).toMatchObject({
    attendance_group_id: 7,
    clock_on_front: '60',
    clock_on_after: '',
    relaxed_open: '0',
    clock_relax_once: '1',
    clock_relax_on_h: '8',
    clock_relax_on_m: '5',
    clock_relax_off_h: '0',
    clock_relax_off_m: '0',
    minutes_seriously_late: '30',
    minutes_of_serious_minors: '90',
  })
  expect(readClock(null)).toMatchObject({ relax_on: '00:15', clock_on_front: 300 })
})
