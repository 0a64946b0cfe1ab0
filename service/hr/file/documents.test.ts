/*
 * Follows papers from upload to archive: personnel uploads pictures for two employees, finds them
 * in the file and its log, and packs chosen kinds for both into one zip. Each picture holds a
 * short text, by which the test tells which one ended up in the archive.
 */
import JSZip from 'jszip'
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'

it('keeps the papers of the employees, and packs those of several', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const [{ staff_id }, other] = [house.as(3), house.as(4)]
  const upload = (staff_id: number, field: string, text: string) =>
    personnel.post('desktop/hr.Staff/modify', { method: 13, staff_id }, [
      { field, name: `${field}.PNG`, type: 'image/png', bytes: Buffer.from(text) },
    ])
  // 'salary' is no field of a document, so the file is passed over and nothing is left to upload.
  expect(await upload(staff_id, 'salary', '-')).toMatchObject({ code: 422, msg: '请选择要上传的附件' })
  // The second upload takes the place of the first, so the archive below has 'new' and not 'old'.
  for (const text of ['old', 'new'])
    expect(await upload(staff_id, 'diploma', text)).toMatchObject({ code: 200 })
  await upload(staff_id, 'id_photo', 'photo')
  await upload(other.staff_id, 'diploma', 'his')

  const info = async (type: number) => (await personnel.get('desktop/hr.Staff/info', { type, staff_id })).data
  expect(await info(6)).toMatchObject({
    info: { diploma: expect.stringMatching(/storage.*\.png$/) as string, other_annex: '' },
  })
  expect(await info(8)).toMatchObject({
    data: [{ content: expect.stringMatching(/上传了证件照$/) as string }, {}, {}],
  })

  const pack = (given: object) =>
    personnel.post('desktop/hr.Staff/DownAnnex', { staff_ids: `${staff_id},${other.staff_id}`, ...given })
  // A kind counts as chosen at 1; a 0 is the same as not naming it.
  expect(await pack({ diploma: 0 })).toMatchObject({ msg: '请选择下载类型' })
  expect(await pack({ report_book: 1 })).toMatchObject({ msg: '所选员工没有上传这些附件' })
  // Nobody has a report_book, which is refused when asked for alone but adds nothing beside a
  // diploma.
  const { path } = (await pack({ diploma: 1, report_book: 1 })).data as { path: string }
  const archive = await JSZip.loadAsync(await house.files.read(house.files.find(path)!.key))
  const found = Object.values(archive.files).filter(({ dir }) => !dir)
  expect(await Promise.all(found.map((file) => file.async('text')))).toEqual(['new', 'his'])
  expect(found[0]!.name).toMatch(/^陈思雨 ST\d+\/毕业证\.png$/)
})
