import type { Id } from '@bridge'
import { ref } from 'vue'
import { reply_word_add, reply_word_delete, reply_word_list, reply_word_save } from '@/core/api/chat.ts'
import { useAction } from '@/kit/action.ts'
import { prompt } from '@/core/message.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { ChatSession } from '../types.ts'

export interface QuickReply {
  id: Id
  content: string
}

/** Shows the person's phrases; the one he clicks is sent to this chat. */
export const openQuickReplies = useAction((_session: ChatSession) => reply_word_list(), {
  failed: '获取失败',
  then: ({ list }, session) =>
    void showOver(() => import('./QuickReplies.vue'), { session, initial: list ?? [] }),
}).run

const askPhrase = (value = '') =>
  prompt('请输入常用语', {
    title: '常用语',
    ok: '保存',
    value,
    check: (text) => text.length > 0 || '请输入常用语，不能为空',
  })

/** The person's phrases, as the service keeps them. */
export function usePhrases(initial: readonly QuickReply[] = []) {
  const phrases = ref(initial)
  const load = useAction(reply_word_list, {
    throttle: 0,
    failed: '获取失败',
    then: ({ list }) => void (phrases.value = list ?? []),
  })
  const then = () => load.run()
  const adding = useAction(reply_word_add, { ok: '添加成功', failed: '添加失败', then })
  const saving = useAction(reply_word_save, { ok: '更新成功', failed: '添加失败', then })
  const removing = useAction(({ id }: QuickReply) => reply_word_delete({ id }), {
    ask: { text: '你确定要删除该会话常用语吗？', title: '温馨提示', ok: '确认删除' },
    ok: '删除成功',
    failed: '删除失败',
    then,
  })
  return {
    phrases,
    load,
    async add() {
      const content = await askPhrase()
      if (content !== null) await adding.run({ content })
    },
    async edit({ id, content: old }: QuickReply) {
      const content = await askPhrase(old)
      if (content !== null) await saving.run({ id, content })
    },
    remove: removing.run,
  }
}
