import { expect, it } from 'vitest'
import { people, Service } from './client.ts'

it('opens the main window for whoever signs in', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await client.screenshot(main, 'main')
  expect(client.pages.length).toBe(2)
})
