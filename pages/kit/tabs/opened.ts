import { shallowRef, watch } from 'vue'
import { useLeaving } from '../unsaved.ts'

/**
 * What a tab that stays was opened with. Opened with something else, it first asks about what is being written in it.
 *
 *     const opened = useOpened(() => propsData, ({ id, type }) => `${id}/${type}`)
 *     <Form v-if="opened" :key="opened.key" v-bind="opened.props" />
 */
export function useOpened<P extends object>(props: () => P | '' | undefined, keyOf: (props: P) => string) {
  const read = () => {
    const given = props()
    return given ? { key: keyOf(given), props: given } : undefined
  }
  const opened = shallowRef(read())
  const mayLeave = useLeaving()
  watch(props, async () => {
    const next = read()
    if (next && next.key !== opened.value?.key && (await mayLeave())) opened.value = next
  })
  return opened
}
