/*
 * Drives the approval lists through the service's calls and compares totals, order and names. Each
 * test opens a house of its own, so ids, clock and files don't carry over from one to the next.
 * `goOut` makes the requests, and the id it returns is what the later calls decide, revoke, urge
 * or attach files to.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'
import { fillApprovals } from './seed.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
interface List {
  total: number
  last_page: number
  data: { approval_title: string; approval_type: number; create_time: string; curr_approval_list: object[] }[]
}

/** Somebody goes out, once a day. */
async function goOut(person: TestPerson, day: string, remarks: string) {
  const times = { start_time: `${day} 14:00`, end_time: `${day} 16:30` }
  const { data } = await person.post(call('sendOutApproval'), { ...times, remarks, sen_addrs: '' })
  return (data as { staff_approval_id: number }).staff_approval_id
}

it('finds requests by text, type, state and time, page by page', async () => {
  const house = openTestHouse()
  const [head, mate] = [house.as(25), house.as(26)]
  const list = async (person: TestPerson, name: string, query: object) =>
    (await person.get(call(name), query)).data as List
  // The query is spread last, so that a case can replace the type 345 set here.
  const sent = (query: object) =>
    list(mate, 'myInitiateApproval', { type: 0, approval_type: '345', ...query })
  // The leader has handled requests before this test; only the growth of this total is checked.
  const before = (await list(head, 'myApproval', { type: '2' })).total

  const ids: number[] = []
  for (let i = 1; i <= 12; i++) {
    // A day passes before each request, so that every one has a creation date of its own for the
    // filters by time. Those with i = 3, 6, 9 and 12 mention Expo, which makes four.
    house.service.clock.advance(86_400_000)
    ids.push(await goOut(mate, `2026-04-0${1 + (i % 2)}`, i % 3 ? `拜访客户${i}` : '参加 Expo 展会'))
  }
  // The first and third are agreed to and the second is refused; nine stay open.
  for (const [index, type] of [1, 2, 1].entries())
    await head.post(call('approvalAction'), { staff_approval_id: ids[index], type })

  // Twelve requests at ten a page leave two for the second page.
  expect(await sent({ page: 2, page_size: '10' })).toMatchObject({
    total: 12,
    last_page: 2,
    data: { length: 2 },
  })
  expect((await sent({})).data[0]).toMatchObject({
    staff_approval_id: ids[11],
    approval_status: '329',
    curr_approval_list: [{ real_name: '冯建国' }],
  })
  // Case is ignored, and a percent sign is plain text that no request contains. A template id
  // outweighs the type, so 345 finds nothing as a template. The end date covers its whole day: the
  // 12th, 13th and 14th give three. Only the three decided requests have a finishing time. The
  // query is compared along with the total so that a failure shows which case it was.
  for (const [query, total] of [
    [{ search_value: 'expo' }, 4],
    [{ search_value: '%' }, 0],
    [{ search_value: '董晓燕' }, 12],
    [{ status: '331' }, 1],
    [{ approval_type: '347' }, 0],
    [{ approval_type: '0', template_id: 345 }, 0],
    [{ beginTime: '2026-03-12', endTime: '2026-03-14' }, 3],
    [{ finishStart: '2026-03-01 00:00:00', finishEnd: '2026-12-31 00:00:00' }, 3],
  ] as const)
    expect([query, (await sent(query)).total]).toEqual([query, total])

  expect((await list(head, 'myApproval', { type: '1' })).total).toBe(9)
  const handled = await list(head, 'myApproval', { type: '2' })
  expect(handled.total).toBe(before + 3)
  // Newest first, so the decisions come back in the order agreed, refused, agreed.
  expect(handled.data.slice(0, 3)).toMatchObject([
    { sa_approval_status: '330' },
    { sa_approval_status: '331' },
    { sa_approval_status: '330' },
  ])
  const stats = await head.post(call('MyApprovalStats'), { type: 2, customer_id: '' })
  expect(stats.data).toMatchObject({ total: 12, wait: 9, finish: 3, list: { wait: { length: 9 } } })
  const month = await mate.get(call('myMonthCountApproval'), { approval_type: 345, month: '2026-03' })
  expect(month.data).toMatchObject({ total: 12, count_data: { type_name: '外出', times: 11 } })
})

it('has her right name where it is still to be decided, and is found by that in any case', async () => {
  const house = openTestHouse()
  const [personnel, head, mate] = [house.as(5), house.as(25), house.as(26)]
  const { staff_id } = mate
  // The ids are made one after the other, and the order of the lists below rests on that.
  const [granted, revoking] = [
    await goOut(mate, '2026-03-16', '拜访'),
    await goOut(mate, '2026-03-17', '参展'),
  ]
  for (const staff_approval_id of [granted, revoking])
    await head.post(call('approvalAction'), { staff_approval_id, type: 1 })
  // Taking back an approved request sends it on its way again, under a title that starts with 撤销.
  await mate.post(call('revoke'), { staff_approval_id: revoking, remarks: '不去了' })
  const { depart_id, real_name: applicant_name } = house.people.staff(staff_id)!
  // The newcomer bears her old name on purpose: correcting hers must not touch a request about
  // somebody else.
  const newcomer = { applicant_name, mobile: '13900000001', sex: 2, entry_date: '2026-04-01', depart_id }
  expect(await mate.post(call('sendEmployeeApproval'), newcomer)).toMatchObject({ code: 200 })
  await mate.get(call('urge'), { staff_approval_id: await goOut(mate, '2026-03-18', '签约') })
  const leave = { applicant: staff_id, expect_dimission_date: '2026-04-30', dimission_reason: 241 }
  await mate.post(call('sendDimissionApproval'), leave)
  // Counts what the leader still has to deal with; a change of name must neither add to it nor
  // take from it.
  const toDo = async () => {
    const { data } = await head.get('desktop/mit.chat/getApproveNoticeList', { deal_type: 1 })
    return (data as { list: object[] }).list.length
  }
  const before = await toDo()

  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  // The whole record goes back as it was read, with nothing but the name changed.
  const right = { ...info, staff_id, real_name: '董小雁' }
  expect(await personnel.post('desktop/hr.Staff/edit', right)).toMatchObject({ code: 200 })
  const found = async (search_value: string) => {
    const { data } = (await mate.get(call('myInitiateApproval'), { type: 0, search_value })).data as List
    return data.map(({ approval_title }) => approval_title)
  }
  const open = ['董小雁的离职申请', '董小雁的外出申请']
  // What was granted stays word for word, and a newcomer has his own name.
  const others = ['董晓燕的入职申请', '撤销：董晓燕的外出申请', '董晓燕的外出申请']
  // Her new name finds all five, as the search also looks up who is called so now. The old one
  // finds just the three whose own text still has it. Both results are cut short because older
  // requests may follow.
  expect((await found('董小雁')).slice(0, 5)).toEqual([...open, ...others])
  expect((await found('董晓燕')).slice(0, 3)).toEqual(others)
  expect(await found('董小雁的离职')).toEqual(open.slice(0, 1))
  const told = JSON.stringify((await head.get('desktop/mit.chat/getApproveNoticeList')).data)
  expect(told).toContain('"approval_title":"董小雁的外出申请"')
  expect(told).toContain('{"field":"申请人","value":"董小雁"}')
  expect(await toDo()).toBe(before)
})

it('takes files along that were uploaded, once, and from nobody else', async () => {
  const house = openTestHouse()
  const [head, mate] = [house.as(25), house.as(26)]
  const upload = async (name: string, type: string) =>
    (await mate.post('api/approval.StaffApproval/annexUpload', {}, [{ name, type, bytes: Buffer.from('x') }]))
      .data as { file_path: string }
  const staff_approval_id = await goOut(mate, '2026-03-16', '提交标书')
  const save = (person: TestPerson, file: object[], file_img: object[] = []) =>
    person.post(call('annexSave'), {
      staff_approval_id,
      staff_id: person.staff_id,
      file: JSON.stringify(file),
      file_img: JSON.stringify(file_img),
    })
  const [paper, picture] = [
    await upload('标书.PDF', 'application/pdf'),
    await upload('现场.jpg', 'image/jpeg'),
  ]

  const again = async () => (await mate.get(call('getNewApproval'), { staff_approval_id })).data
  // What she had filled in is kept with the request; the files saved later must show up in it.
  const kept = { remarks: '提交标书', file: [], file_img: [picture] }
  await mate.post(call('saveApprovalInitPost'), { staff_approval_id, init_post: JSON.stringify(kept) })
  expect(await again()).toMatchObject({ init_post: kept })

  expect((await save(head, [paper])).msg).toBe('只有发起人可以操作')
  // A path that didn't come from an upload is refused.
  expect((await save(mate, [{ file_path: '../../service.db' }])).code).toBe(422)
  // The full path may be missing: the file is known by its `file_path`.
  expect((await save(mate, [{ ...paper, full_file_path: undefined }], [picture])).code).toBe(200)
  // Who didn't hear the answer may ask again, but not for something else.
  expect((await save(mate, [paper], [picture])).code).toBe(200)
  // Leaving the files out counts as a change too.
  expect((await save(mate, [])).msg).toBe('附件已提交，无法修改')

  expect((await head.get(call('details'), { staff_approval_id })).data).toMatchObject({
    staffApprovalFile: [{ file_name: '标书.PDF', file: expect.stringMatching(/^http.+\/storage\/.+\.pdf$/) }],
    staffApprovalFileImg: [{ file: expect.stringMatching(/\.jpg$/) }],
  })
  // The list of files was empty in what she had kept and now holds the paper, while the remarks
  // are as before.
  expect(await again()).toMatchObject({
    init_post: { remarks: '提交标书', file: [{ file_path: paper.file_path }], file_img: { length: 1 } },
  })
})

it('gives one person as long a past as is wanted', () => {
  const house = openTestHouse()
  const count = () =>
    house.service.db
      .prepare('SELECT count(*) FROM approvals WHERE promoter = ?')
      .pluck()
      .get(house.as(3).staff_id)
  const before = count() as number
  fillApprovals(house, 30)
  expect(count()).toBe(before + 30)
  // The number is how many there shall be, not how many to add, so a second run adds nothing.
  fillApprovals(house, 30)
  expect(count()).toBe(before + 30)
})
