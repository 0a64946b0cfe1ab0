import { afterAll, afterEach, beforeEach, expect } from 'vitest'
import { cleanUp, endAllShared, started, takeErrors, takePictures } from './client.ts'

/** Holds for every journey: no page had an error that the journey did not expect, and nothing is left running. */
let before = 0
beforeEach(() => void (before = started()))
afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') await takePictures(`failed/${task.name.replace(/\W+/g, '-')}`)
  const errors = takeErrors()
  await cleanUp(before)
  // It may be tried once more, and then must not meet what it left.
  if (task.result?.state === 'fail' || errors.length > 0) await endAllShared()
  expect(errors, 'errors on the pages').toEqual([])
})
afterAll(() => cleanUp())
