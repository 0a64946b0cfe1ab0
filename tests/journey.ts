import { afterAll, afterEach, expect } from 'vitest'
import { cleanUp, takeErrors } from './client.ts'

/** Holds for every journey: no page had an error that the journey did not expect, and nothing is left running. */
afterEach(() => {
  expect(takeErrors(), 'errors on the pages').toEqual([])
})
afterAll(cleanUp)
