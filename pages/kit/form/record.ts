import { getCurrentInstance, type MaybeRefOrGetter, reactive, toValue, watch } from 'vue'
import { useChanges } from '@/core/news.ts'
import { useComeback } from '@/core/comeback.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { holdsEdits, holdsFragileEdits } from '../unsaved.ts'

const CHANGED = '他人刚刚更新了相关内容，您填写完成后将自动显示'

type Missing = '' | 0 | null | undefined

/**
 * One record of the service, by its id. A new id clears the old record, a late reply is dropped, and
 * `data` is there only while `state` is "ready", so nothing can be saved that was not loaded. What the service
 * could not be asked is asked again when it is back, and what others change shows by itself, though never over
 * something that is being written.
 *
 *     const staff = useRecord(() => props.staff_id, (staff_id) => fetchStaff({ staff_id }))
 *     <RecordView :record="staff" v-slot="{ data }">{{ data.real_name }}</RecordView>
 *
 * `loaded` runs whenever it has arrived: to open a notice is to have read it, say.
 */
export function useRecord<Id extends string | number, T>(
  id: MaybeRefOrGetter<Id | Missing>,
  load: (id: Id) => Promise<ServiceReply<T>>,
  loaded?: (data: T) => unknown,
) {
  let newest = 0
  const comeback = useComeback()
  const place = getCurrentInstance()
  /** Why the service no longer has it for this person. */
  let gone = ''
  const changes = useChanges(
    () => fetchRecord(toValue(id), true),
    (isKnown) => {
      const isHeld = gone ? holdsEdits(place) : holdsFragileEdits(place)
      record.outdated = isHeld ? gone || (isKnown ? CHANGED : '') : ''
      return isHeld
    },
  )
  const record = reactive({
    data: undefined as T | undefined,
    /** "refused" means that the service said no, "failed" that it could not be asked. */
    state: 'none' as 'none' | 'loading' | 'ready' | 'refused' | 'failed',
    error: '',
    /** What others have done to it, which waits until the person has finished writing. */
    outdated: '',
    get loading(): boolean {
      return record.state === 'loading'
    },
    /** Asks again; what is shown stays, also when nobody answers. */
    reload: () => fetchRecord(toValue(id)),
  })
  function show(state: typeof record.state, data?: T, error = '') {
    gone = ''
    Object.assign(record, { state, data, error, outdated: '' })
  }

  async function fetchRecord(wanted: Id | Missing, unasked = false) {
    const mine = ++newest
    comeback.forget()
    if (!wanted) return void show('none')
    if (record.state !== 'ready' && !unasked) show('loading')
    try {
      const { code, data, msg, sources } = await load(wanted as Id)
      if (mine !== newest) return
      if (code === 200) {
        show('ready', data)
        changes.saw(sources)
        loaded?.(data)
      } else if (unasked && record.state === 'ready' && holdsEdits(place)) {
        // Somebody has removed it; what is being written stays for as long as the person wants it.
        gone = record.outdated = msg || '无法查看'
        changes.wait()
      } else show('refused', undefined, msg || '无法查看')
    } catch (error) {
      if (mine !== newest) return
      const text = failureText(error) || '加载失败'
      if (record.state !== 'ready') show('failed', undefined, text)
      else if (!unasked) toast.error(text)
      comeback.after(error, () => fetchRecord(wanted, true))
    }
  }
  watch(
    () => toValue(id),
    (wanted) => {
      show('none')
      void fetchRecord(wanted)
    },
    { immediate: true },
  )
  return record
}

/** The reply with what is made of its data; a refusal stays one. */
export const mapReply = <T, R>(reply: ServiceReply<T>, make: (data: T) => R): ServiceReply<R> =>
  reply.code === 200 ? { ...reply, data: make(reply.data) } : (reply as ServiceReply<never>)
