/*
 * Checks that `jobOf` drops a district of 0 and its empty name, which leaves two codes and two
 * names.
 */
import { expect, it } from 'vitest'
import { jobOf } from './job.ts'

it('gives a place back as it was stored, also a city without districts', () => {
  const job = { work_province: 650000, work_city: 659001, work_area: 0 }
  const names = { work_province_cn: '新疆维吾尔自治区', work_city_cn: '石河子市', work_area_cn: '' }
  expect(jobOf({ ...job, ...names } as never)).toMatchObject({
    city_ids: [650000, 659001],
    city_cns: ['新疆维吾尔自治区', '石河子市'],
  })
})
