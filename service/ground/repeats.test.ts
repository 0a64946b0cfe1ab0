/*
 * Sends calls to a test house whose three routes add to one list of notes, and reads from the
 * count in each answer whether a note was really added. The first test follows one number through
 * repeats, other callers, other paths and the passing of time. The second asks about a call
 * before, during and after it. Each test opens a house of its own, so the number they share starts
 * unknown in both.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { refuse, type Tell } from '../frame.ts'
import { orText } from '../input.ts'
import { openTestHouse } from '../testing.ts'

/** Notes that everybody may leave. `slow` takes its time after the commit, as workbooks do. */
function open() {
  const house = openTestHouse()
  const notes: string[] = []
  const keep = (text: string) => {
    if (!text) refuse('请填写内容')
    // `push` gives the new length, so a repeated call that ran again would answer with a higher
    // count.
    return { count: notes.push(text) }
  }
  house.service.post('notes/add', { text: orText() }, (_, { text }) => keep(text))
  house.service.post('notes/copy', { text: orText() }, (_, { text }) => keep(text))
  house.service.post('notes/slow', { text: orText() }, (_, { text }) => async (tell: Tell) => {
    tell(1, 4)
    await pause(5)
    return keep(text)
  })
  return { house, notes }
}
const call_number = crypto.randomUUID()

it.each(['notes/add', 'notes/slow'])('does once what is asked twice under one number: %s', async (path) => {
  const { house, notes } = open()
  const me = house.as(3)
  const add = (who = me, input: object = {}) => who.post(path, { text: '买票', call_number, ...input })
  // A refusal isn't kept, so the same number still adds the note on the next line.
  expect(await add(me, { text: '' })).toMatchObject({ code: 422 })
  const [first, meanwhile] = await Promise.all([add(), add()])
  expect([first, meanwhile, await add()]).toEqual(
    Array(3).fill({ code: 200, msg: 'success', data: { count: 1 } }),
  )
  // On another device he is the same person; a number means nothing in anybody else's hands or in another call.
  expect((await add(house.signIn(3, 'phone'))).data).toEqual({ count: 1 })
  expect((await add(house.as(4))).data).toEqual({ count: 2 })
  expect((await me.post('notes/copy', { text: '买票', call_number })).data).toEqual({ count: 3 })
  // Without a number, or with one that others might choose as well, each is meant.
  await add(me, { call_number: undefined })
  // The notes so far are 1 for account 3, 1 for account 4, 1 through the other path and 1 without
  // a number; these two make 6.
  await add(me, { call_number: '1' })
  await add(me, { call_number: '1' })
  expect(notes).toHaveLength(6)

  house.service.clock.advance(8 * 86_400_000)
  // Old calls are deleted when a new outcome is kept, not when one is looked up. This call, the
  // 7th note, clears what is older than 7 days, so the old number then adds the 8th.
  await add(me, { call_number: crypto.randomUUID() })
  expect((await add()).data).toEqual({ count: 8 })
})

it('tells its caller whether a call has arrived, and how far it is', async () => {
  const { house } = open()
  const ask = async (who: number) =>
    (await house.as(who).get('desktop/home.AnsweredCall/find', { call_number })).data
  expect(await ask(3)).toEqual({ outcome: null })
  await house.as(3).post('notes/add', { text: '买票', call_number })
  expect(await ask(3)).toEqual({ outcome: { code: 200, msg: 'success', data: { count: 1 } } })
  expect(await ask(4)).toEqual({ outcome: null })

  // Not awaited, so that the next question arrives during the pause, after `tell(1, 4)`.
  const slow = house.as(4).post('notes/slow', { text: '买票', call_number })
  expect(await ask(4)).toEqual({ outcome: null, progress: { done: 1, total: 4 } })
  await slow
  expect(await ask(4)).toEqual({ outcome: { code: 200, msg: 'success', data: { count: 2 } } })
})
