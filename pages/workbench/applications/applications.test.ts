// @vitest-environment happy-dom
import { openChild } from '@bridge'
import { expect, it } from 'vitest'
import type { Router } from 'vue-router'
import type { AppEntry } from '@/core/api/account.ts'
import { keepSession } from '@/core/session.ts'
import { fakeHost } from '@/core/testing.ts'
import { entriesNamed, readCatalogue } from './catalogue.ts'
import { launchAppEntry, readUsed } from './launch.ts'

/**
 * The key doubles as the shown name, so a search by name can be checked against keys.
 */
const entry = (field: string, more: Partial<AppEntry> = {}): AppEntry => ({
  field,
  field_name: field,
  ...more,
})
/**
 * `of.approval` may be undefined by its type; the default turns that into an empty list.
 */
const fields = (entries: AppEntry[] = []) => entries.map(({ field }) => field)

it("tells the company's own forms apart, and finds the daily ones in all categories, in their order", () => {
  const { of, all, daily } = readCatalogue({
    all_list: {
      approval: [
        entry('custom', { approval_type: 0, template_id: 7 }),
        entry('custom', { approval_type: 0, template_id: 8 }),
        entry('leave', { approval_type: 343, template_id: 0 }),
      ],
      caidan: [entry('Console')],
    },
    used_list: 'Console,gone,custom_8,leave',
  })
  // An `approval_type` of 0 marks a company's own form, whose key gets the template's id: `custom`
  // with 7 becomes `custom_7`. `leave` has type 343 and keeps its key.
  expect(fields(of.approval)).toEqual(['custom_7', 'custom_8', 'leave'])
  // The order is that of `used_list`, across categories; `gone` matches no entry and drops out.
  expect(fields(daily)).toEqual(['Console', 'custom_8', 'leave'])
  // The text is trimmed and lowercased first: ` CON` becomes `con`, which `console` contains.
  expect(fields(entriesNamed(all, ' CON'))).toEqual(['Console'])
  // Blank text finds nothing rather than everything.
  expect(entriesNamed(all, ' ')).toEqual([])
  expect(readCatalogue({ all_list: {}, used_list: '' }).daily).toEqual([])
})

it('opens only web addresses, and remembers once what was used in a company', async () => {
  const host = fakeHost()
  const launch = (field: string, redirct_url: string) =>
    launchAppEntry(entry(field, { type: 7, redirct_url }), {} as Router)
  keepSession({ staff: { staff_id: 7, customer_id: 3 } as never })
  // Loads the list of company 3, to which the launches below add.
  readUsed()
  await launch('bad', 'javascript:alert(1)')
  await launch('file', 'file:///etc/passwd')
  // Neither address opened a window, yet both keys are remembered below, since a refusal doesn't
  // throw.
  expect(host.toldOf(openChild)).toEqual([])
  await launch('good', 'https://a.example/')
  await launch('good', 'https://a.example/')
  expect(host.toldOf(openChild)).toMatchObject(
    Array(2).fill({ componentName: 'ExtWeb', props: { url: 'https://a.example/' } }),
  )
  expect(readUsed()).toEqual(['bad', 'file', 'good'])
  // Another company means another storage key, so its list starts empty.
  keepSession({ staff: { staff_id: 8, customer_id: 4 } as never })
  expect(readUsed()).toEqual([])
})
