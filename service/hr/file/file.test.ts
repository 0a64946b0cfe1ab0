/*
 * Runs the file of an employee through the same calls that a client makes, against a fresh test
 * house for each test. Most tests read the file, send a change by its `method` number and read the
 * file again. Results that depend on the day rest on the clock of the house, which one test moves
 * forward.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'

it('keeps what an employee works as, and shows it by name', async () => {
  const house = openTestHouse()
  // `as(5)` makes the calls, while `as(3)` supplies the employee whose file is changed.
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const info = async () =>
    (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as Record<string, never> & {
      info: Record<string, unknown>
      post_list: { post_id: number; post_name: string }[]
    }
  const { info: before, post_list } = await info()
  // Sends back the whole file as read, with the changes on top. `job` comes last, so it can
  // replace even `method`, as the call with 99 does.
  const change = (job: object) =>
    personnel.post('desktop/hr.Staff/modify', { ...before, method: 1, staff_id, ...job })
  // A post other than the present one, or the test couldn't tell whether the change was stored.
  const post = post_list.find(({ post_id }) => post_id !== before.post_id)!
  // Province, city and district in this order. The third comes back as `work_area`, and the second
  // gives the name in `work_city_cn`.
  const city_ids = [440000, 440300, 440305]
  expect(await change({ post_id: post.post_id, city_ids, code: 'VQ-003' })).toMatchObject({ code: 200 })
  expect((await info()).info).toMatchObject({
    code: 'VQ-003',
    post_name: post.post_name,
    work_area: 440305,
    work_city_cn: '深圳市',
    depart_id: before.depart_id,
  })

  // An empty department gets through the reading of the fields and is refused by change 1 itself.
  expect(await change({ depart_id: '' })).toMatchObject({ code: 422, msg: '请选择部门' })
  // No change is known by 99, so the choice by `method` refuses.
  expect(await change({ method: 99 })).toMatchObject({ code: 422 })
  // The employee himself gets no answer to this call, not even about his own file.
  expect(await house.as(3).get('desktop/hr.Staff/info', { type: 0, staff_id })).toMatchObject({ code: 422 })
})

it('keeps how somebody is employed, and lets nobody retire too early', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const modify = (method: number, given: object) =>
    personnel.post('desktop/hr.Staff/modify', { method, staff_id, ...given })
  const info = async () =>
    ((await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as { info: object }).info

  // Fixed days, so that the length of service below can be told exactly.
  const began = {
    entry_time: '2024-01-31',
    company_age_start_time: '2024-01-31',
    to_formal_time: '2024-03-02',
  }
  const status = { ...(await info()), ...began }
  // `checkComplete` asks for a reason only of who is LEFT, so this call also shows that the reason
  // is asked for before anything is stored.
  expect(await modify(2, { ...status, employee_status: 55 })).toMatchObject({ msg: '请选择离职原因' })
  expect(await modify(2, { ...status, probation_type: 70 })).toMatchObject({ code: 200 })
  // `si_ling` runs from `company_age_start_time` to today by the clock of the house, not to the
  // real day.
  expect(await info()).toMatchObject({
    entry_time: '2024-01-31',
    probation_type_cn: '一个月',
    si_ling: '2年1个月',
  })

  const retired = { is_retire: 1, retire_time: '2026-03-01' }
  // Matches any refusal for age, whatever age and day its text names.
  const early = { code: 422, msg: expect.stringContaining('未满') as string }
  // The first call checks as of today, the second as of the day that is sent.
  expect(await personnel.post('desktop/hr.StaffJob/isRetire', { staff_id })).toMatchObject(early)
  expect(await modify(3, retired)).toMatchObject(early)
  // Born on 1950-01-01 he is 76 on 2026-03-01, so the same retirement now passes.
  await modify(4, { ...(await info()), birth: '1950-01-01' })
  expect((await modify(3, retired)).code).toBe(200)
  expect(await info()).toMatchObject(retired)

  // Who doesn't do it after all has no day for it; who has one retires by himself.
  await modify(3, { ...retired, is_retire: 0 })
  // The day sent was the one on file, so switching off the flag cleared it too.
  expect(await info()).toMatchObject({ is_retire: 0, retire_time: '' })
  // Gives how many retire within 30 days and how many have retired.
  const soon = async () => {
    const { data } = await personnel.post('desktop/hr.Staff/list', { expire_retire_days: 30 })
    const { retire_count, expiration_reminder_list, list } = data as {
      retire_count: number
      expiration_reminder_list: { list: { count: number }[] }
      list: { total: number }
    }
    // The count in the reminders must agree with the list itself at every call.
    expect(expiration_reminder_list.list[4]!.count).toBe(list.total)
    return [list.total, retire_count]
  }
  // He turns sixty on 2026-04-01, which is within the 30 days.
  await modify(4, { ...(await info()), sex: 1, birth: '1966-04-01' })
  expect(await soon()).toEqual([1, 0])
  // One day before that birthday he is 59, so the day is refused even without `is_retire`.
  expect(await modify(3, { retire_time: '2026-03-31' })).toMatchObject(early)
  // A later day that was agreed on takes the place of the birthday, and he drops out of the next
  // 30 days.
  await modify(3, { retire_time: '2026-05-01' })
  expect(await soon()).toEqual([0, 0])
  // Now 2026-05-01 is eleven days off, so he is listed again.
  house.to('2026-04-20')
  expect(await soon()).toEqual([1, 0])
  // On the day itself he moves from the list to the retired, though no call has set `is_retire`.
  house.to('2026-05-01')
  expect([await soon(), await info()]).toMatchObject([[0, 1], { is_retire: 1 }])
})

it('keeps what somebody brings with him, each record with its person', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const [{ staff_id }, other] = [house.as(3), house.as(4)]
  // `given` comes last, so a record can bring another `staff_id`, which the loop below uses.
  const modify = (method: number, given: object) =>
    personnel.post('desktop/hr.Staff/modify', { method, staff_id, ...given })
  const info = async () =>
    (
      (await personnel.get('desktop/hr.Staff/info', { type: 2, staff_id })).data as {
        info: Record<string, Record<string, unknown>[]>
      }
    ).info

  // For each kind: the number that saves, the number that removes, its list in the file, its id, a
  // record, and the refusal when the required field is missing.
  const kinds = [
    [5, 14, 'staffWork', 'staff_work_id', { work_unit: '远山商贸' }, '请输入工作单位'],
    [6, 15, 'staffEducation', 'staff_education_id', { school: '东湖大学', education: 407 }, '请输入毕业院校'],
    [7, 16, 'staffFamily', 'staff_family_id', { full_name: '陈建国' }, '请输入姓名'],
    [8, 17, 'staffTraining', 'staff_training_id', { training_name: '安全培训' }, '请输入培训名称'],
  ] as const
  for (const [save, remove, list, id, record, missing] of kinds) {
    const before = (await info())[list]!
    expect(await modify(save, {})).toMatchObject({ code: 422, msg: missing })
    expect(await modify(save, { ...record, [id]: '' })).toMatchObject({ code: 200 })
    // The new record is the one whose id wasn't there before. An empty id, as sent above, adds a
    // record.
    const added = (await info())[list]!.find((one) => !before.some((old) => old[id] === one[id]))!
    expect(added).toMatchObject(record)
    // A record can be neither saved nor removed under the number of somebody else.
    for (const method of [save, remove])
      expect(await modify(method, { ...added, staff_id: other.staff_id })).toMatchObject({ code: 422 })
    // Saving with an id changes that record, so the list is longer by one and not by two.
    await modify(save, { ...added, custom: '[]' })
    expect((await info())[list]).toHaveLength(before.length + 1)
    await modify(remove, { [id]: added[id] })
    // Equal to the list at the start, so the removal took nothing else with it.
    expect((await info())[list]).toEqual(before)
  }

  // Lists of employees show the highest degree.
  await modify(6, { ...(await info()).staffEducation![0], school: '云岭财经大学', education: 407 })
  // Changing a school changes what the file itself shows.
  expect(await info()).toMatchObject({ school: '云岭财经大学', education: 407 })
  // A second, lower degree. Once the higher one is removed below, the file must fall back on this
  // one.
  await modify(6, { school: '东湖中专', education: 403, education_type: 36 })
  await modify(
    15,
    (await info()).staffEducation!.find(({ school }) => school === '云岭财经大学')!,
  )
  expect(await info()).toMatchObject({ school: '东湖中专', education: 403 })
  await modify(15, (await info()).staffEducation![0]!)
  // With no school left the file is empty again and doesn't keep the last degree.
  expect(await info()).toMatchObject({ school: '', education: 0 })

  // What the company certifies of him is something else.
  const certificate = 'desktop/hr.StaffContinueEducation'
  await personnel.post(`${certificate}/add`, { staff_id, cert_name: '项目管理' })
  const { data } = await personnel.get(`${certificate}/list`, { staff_id })
  expect(data).toMatchObject({ list: [{ cert_name: '项目管理' }] })

  const evaluation = 'desktop/hr.StaffSelfEvaluation'
  // The second edit replaces the first, so one evaluation is left.
  for (const character of ['沉稳', '开朗'])
    await personnel.post(`${evaluation}/edit`, { staff_id, character })
  expect((await personnel.get(`${evaluation}/info`, { staff_id })).data).toMatchObject({
    info: { character: '开朗' },
  })
})

it("keeps answers to the company's fields that another form has given meanwhile", async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const info = async () =>
    (
      (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
        info: { custom: string; depart_id: number }
      }
    ).info
  const before = await info()
  // The answers to two company fields, one in the part `post` and one in `contact`, as one text.
  const both = (seat: string, way: string) =>
    JSON.stringify([
      { k: 1, l: 'post', v: seat },
      { k: 3, l: 'contact', v: way },
    ])
  // Both began from the same answers.
  const modify = (method: number, custom: string) =>
    personnel.post('desktop/hr.Staff/modify', { ...before, method, staff_id, custom })
  await modify(1, both('A12', ''))
  // This form still has the seat empty, but change 9 is about `contact`, so A12 has to survive it.
  await modify(9, both('', '骑行'))
  expect(JSON.parse((await info()).custom)).toMatchObject([{ v: 'A12' }, { v: '骑行' }])
})

it('makes up nothing for the tax office about somebody of whom little is known', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { depart_id } = house.people.staff(house.as(3).staff_id)!
  // Sex and education are left out on purpose, as the report has to show them empty.
  const traveller = { real_name: '江晚晴', mobile: '13911112222', id_card_type: 4, depart_id }
  await personnel.post('desktop/hr.Staff/add', { ...traveller, entry_time: '2026-03-01' })
  const { staff_id } = house.people.everybody().find(({ real_name }) => real_name === '江晚晴')!
  const report = async (of: number) =>
    ((await personnel.get('desktop/hr.Staff/info', { type: 9, staff_id: of })).data as { info: object }).info
  expect(await report(staff_id)).toMatchObject({ real_name: '江晚晴', education: '', sex: '' })

  // Each is reported as himself.
  const both = [house.as(3).staff_id, staff_id]
  const send = 'desktop/customer.CustomerPaySubmittingPersonnel/setStaffPersonalTax'
  // Both reports are sent before either is read again, so one overwriting the other would show.
  for (const one of both) await personnel.post(send, { ...(await report(one)), id_card: `E${one}` })
  for (const one of both) expect(await report(one)).toMatchObject({ staff_id: one, id_card: `E${one}` })

  // Whoever reported them goes on doing so when the company gets a sister.
  const companies = async () =>
    (await personnel.get('desktop/customer.CustomerPaySubmittingPersonnel/dropDown')).data as {
      depart_list: { customer_name: string }[]
    }
  const { depart_list: before } = await companies()
  await personnel.post('desktop/customer.CustomerContractCompany/add', { company_name: '云帆分公司' })
  // The list from before the new company must come back unchanged.
  expect((await companies()).depart_list).toEqual(before)
})
