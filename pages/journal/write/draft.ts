import { onBeforeUnmount, onDeactivated, reactive, watch } from 'vue'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'

const IDLE_MS = 3000
/** Whoever writes on without a pause is saved at least this often. */
const MOST_MS = 60_000

/**
 * Keeps what is being written with the service: after a pause, from time to time, and when the page is left. What is
 * written while it saves is saved next. Until `begin` has said what there is, nothing is kept.
 */
export function useJournalDraft(read: () => object, send: (draft: object) => Promise<ServiceReply<unknown>>) {
  let stored: string | undefined
  let saving: Promise<boolean> | undefined
  let idle: ReturnType<typeof setTimeout> | undefined
  let longest: ReturnType<typeof setTimeout> | undefined
  const text = () => JSON.stringify(read())
  const isChanged = () => stored !== undefined && text() !== stored

  async function store(): Promise<boolean> {
    const sent = text()
    const { code, msg } = await send(read()).catch((error: unknown) => {
      console.error('草稿保存失败:', error)
      return { code: 0, msg: failureText(error) }
    })
    if (code !== 200) {
      draft.fault = msg || '草稿保存失败'
      return false
    }
    stored = sent
    Object.assign(draft, { at: new Date().toTimeString().slice(0, 8), fault: '' })
    return true
  }
  const stop = () => [idle, longest].forEach(clearTimeout)
  /** True when everything is stored. */
  async function save(): Promise<boolean> {
    await saving
    if (!isChanged()) return true
    stop()
    longest = undefined
    saving = store().finally(() => (saving = undefined))
    const done = await saving
    if (isChanged()) later()
    return done
  }
  function later() {
    clearTimeout(idle)
    idle = setTimeout(() => void save(), IDLE_MS)
    longest ??= setTimeout(() => void save(), MOST_MS)
  }

  const draft = reactive({
    /** When it was last saved. */
    at: '',
    /** Why it couldn't be. */
    fault: '',
    isChanged,
    /** What is there now is stored already. */
    begin(at = '') {
      stop()
      longest = undefined
      stored = text()
      Object.assign(draft, { at, fault: '' })
    },
    end() {
      stop()
      stored = undefined
    },
    save,
    async saveByHand() {
      if (!(await save())) return toast.error(draft.fault)
      draft.at ||= new Date().toTimeString().slice(0, 8)
      toast.success('草稿已保存')
    },
  })
  watch(text, () => isChanged() && later())
  onDeactivated(() => void save())
  onBeforeUnmount(() => {
    void save()
    stop()
  })
  return draft
}
