/*
 * Checks that one name written in several ways, with wide blanks, other dots or curly apostrophes,
 * is treated as the same name, while similar names stay different. This is tried in searches, on
 * the ways by which people enter the company, in sheets and signatures, and on data that is
 * already stored. The table NAMES feeds the first and the third test, and done unwraps the
 * replies. The last test opens two houses one after the other on the same folder, so the first has
 * to be closed before the second reads it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { UploadedFile } from '../../frame.ts'
import { writeLines } from '../../ground/workbooks.ts'
import { openJournals } from '../../journals/testing.ts'
import { openTestHouse, type TestPerson } from '../../testing.ts'

/**
 * Code and message are compared together, so that a failure shows the reason given for the
 * refusal.
 */
const done = async <T = unknown>(reply: ReturnType<TestPerson['post']>) => {
  const { code, msg, data } = await reply
  expect({ code, msg }).toMatchObject({ code: 200 })
  return data as T
}
const book = (...lines: (string | number)[][]) =>
  writeLines('名单', [], lines.map((cells) => ({ cells }))) // prettier-ignore
const mobileOf = (ending: number) => String(13_800_000_000 + ending)

/** A name, how else people write it, and whose name it isn't. */
const NAMES = [
  ['王伟', ['王　伟', ' 王 伟'], ['王伟伟', '王大伟']],
  [
    '阿依古丽·买买提',
    ['阿依古丽•买买提', '阿依古丽‧买买提', '阿依古丽・买买提', '阿依古丽．买买提', '阿依古丽 · 买买提'],
    ['阿依古丽·买买提江', '阿依努尔·买买提'],
  ],
  ["Connor O'Brien", ['Connor O’Brien', 'Connor　O‘Brien'], ["Connor O'Brian", 'Connor-Brien']],
  ['David 王', ['David　王', ' David  王'], ['David 王伟', 'Davis 王']],
] as const

// Each row of the table is spread over the three arguments: the name as it should be stored, other
// ways to write it, and names that must not match.
it.each(NAMES)(
  'finds %s wherever people are looked for, however that is typed',
  async (name, others, unlike) => {
    const { house, chen: her, write } = await openJournals()
    const [personnel, boss] = [house.as(5), house.as(1)]
    // There has to be a journal of hers, or the search among journals would have nothing to find.
    await done(write(her, '新版本'))
    const { staff_id } = her
    // The first round renames her and the later ones must change nothing, since whatever way it is
    // written, the stored name is the same. The form is read anew in each round and sent back with
    // only the name replaced.
    for (const written of [...others, name]) {
      const { info } = await done<{ info: object }>(
        personnel.get('desktop/hr.Staff/info', { type: 2, staff_id }),
      )
      await done(
        personnel.post('desktop/hr.Staff/modify', { ...info, real_name: written, method: 4, staff_id }),
      )
      expect(house.people.staff(staff_id)).toMatchObject({ real_name: name })
    }
    const template = await done<{ info: { data: { template_id: string }[] } }>(
      personnel.get('desktop/esign.ContractTemplate/getList'),
    )
    const [{ template_id }] = template.info.data as [{ template_id: string }]
    const contract = { template_id, doc_title: '合同', contract_no: 'N1', contract_start_time: '2026-03-12' }
    // A contract in her name gives the search among signings something to find.
    await done(
      personnel.post('desktop/esign.ContractTemplate/fillKeys', {
        ...{ ...contract, contract_end_time: '2027-03-11', staff_id, keys: '{}' },
      }),
    )
    const month = { start_date: '20260301', end_date: '20260310' }
    // The places take the name under different parameters and from different people, so each gets
    // its own function from the typed text to the reply.
    const looks: Record<string, (typed: string) => ReturnType<TestPerson['post']>> = {
      roster: (search_value) => personnel.post('desktop/hr.Staff/list', { search_value }),
      report: (search) =>
        boss.get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', { ...month, search }),
      balances: (real_name) => personnel.get('desktop/hr.staff_vacation_balance/list', { real_name }),
      requests: (search_value) =>
        her.get('desktop/approval.StaffApproval/myInitiateApproval', { search_value }),
      journals: (name) => her.post('desktop/journal.Journal/journalList', { type: 2, name }),
      signing: (real_name) => personnel.post('desktop/esign.ContractTemplate/dealSignList', { real_name }),
    }
    for (const [where, look] of Object.entries(looks)) {
      // The replies keep their number of hits at different depths, so the first total or count is
      // picked from the JSON text. It is a string, hence the comparison with '0' below, and a
      // reply that has neither throws.
      const found = async (typed: string) =>
        /"(total|count)":(\d+)/.exec(JSON.stringify(await done(look(typed))))![2]
      // The properly written name sets the measure. It must find something, or equal counts would
      // prove nothing.
      const all = await found(name)
      expect(Number(all), where).toBeGreaterThan(0)
      // Small letters count as another way to write it: 'david 王' must find as many as 'David 王'.
      // For a name without Latin letters this repeats the plain search.
      for (const typed of [...others, name.toLowerCase()])
        expect(await found(typed), `${where}: ${typed}`).toBe(all)
      for (const typed of unlike) expect(await found(typed), `${where}: ${typed}`).toBe('0')
    }
  },
)

it('writes names down as identity cards have them, whichever way people come', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { depart_id, depart_name } = house.people.staff(personnel.staff_id)!
  const send = <T>(path: string, form: object, ...files: UploadedFile[]) =>
    done<T>(personnel.post(path, form, files))
  const read = <T>(path: string, query: object = {}) => done<T>(personnel.get(path, query))
  /** For whom the company waits, once for each number. */
  async function begin(ending: number) {
    // Searching by the number must give exactly one awaited person. After a registration this also
    // shows that it joined the entry already there and didn't add a second.
    const query = { search_value: mobileOf(ending) }
    const { list } = await read<{ list: { data: { staff_employee_id: number }[] } }>(
      'desktop/hr.StaffEmployee/list',
      query,
    )
    expect(list.data).toHaveLength(1)
    await send('desktop/hr.StaffEmployee/batchInduction', list.data[0]!)
  }

  const person = { depart_id, entry_time: '2026-03-11', id_card_type: 4 }
  await send('desktop/hr.Staff/add', { ...person, real_name: '王　伟', mobile: mobileOf(901) })
  const titles = ['姓名', '手机号码', '部门']
  const two = [['阿依古丽•买买提', mobileOf(902), depart_name], ['David　王', mobileOf(903), depart_name]] // prettier-ignore
  await send('desktop/excel.Excel/importStaffInfo', {}, await book(titles, ...two))
  const imported = () => read('desktop/excel.Excel/checkImportStaffInfo')
  // The import is asked about repeatedly, for up to 20 seconds, until both lines have succeeded.
  await vi.waitFor(async () => expect(await imported()).toMatchObject({ success: 2 }), 20_000)

  await send('desktop/hr.StaffEmployee/add', { real_name: 'Connor O’Brien', mobile: mobileOf(904) })
  await begin(904)
  // She is awaited from a sheet with a plain blank in her name, and below she registers herself
  // with a wide one. Both lead to the same entry through her number.
  const expected = ['李 娜', mobileOf(905), depart_name, '2026-03-11']
  await send('desktop/excel.Excel/importStaffEmployee', {}, await book([...titles, '预计入职日期'], expected))
  const { url } = await read<{ url: string }>('desktop/hr.StaffEmployee/getQrcodeUrl', {
    qr_depart_id: depart_id,
  })
  const answers = {
    base: { real_name: '李　娜', id_card_type: 4, id_card: 'E1', native_city_ids: [330000, 330100] },
    contact: { mobile: mobileOf(905), urgent_contact: '顾平', urgent_contact_number: '13700000090' },
    education: [{ school: '东湖大学', education: 405, start_date: '2015-09-01' }],
  }
  const sign = { field: 'sign', name: 'sign.png', type: 'image/png', bytes: Buffer.from('x') }
  // The address behind the code carries its details as query parameters, and they are sent along
  // with the answers.
  const poster = Object.fromEntries(new URL(url).searchParams)
  await send('phone/entry.Registration/send', { ...poster, answers }, sign)
  await begin(905)

  // The sixth way in: an account without a name applies to join, is found under yet another
  // spelling and is then approved.
  house.people.addAccount({ mobile: mobileOf(906), real_name: '' })
  const apply = { customer_id: 1001, real_name: '李 娜 娜', apply_reason: '新同事' }
  await done(house.signIn(906).post('desktop/staff.Company/nonStaffApplyJoin', apply))
  const { list } = await read<{ list: { data: object[] } }>('desktop/hr.NonStaffApply/list', {
    real_name: '李　娜娜',
  })
  await send('desktop/hr.NonStaffApply/toExamine', { ...list.data[0], apply_status: 2 })

  // The endings 901 to 906 stand for the six ways in, in the order above. Blanks between Chinese
  // characters are gone, while the one in 'David 王' stays as a single plain blank.
  const names = [1, 2, 3, 4, 5, 6].map((one) => house.people.accountByMobile(mobileOf(900 + one))?.real_name)
  expect(names).toEqual(['王伟', '阿依古丽·买买提', 'David 王', "Connor O'Brien", '李娜', '李娜娜'])
})

it('knows her by whatever dot stands in a sheet, on her phone or in a form', async () => {
  // Five other dots are taken from the table, and each is used in a different place: in the sheet
  // for contracts and on her return, in the form, on the phone, in the record of a signed contract
  // and in the sheet of leavers.
  const [name, [bullet, point, katakana, wide, apart], [unlike]] = NAMES[1]
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id, staff_account_id } = house.as(3)
  const mobile = mobileOf(3)
  house.people.changeAccount(staff_account_id, { real_name: name })
  const send = (path: string, form: object, ...files: UploadedFile[]) => personnel.post(path, form, files)

  const { info } = await done<{ info: { data: { template_id: string; template_name: string }[] } }>(
    personnel.get('desktop/esign.ContractTemplate/getList'),
  )
  const { template_id } = info.data.find((one) => one.template_name === '固定期限劳动合同')!
  const { keys } = await done<{ keys: { key: string; name: string }[] }>(
    personnel.get('desktop/esign.ContractTemplate/getFillKeys', { template_id }),
  )
  // The sheet needs a column for every blank that the template has, so the titles come from its
  // keys and each is filled with an x.
  const sheet = await book(
    ['姓名', '手机号', ...keys.map((one) => one.name)],
    [bullet, mobile, ...keys.map(() => 'x')],
  )
  const { fill_data } = await done<{ fill_data: object[] }>(
    send('desktop/excel.Excel/checkEsignStaffMobile', { confirm_add: 0 }, sheet),
  )
  const dates = { contract_start_time: '2026-03-12', contract_end_time: '2027-03-11' }
  // The lines come back from the check of the sheet, and the name in them is replaced by another
  // spelling before they are sent on.
  const many = {
    template_id,
    doc_title: '合同',
    ...dates,
    fill_data: fill_data.map((one) => ({ ...one, real_name: point })),
  }
  await done(send('desktop/esign.ContractTemplate/mutilFillKeys', many))
  const tasks = await done<{ info: { data: { sign_url: string }[] } }>(
    send('desktop/esign.ContractTemplate/dealSignList', {}),
  )
  // The parameters of the signing address say which contract is meant and go with each call.
  const link = Object.fromEntries(new URL(tasks.info.data[0]!.sign_url).searchParams)
  const picture = `data:image/png;base64,${Buffer.from('ink').toString('base64')}`
  const sign = (real_name: string) =>
    send('phone/signing/sign', { ...link, sign: picture, code: '888888', real_name })
  await done(send('phone/signing/prove', link))
  // A wrong name is refused without using up the link: the next attempt, with another dot,
  // succeeds.
  expect((await sign(unlike)).msg).toContain('姓名与合同中的不一致')
  await done(sign(katakana))

  const contracts = (called: string) =>
    book(
      [
        '姓名',
        '手机号',
        '合同编号',
        '合同类型',
        '合同期限',
        '合同开始日期',
        '合同结束日期',
        '合同签订日期',
        '合同签约公司',
      ],
      [called, mobile, 'N2', '固定期限劳动合同', '一年', '2027-03-12', '2028-03-11', '2026-03-11', ''],
    )
  const record = 'desktop/excel.Excel/batchSignedContractDimission'
  // The refusal comes first, so that the accepted sheet is the only one that leaves a record.
  expect((await send(record, {}, await contracts(unlike))).msg).toContain('没有该姓名')
  await done(send(record, {}, await contracts(wide)))

  const leaver = (called: string) => book(['姓名', '手机号码', '离职日期'], [called, mobile, '2026-03-10'])
  const go = 'desktop/excel.Excel/batchExcelDimission'
  expect((await send(go, {}, await leaver(unlike))).msg).toContain(`花名册中没有${unlike}`)
  await done(send(go, {}, await leaver(apart)))

  const { depart_id } = house.people.staff(personnel.staff_id)!
  const back = { mobile, depart_id, entry_time: '2026-03-11', id_card_type: 4 }
  // Her last day was 2026-03-10, so she can be added again. With a similar name her number counts
  // as somebody else's; with another dot she gets her old staff_id.
  expect((await send('desktop/hr.Staff/add', { ...back, real_name: unlike })).msg).toContain('属于其他人')
  expect(await done(send('desktop/hr.Staff/add', { ...back, real_name: bullet }))).toEqual({ staff_id })
})

it('puts right how earlier versions have kept names, and leaves what papers and messages say', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-names-'))
  // The folder outlives the first house and is removed when the test ends, even if it fails.
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openTestHouse({ data })
  const personnel = before.as(5)
  const { staff_id } = before.as(3)
  const { depart_id } = before.people.staff(staff_id)!
  const expected = { depart_id, expect_entry_date: '2026-03-11' }
  for (const [real_name, ending] of [
    ['甲乙', 901],
    ['丙丁', 902],
  ] as const)
    // prettier-ignore
    await done(
      personnel.post('desktop/hr.StaffEmployee/add', { ...expected, real_name, mobile: mobileOf(ending) }),
    )
  const asked = { applicant_name: '戊己', mobile: mobileOf(903), sex: 2, entry_date: '2026-03-11', depart_id }
  await done(before.as(3).post('desktop/approval.StaffApproval/sendEmployeeApproval', asked))
  // Puts other spellings straight into the tables, past the code that would have tidied them.
  // Setting back or deleting the recorded schema steps makes the next house run those steps again;
  // otherwise it would take this data as already converted.
  before.service.db.exec(`
    UPDATE accounts SET real_name = '陈 思　雨' WHERE real_name = '陈思雨';
    UPDATE candidates SET data = replace(replace(data, '甲乙', '甲•乙'), '丙丁', 'D’Or 丁');
    UPDATE approvals SET search = replace(search, '戊己', '戊 己'), approval_title = replace(approval_title, '戊己', '戊 己'),
      lines = replace(lines, '戊己', '戊 己'), content = replace(content, '戊己', '戊 己');
    UPDATE schema_steps SET seen = 9 WHERE module = 'people';
    UPDATE schema_steps SET seen = 2 WHERE module = 'registrations';
    DELETE FROM schema_steps WHERE module = 'entry requests'`)
  before.close()

  const house = openTestHouse({ data })
  const db = house.service.db
  // With pluck the rows come as bare values of their first column, so they can be compared with
  // plain lists.
  const all = (sql: string) => db.prepare(sql).pluck().all()
  expect(house.people.staff(staff_id)).toMatchObject({ real_name: '陈思雨' })
  // The underscore stands for one character, which covers the endings 901 and 902. The dot and the
  // apostrophe are replaced, and the blank beside the Latin letters is kept.
  expect(all(`SELECT data ->> 'real_name' FROM candidates WHERE mobile LIKE '1380000090_'`)).toEqual([
    '甲·乙',
    "D'Or 丁",
  ])
  // The approval is looked up by its title with the blank still in it, which proves the title
  // untouched, while the applicant's name in its content has been put right.
  expect(
    all(`SELECT content ->> 'applicant_name' FROM approvals WHERE approval_title = '戊 己的入职申请'`),
  ).toEqual(['戊己'])
  house.close()
})
