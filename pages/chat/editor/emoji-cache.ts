import { resolveAsset } from '@/core/assets.ts'
import { fetchEmojiGroups } from '../api.ts'

type Downloader = import('@/localdb/emojis.ts').EmojiDownloader
let downloader: Promise<Downloader> | undefined

/** Numbers of favourites and of the set's own emojis come from different ranges. */
const FAVOURITES_FROM = 999_999_999
/** What the service calls an emoji that is kept here. */
export const serviceEmojiId = (kept: string | number | null | undefined) =>
  Number(kept) > FAVOURITES_FROM ? Number(kept) - FAVOURITES_FROM : Number(kept)

/** Keeps the emoji groups and the person's favourites on this machine. Nobody has to wait for it. */
export async function cacheEmojiGroups() {
  try {
    const { code, data } = await fetchEmojiGroups()
    if (code !== 200) return
    const favourites = {
      id: -1,
      icon: resolveAsset('collection.png', 'message'),
      name: '收藏',
      emojis: data.collect_emojis.map((emoji) => ({
        ...emoji,
        emoji_id: Number(emoji.emoji_id) + FAVOURITES_FROM,
      })),
    }
    downloader ??= import('@/localdb/emojis.ts').then(({ EmojiDownloader }) => new EmojiDownloader())
    await (await downloader).processEmojiData([...data.list, favourites])
  } catch (error) {
    console.error('缓存表情包失败:', error)
  }
}
