/*
 * Checks that answers in the fields a company has defined for itself survive when another source
 * fills in only some of them. Both tests start from open, which hires somebody and returns write
 * to store one answer and answers to read all that are filled in. Each stores two answers, lets a
 * phone registration or an imported sheet supply others, and compares the complete result, so a
 * lost answer fails as surely as a wrong one.
 */
import { expect, it, vi } from 'vitest'
import { writeLines } from '../../ground/workbooks.ts'
import { openTestHouse } from '../../testing.ts'

/** Somebody who has just begun, with the company's own fields by their names. */
async function open() {
  const house = openTestHouse()
  const me = house.as(5)
  const mobile = '13900000001'
  const { depart_id } = house.people.staff(me.staff_id)!
  const ye = { real_name: '叶知秋', mobile, depart_id, id_card_type: 4, entry_time: '2026-03-11' }
  await me.post('desktop/hr.Staff/add', { ...ye, is_register: 1 })
  const { staff_id } = house.people.everybody().find((one) => one.mobile === mobile)!
  interface Answer {
    k: number
    n: string
    v: string
  }
  // Reads the file anew on each call, so that answers and write work with what is stored at that
  // moment.
  const file = async () =>
    (await me.get('desktop/hr.Staff/info', { type: 2, staff_id })).data as {
      info: { custom: string }
      custom: Record<string, Answer[]>
    }
  // The fields are flattened once, each with the name of the part it stands in, because saving
  // needs that part as l beside the key k.
  const fields = Object.entries((await file()).custom).flatMap(([part, some]) =>
    some.map((one) => ({ ...one, part })),
  )
  const field = (name: string) => fields.find(({ n }) => n === name)!
  return {
    ...{ house, me, staff_id, ye, field },
    async write(name: string, v: string) {
      const { k, part: l } = field(name)
      // The part of the file decides which method saves it: a field in base goes with 4, one in
      // contact with 9.
      const method = { post: 1, base: 4, contact: 9 }[l]
      const { info } = await file()
      // Only the one answer is sent. Two calls in a row therefore already rely on the first answer
      // being kept.
      const custom = JSON.stringify([{ k, l, v }])
      expect(await me.post('desktop/hr.Staff/modify', { ...info, method, staff_id, custom })).toMatchObject({
        code: 200,
      })
    },
    async answers() {
      // The stored answers are a JSON string with keys only. They are matched to the names, and
      // empty ones are left out.
      const stored = JSON.parse((await file()).info.custom) as Answer[]
      return Object.fromEntries(
        fields.flatMap(({ k, n }) => stored.flatMap((one) => (one.k === k && one.v ? [[n, one.v]] : []))),
      )
    },
  }
}

it('keeps what else stands in the fields of the company when a registration answers some of them', async () => {
  const { me, staff_id, ye, write, answers, field } = await open()
  await write('工位号', 'A12')
  await write('工服尺码', 'L')

  const phone = async <T>(name: string, input: object, files?: Parameters<typeof me.post>[2]) => {
    const reply = await me.post(`phone/entry.Registration/${name}`, input, files)
    expect(reply).toMatchObject({ code: 200 })
    return reply.data as T
  }
  const { mobile } = ye
  await phone('code', { mobile })
  // The code leads to a message whose address holds the parameters that send needs to know the
  // registration.
  const [message] = await phone<{ address: string }[]>('messages', { mobile, code: '888888' })
  const where = Object.fromEntries(new URL(message!.address).searchParams)
  const own = (name: string) => `custom_${field(name).k}`
  const person = { real_name: ye.real_name, id_card_type: 4, id_card: 'E1' }
  const contact = { mobile, urgent_contact: '叶平', urgent_contact_number: '13700000090' }
  // One field is sent blank, one is new, and 工位号 isn't mentioned. Neither the blank nor the
  // omission may remove what is stored.
  const told = {
    base: { ...person, [own('工服尺码')]: '' },
    contact: { ...contact, [own('通勤方式')]: ['地铁'] },
  }
  const sign = { field: 'sign', name: 'sign.png', type: 'image/png', bytes: Buffer.from('x') }
  await phone('send', { ...where, answers: told }, [sign])
  const { data } = await me.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  const { staff_employee_id } = data as { staff_employee_id: number }
  // The answers are compared only after the induction, when the registration has been taken over
  // into the file.
  await me.post('desktop/hr.StaffEmployee/batchInduction', { staff_employee_id: [staff_employee_id] })
  expect(await answers()).toEqual({ 工位号: 'A12', 工服尺码: 'L', 通勤方式: ['地铁'] })
})

it('keeps them when a sheet answers one of them for somebody who comes back', async () => {
  const { me, staff_id, ye, write, answers } = await open()
  await write('工位号', 'A12')
  await write('工服尺码', 'L')
  await me.post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  // The sheet has a column for just one of the two fields: its XL replaces L, and A12 must stay.
  const book = await writeLines('员工', [], [
    { cells: ['姓名', '手机号码', '部门', '入职日期', '工服尺码'] },
    { cells: [ye.real_name, ye.mobile, '测试部', '2026-03-11', 'XL'] },
  ]) // prettier-ignore
  await me.post('desktop/excel.Excel/importStaffInfo', {}, [book])
  await vi.waitFor(async () =>
    expect((await me.get('desktop/excel.Excel/checkImportStaffInfo')).data).toMatchObject({ success: 1 }),
  )
  expect(await answers()).toEqual({ 工位号: 'A12', 工服尺码: 'XL' })
})
