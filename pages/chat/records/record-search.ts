import type { Id } from '@bridge'
import { ref } from 'vue'
import { usePushes } from '@/core/socket.ts'
import { dropUnread } from '@/kit/form/typed-times.ts'
import { usePagedList } from '@/kit/list/list.ts'
import { getGroupMessageRecord } from '../api.ts'
import { sameId } from '../types.ts'
import type { FoundRecord } from './record-list.ts'

export const tabs = [
  { name: 'txt', label: '文本' },
  { name: 'file', label: '文件' },
  { name: 'img_video', label: '图片/视频' },
  { name: 'other', label: '其他' },
]
export const periods = [
  { name: 'cur_day', label: '今日' },
  { name: 'near_three_day', label: '近三日' },
  { name: 'near_week', label: '近七天' },
]
export const isFuture = (day: Date) => day.getTime() > Date.now()

interface Query {
  type: string
  keyword: string
  time_type: string
  time_limit: string
}

/** Searches the records of a chat: those of one tab, by a word, and of certain days or of the last few. */
export function useRecordSearch(group_id: Id) {
  const list = usePagedList<FoundRecord, Query>({
    async load({ page, type, keyword, time_type, time_limit }) {
      const query = { page, group_id, type, keyword, time_type, time_limit }
      const reply = await getGroupMessageRecord(query)
      return reply as unknown as typeof reply & { data: { list: FoundRecord[]; is_end: number } }
    },
    query: { type: 'txt', keyword: '', time_type: '', time_limit: '' },
    mode: 'down',
  })
  // What is recalled meanwhile can be read no longer.
  usePushes(
    ({ action, other }) => {
      const recalled = (other ?? {}) as { id?: Id }
      if (action === 'chat_msg_revoke') list.rows = list.rows.filter(({ id }) => !sameId(id, recalled.id))
    },
    () => list.reload(),
  )
  /** The rows belong to the tab for which they were asked. */
  function search() {
    list.rows = []
    void list.search()
  }

  const days = ref<[string, string] | null>(null)
  function chooseDays() {
    list.query.time_limit = days.value?.join('-') ?? ''
    list.query.time_type = ''
    search()
  }
  function choosePeriod(name: string) {
    days.value = null
    dropUnread(document)
    list.query.time_limit = ''
    list.query.time_type = list.query.time_type === name ? '' : name
    search()
  }
  /** Who picks days no longer means the last few. */
  const dropPeriod = () => list.query.time_type && choosePeriod(list.query.time_type)

  return { list, days, search, chooseDays, choosePeriod, dropPeriod }
}
