/*
 * Answers a search of one conversation's records, page by page. The tab gives the message kinds,
 * the time fields become a half-open range of Unix seconds, and both go with the keyword to
 * `messages.search`, limited to the person's stays. The rows found are then shaped by the chat's
 * recorder.
 */
import dayjs from 'dayjs'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num, orText, pageNumber } from '../input.ts'
import type { Chats } from './chats.ts'
import { MessageType, type RecordQuery } from './messages.ts'
import { rightsOf } from './rights.ts'

const PAGE = 20

/** The search of what was said and sent. */
export function chatRecords(house: House, chats: Chats) {
  const { service } = house
  const { conversations, messages } = chats
  const { place } = rightsOf(house, chats)

  const found = service.get(
    'desktop/mit.chat/getGroupMessageRecord',
    {
      page: pageNumber,
      group_id: num,
      time_limit: orText(),
      time_type: orText(),
      keyword: orText(),
      type: orText('txt'),
    },
    (me, { page, group_id, time_limit, time_type, keyword, type }) => {
      // `place` also accepts somebody who has left, whereas `seat` would refuse him.
      const mine = place(me, group_id)
      const query = {
        ...(TABS[type] ?? refuse('没有这种记录')),
        ...period(time_limit, time_type, service.clock.now()),
        keyword,
      }
      // One row more than a page is asked for, to learn whether another page follows. Page 2 skips
      // 20 and takes up to 21; the 21st is never listed, it only makes `is_end` 0.
      const found = messages.search(group_id, conversations.stays(mine), query, PAGE + 1, (page - 1) * PAGE)
      const record = chats.recorder(group_id)
      return {
        list: found.slice(0, PAGE).map((message) => {
          const shown = record(message, mine)
          const time = service.clock.stamp(message.time * 1000)
          return { ...shown, sender_name: shown.name, time }
        }),
        is_end: Number(found.length <= PAGE),
      }
    },
  )

  return { found }
}

/** What the tabs of the chat records show. */
const TABS: Record<string, Pick<RecordQuery, 'kinds' | 'stickers'>> = {
  txt: { kinds: [MessageType.text] },
  file: { kinds: [MessageType.file] },
  img_video: { kinds: [MessageType.image, MessageType.video], stickers: false },
  other: { kinds: [MessageType.voice] },
}

const DAYS: Record<string, number> = { cur_day: 1, near_three_day: 3, near_week: 7 }

/** A range of days such as `20260301-20260311`, or the last few days up to today. */
function period(time_limit: string, time_type: string, now: number): Pick<RecordQuery, 'since' | 'until'> {
  // A single date stands for both ends of the range.
  const [first = '', last = first] = time_limit.split('-')
  const day = (text: string) => dayjs(text.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')).startOf('day')
  // `until` is exclusive, hence the added day: `20260301-20260311` runs up to midnight at the
  // start of 12 March.
  if (first && day(first).isValid() && day(last).isValid())
    return { since: day(first).unix(), until: day(last).add(1, 'day').unix() }
  // Today counts as one of the days: on the 11th, `near_three_day` starts on the 9th at midnight.
  // An unknown or empty `time_type` gives `since` 0, the whole past.
  const days = DAYS[time_type]
  const since = days
    ? dayjs(now)
        .startOf('day')
        .subtract(days - 1, 'day')
        .unix()
    : 0
  return { since, until: Number.MAX_SAFE_INTEGER }
}
