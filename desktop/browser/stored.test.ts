// @vitest-environment happy-dom
import { runInThisContext } from 'node:vm'
import { expect, it } from 'vitest'
import { keepStored, restoreStored } from './stored.ts'

it('gives back what pages had stored when their browser died, and not what they had removed', () => {
  const { origin: securityOrigin } = location
  const happened = (what: string, params: object = {}, isLocalStorage = true) => {
    const storageId = { isLocalStorage, securityOrigin }
    keepStored({ method: `DOMStorage.domStorageItem${what}`, params: { storageId, ...params } } as never)
  }
  happened('Added', { key: 'token', newValue: 'secret' })
  happened('sCleared')
  happened('Added', { key: 'draft', newValue: '写到' })
  happened('Updated', { key: 'draft', newValue: '写到一半' })
  happened('Added', { key: 'passing', newValue: '1' }, false)
  // This is as far as the browser had come.
  localStorage.setItem('token', 'secret')
  runInThisContext(restoreStored())
  expect({ ...localStorage }).toEqual({ draft: '写到一半' })
})
