/*
 * Types names and numbers key by key into the contact fields and checks when the relation is
 * emptied and when it comes back.
 */
import { expect, it, vi } from 'vitest'
import { type Contact, contactFields } from './contact.ts'

vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/regions.ts')

const before = { urgent_contact: '何俊峰', urgent_contact_number: '13900000003', urgent_relation: '配偶' }

it.each([
  ['another person', { urgent_contact: '陈建国' }, ''],
  ['another of the same family', { urgent_contact: '何建国', urgent_contact_number: '13900000004' }, ''],
  ['a name that was misspelt', { urgent_contact: '何俊锋' }, '配偶'],
  ['a number that was mistyped', { urgent_contact_number: '13900000005' }, '配偶'],
])('asks anew what the person to call is to him only for another: %s', (_, typed, relation) => {
  const contact = { ...before } as Contact
  // Gets a copy of its own, so that typing into `contact` leaves the stored values to compare
  // with.
  const fields = contactFields({ ...before } as Contact)
  for (const [key, value] of Object.entries(typed))
    // One key after the other, from an empty field on.
    for (let length = 0; length <= value.length; length++) {
      Object.assign(contact, { [key]: value.slice(0, length) })
      fields.find((field) => field.key === key)!.changed!(contact, contact)
    }
  // For 何俊锋 the empty name clears the relation, then 何 matches a stored character and brings 配偶
  // back.
  expect(contact.urgent_relation).toBe(relation)
})
