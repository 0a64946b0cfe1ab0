/*
 * Joins a paged list of phrases with adding, editing and removing, each of which is handed the
 * list's reload to run afterwards. Adding and editing share one prompt, which passes the typed
 * text to the action.
 */
import type { Id } from '@bridge'
import { useAction } from '@/kit/action.ts'
import { prompt } from '@/core/message.ts'
import { usePagedList } from '@/kit/list/list.ts'
import { reply_word_add, reply_word_delete, reply_word_list, reply_word_save } from '../api.ts'

export interface QuickReply {
  id: Id
  content: string
}

const askPhrase = (send: (content: string) => Promise<unknown>, value?: string) =>
  prompt('请输入常用语', {
    title: '常用语',
    ok: '保存',
    value,
    // Gives `true` for a text, else the message that says what is wrong.
    check: (text) => text.length > 0 || '请输入常用语，不能为空',
    send,
  })

/** The person's phrases, as the service keeps them; `known` are those that were loaded already. */
export function usePhrases(known?: readonly QuickReply[]) {
  // Even an empty `known` stops the first load, as an empty array is truthy.
  const phrases = usePagedList<QuickReply>({ load: reply_word_list, immediate: !known })
  // A copy, so that changes to the rows leave the caller's array alone.
  phrases.rows = [...(known ?? [])]
  const then = phrases.reload
  const adding = useAction(reply_word_add, { ok: '添加成功', failed: '添加失败', then })
  const saving = useAction(reply_word_save, { ok: '更新成功', failed: '添加失败', then })
  const removing = useAction(({ id }: QuickReply) => reply_word_delete({ id }), {
    ask: { text: '你确定要删除该会话常用语吗？', title: '温馨提示', ok: '确认删除', danger: true },
    ok: '删除成功',
    failed: '删除失败',
    then,
  })
  return {
    phrases,
    addQuickReply: () => askPhrase((content) => adding.run({ content })),
    edit: ({ id, content: old }: QuickReply) => askPhrase((content) => saving.run({ id, content }), old),
    remove: removing.run,
  }
}
