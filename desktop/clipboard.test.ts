import { expect, it, vi } from 'vitest'

it('pastes copied files under their own names', async () => {
  // Without a desktop, so that nobody's clipboard is touched.
  vi.stubEnv('DISPLAY', '').stubEnv('WAYLAND_DISPLAY', '')
  const { clipboard } = await import('./clipboard.ts')
  const files = ['/home/li/100% 完成.txt', '/home/li/#2 a?.txt']
  await clipboard.writeFiles(files)
  expect(await clipboard.readFiles()).toEqual(files)
})
