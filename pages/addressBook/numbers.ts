import { TrayKind } from '@bridge'
import { reactive } from 'vue'
import { get_friend_stats, get_group_stats } from '@/core/api/people.ts'
import { requestsDecided } from '@/tray/open.ts'

/** How many friends and groups the person has, and how many requests wait for him. */
export const contactNumbers = reactive({
  friend_num: undefined as number | undefined,
  wai_deal_apply_num: 0,
  my_create_num: undefined as number | undefined,
  my_join_num: undefined as number | undefined,
  wait_deal_num: 0,
})
/** A label with its number, once that is known. */
export const withNumber = (label: string, number: number | undefined) =>
  number === undefined ? label : `${label}(${number})`

/** Counts anew. What can't be counted stays as it was. */
export async function renewNumbers() {
  const replies = await Promise.allSettled([get_friend_stats(), get_group_stats()])
  for (const reply of replies)
    if (reply.status === 'fulfilled' && reply.value.code === 200)
      Object.assign(contactNumbers, reply.value.data)
    else console.warn('获取通讯录数量失败:', reply)
  if (replies.every((reply) => reply.status === 'fulfilled' && reply.value.code === 200))
    requestsDecided(
      ...(contactNumbers.wai_deal_apply_num ? [] : [TrayKind.friendRequest]),
      ...(contactNumbers.wait_deal_num ? [] : [TrayKind.groupRequest]),
    )
}
