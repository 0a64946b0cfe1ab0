/*
 * Builds one Chats over the house and passes that same instance to the modules that work on
 * conversations, so they share its state.
 */
import type { House } from '../house.ts'
import { addressBook } from './address-book.ts'
import { Chats } from './chats.ts'
import { greetings } from './greetings.ts'
import { groups } from './groups.ts'
import { members } from './members.ts'
import { phrases } from './phrases.ts'
import { chatRecords } from './records.ts'
import { contactRequests } from './requests.ts'
import { seedChats } from './seed.ts'
import { sending } from './sending.ts'
import { followStaff } from './staff.ts'
import { stickers } from './stickers.ts'
import { talking } from './talking.ts'

/** Conversations of two people and of groups, friends and the address book's lists. */
export function chat(house: House) {
  const chats = new Chats(house)
  // Arguments are evaluated first, so greetings has run before talking starts and receives its
  // result.
  talking(house, chats, greetings(house, chats))
  sending(house, chats)
  chatRecords(house, chats)
  groups(house, chats)
  members(house, chats)
  addressBook(house, chats)
  contactRequests(house, chats)
  followStaff(house, chats)
  // These two take the house alone and get no Chats.
  phrases(house)
  stickers(house)
  seedChats(house, chats)
}
