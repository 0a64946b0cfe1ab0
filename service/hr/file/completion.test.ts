/*
 * Plays both sides of completing a file: personnel writes to it by modify calls, while the
 * employee opens the page that asks her for some parts and hands it in. The helpers share one
 * house and one staff_id. `look` sends an invitation and remembers the answers as the page showed
 * them, so a test can let personnel write between her opening the page and handing it in.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'

/** Chen is asked for some parts of her file, and has the page open. */
async function open(remind_list_cn: string) {
  const house = openTestHouse({ control: true })
  const [chen, personnel] = [house.as(3), house.as(5)]
  const { staff_id } = chen
  async function file() {
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 2, staff_id })
    return (data as { info: Record<string, unknown> & { staffEducation: Record<string, unknown>[] } }).info
  }
  // Sends the whole present file with the changes laid over it, so that fields which a test
  // doesn't name keep their values.
  const write = async (method: number, changes: object) => {
    const form = { ...(await file()), ...changes, method, staff_id }
    expect(await personnel.post('desktop/hr.Staff/modify', form)).toMatchObject({ code: 200 })
  }
  async function look() {
    await chen.post('control/invite_archives', { remind_list_cn })
    const { data } = await chen.post('site/archives/asked')
    const { parts } = data as { parts: { part: string; answers: object }[] }
    const began = Object.fromEntries(parts.map(({ part, answers }) => [part, answers])) as Record<
      string,
      object
    >
    return {
      began,
      // `began` is what she was shown, and goes along unchanged. Parts that a test doesn't name
      // are handed in just as they began.
      handIn: (answers: object) =>
        chen.post('site/archives/handIn', { began, answers: { ...began, ...answers } }),
    }
  }
  return { house, file, write, look }
}

it('writes only what she has changed, whatever personnel has changed meanwhile', async () => {
  const { file, write, look } = await open('联系信息、教育经历、工资卡')
  // The page has to be opened before personnel writes, or her answers wouldn't be out of date.
  const { began, handIn } = await look()
  const now = {
    urgent_contact: '林音',
    urgent_contact_number: '13700000091',
    urgent_relation: '配偶',
    qq: '10002',
  }
  await write(9, now)
  // Her form still holds the old urgent contact and qq. She changed the address and emptied
  // wechat_number, so these two are written and the four values from personnel stay.
  const contact = { ...began.contact, current_address: '文三路218号', wechat_number: '' }
  expect(await handIn({ contact, education: [{ school: '滨海学院' }] })).toMatchObject({ code: 200 })
  expect(await file()).toMatchObject({
    ...{ ...now, current_address: '文三路218号', wechat_number: '' },
    staffEducation: expect.arrayContaining([expect.objectContaining({ school: '滨海学院' })]) as unknown[],
  })
})

it('keeps the degree that somebody has told of, whatever his schools repeat', async () => {
  const { file, write, look } = await open('学历、教育经历')
  const [school] = (await file()).staffEducation
  expect(await file()).toMatchObject({ education: school!.education })
  const doctor = 407
  const { handIn } = await look()
  await handIn({ base: { education: doctor } })
  // Saving the school again with its own, unchanged degree mustn't bring that degree back into the
  // file.
  await write(6, { ...school, remarks: '夜校' })
  expect(await file()).toMatchObject({ education: doctor, school: school!.school })

  // Once no school is left, the next one is where she got it.
  for (const one of (await file()).staffEducation) await write(15, one)
  expect(await file()).toMatchObject({ education: doctor, school: '' })
  await (await look()).handIn({ education: [{ school: '东湖大学' }] })
  const [only] = (await file()).staffEducation
  // She named just the school, so the new row takes the degree from her file, and full_time stays
  // empty and not 0.
  expect(only).toMatchObject({ education: doctor, full_time: '', full_time_cn: '' })
  expect(await file()).toMatchObject({ education: doctor, school: '东湖大学', education_full_time: '' })
  // From then on it is put right there.
  await write(6, { ...only, education: 406, full_time: 0 })
  expect(await file()).toMatchObject({ education: 406, education_full_time: 0 })
})
