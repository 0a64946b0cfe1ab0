import type { House } from '../house.ts'
import { companies } from './companies.ts'
import { directory } from './phone-book.ts'
import { invitations } from './invitations.ts'
import { profile } from './profile.ts'
import { signIn } from './sign-in.ts'
import { temporaryCodes } from './temporary.ts'

/** Signing in, the person himself, his companies and who else works there. */
export function companyPeople(house: House) {
  for (const part of [signIn, temporaryCodes, profile, companies, invitations, directory]) part(house)
}
