import { ref, watch } from 'vue'

/** What `useRecord` gives, or a part of it. */
export interface Loaded<T> {
  readonly data?: T
  readonly state: 'none' | 'loading' | 'ready' | 'refused' | 'failed'
  readonly error: string
  reload(): unknown
}

/**
 * A part of a record that was loaded together with others, for a section or a list of its own.
 *
 *     <RecordList :source="partOf(file, ({ info }) => info.staffWork)" … />
 */
export const partOf = <T, P>(whole: Loaded<T>, pick: (data: T) => P): Loaded<P> => ({
  get data() {
    return whole.data === undefined ? undefined : pick(whole.data)
  },
  get state() {
    return whole.state
  },
  get error() {
    return whole.error
  },
  reload: () => whole.reload(),
})

/** What is being edited, until another record takes the place of the one that was loaded. */
export function useEdited<T>(source: () => Loaded<unknown>) {
  const edited = ref<T>()
  watch(
    () => source().state === 'ready',
    (ready) => ready || (edited.value = undefined),
    { flush: 'sync' },
  )
  return edited
}
