import type { Id } from '@bridge'
import { reactive, ref } from 'vue'
import { failureText } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { debounce } from '@/core/timing.ts'
import { type QuestionnaireBasics, saveQuestionnaireBasics } from '../api.ts'

/**
 * Title, description and picture of a questionnaire, which save themselves. The first time the questionnaire gets its
 * number; what is written meanwhile waits for it.
 */
export function useBasics(known: Id | undefined) {
  const id = ref(known)
  const basics = reactive<QuestionnaireBasics>({ title: '', describe: '', banner: '' })
  const stored = ref(JSON.stringify(basics))
  let saving: Promise<boolean> | undefined
  /** Where the first answer gets lost, the next try may say more, and still means the same questionnaire. */
  const call_number = crypto.randomUUID()
  let wasAsked = false

  const isDirty = () => JSON.stringify(basics) !== stored.value
  const show = ({ title, describe, banner }: QuestionnaireBasics) => {
    Object.assign(basics, { title, describe, banner })
    stored.value = JSON.stringify(basics)
  }

  async function send(): Promise<boolean> {
    try {
      while (isDirty()) {
        const sent = JSON.stringify(basics)
        const isAgain = !id.value && wasAsked
        wasAsked = true
        const { code, msg, data } = await saveQuestionnaireBasics({
          ...basics,
          title: basics.title || '未命名问卷',
          ...(id.value ? { questionnaire_list_id: id.value } : { call_number }),
        })
        if (code !== 200) {
          toast.error(msg || '保存失败')
          return false
        }
        id.value ??= data.questionnaire_list_id
        // Nobody knows which try it was made of.
        stored.value = isAgain ? '' : sent
      }
      return true
    } catch (error) {
      console.error('保存表单失败:', error)
      if (failureText(error)) toast.error('保存失败，请稍后重试')
      return false
    }
  }
  const save = () => (saving ??= send().finally(() => (saving = undefined)))

  return { id, basics, isDirty, show, save, scheduleBasicsSave: debounce(() => void save(), 300) }
}
