import { afterAll, beforeEach } from 'vitest'
import { endShared, share } from './client.ts'

/** Begins what the journeys of a file share, once; a second try never meets what the first one left. */
export function beforeJourneys(begin: () => Promise<unknown>) {
  beforeEach(async () => {
    await share(begin, begin)
  })
  afterAll(() => endShared(begin))
}
