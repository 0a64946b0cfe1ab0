import { type database, readFile } from '@bridge'
import { ask } from '@/core/host.ts'
import { delEmojiCollect } from '../api.ts'
import { cacheEmojiGroups, serviceEmojiId } from './emoji-cache.ts'
import type { InputFile } from '../types.ts'

/** Emojis that are typed, and pictures that are sent at once. */

export const CHARACTERS = [
  ...new Intl.Segmenter().segment(
    '😊😁😀😃😣😞😩😫😲😟😦😜😳😋😥😰🤠😎😇😉😭😈😕😏😘😤😡😅😬😺😻😽😼🙈🙉🙊🔥👍👎👌✌️🙏💪👻',
  ),
].map(({ segment }) => segment)

/** The person's own collection, among the groups. */
export const FAVOURITES = -1

export type EmojiGroup = database.EmojiCategoryRecord
export type Emoji = EmojiGroup['emojis'][number]

const downloader = async () => new (await import('@/localdb/emojis.ts')).EmojiDownloader()

/** Groups as they are on this machine; the collection comes first. */
export const loadEmojiGroups = async () => (await downloader()).getCachedEmojis()

/** A picture as a file to send. It is never scaled down, for it may move. */
export async function stickerFile({ emoji_id, emoji_url_local }: Emoji): Promise<InputFile> {
  const { success, content, error } = await ask(readFile, { path: emoji_url_local! })
  if (!success || !content) throw new Error(error || '表情文件不存在')
  const bytes = Uint8Array.from(atob(content), (character) => character.charCodeAt(0))
  const file = new File([bytes], '表情.gif', { type: 'image/gif' })
  return Object.assign(file, { emoji_id: serviceEmojiId(emoji_id) })
}

/** Takes a picture out of the collection, at the service and here. */
export async function removeFavourite({ emoji_id }: Emoji) {
  const reply = await delEmojiCollect({ emoji_id: serviceEmojiId(emoji_id) })
  if (reply.code === 200 && !(await (await downloader()).deleteEmoji(emoji_id!))) await cacheEmojiGroups()
  return reply
}
