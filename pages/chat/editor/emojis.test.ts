/*
 * Checks that a favourite kept under a local number goes to the service under the service's own
 * number, both in the file to send and in the deletion, while the local store gets the local one.
 */
import { expect, it, vi } from 'vitest'
import { removeFavourite, stickerFile } from './emojis.ts'

const deleted = vi.hoisted(() => ({ at: [] as unknown[], here: [] as unknown[] }))
vi.mock('@/core/host.ts', () => ({ ask: async () => ({ success: true, content: btoa('GIF89a') }) }))
vi.mock('../api.ts', () => ({
  delEmojiCollect: async ({ emoji_id }: { emoji_id: number }) => {
    deleted.at.push(emoji_id)
    return { code: 200, msg: '', data: null }
  },
}))
vi.mock('@/localdb/emojis.ts', () => ({
  EmojiDownloader: class {
    /**
     * Push returns the new length, so this reports success and removeFavourite has no reason to
     * fetch the groups again.
     */
    deleteEmoji = async (id: number) => deleted.here.push(id) > 0
  },
}))

/** Favourites have numbers of their own range on this machine. */
const favourite = { emoji_id: 1_000_000_004, emoji_url: '', emoji_url_local: '/cache/a.gif' } as never

it('sends and deletes a favourite by the number that the service knows', async () => {
  expect(await stickerFile(favourite)).toMatchObject({ emoji_id: 5, name: '表情.gif', type: 'image/gif' })
  await removeFavourite(favourite)
  expect(deleted).toEqual({ at: [5], here: [1_000_000_004] })
})
