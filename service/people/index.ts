import type { House } from '../house.ts'
import { companies } from './companies.ts'
import { directory } from './phone-book.ts'
import { invitations } from './invitations.ts'
import { profile } from './profile.ts'
import { signIn } from './sign-in.ts'
import { temporaryCodes } from './temporary.ts'

/** Once requests and resignations are known: what waits for such a head is for the next leader up. */
export const headsMovedAway = ({ service, people, departures, approvals }: House) =>
  service.steps('heads moved away', [
    () => {
      for (const [head, depart_id] of departures.headsMovedAway()) {
        people.setHead(depart_id, 0)
        approvals.handOnOfMoved(head, depart_id)
      }
    },
  ])

/** Signing in, the person himself, his companies and who else works there. */
export function companyPeople(house: House) {
  for (const part of [signIn, temporaryCodes, profile, companies, invitations, directory]) part(house)
}
