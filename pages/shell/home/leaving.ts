import { onBeforeUnmount } from 'vue'
import { useRouter } from 'vue-router'
import { mayLeave } from '@/kit/unsaved.ts'
import { keptViews } from '../modules.ts'

/** Asks before a page goes on which something is being written. Kept views only go out of sight. */
export function useLeavingPages() {
  const stop = useRouter().beforeEach((to, from) => {
    const left = from.matched.find((record) => !to.matched.includes(record))?.instances.default
    return !left || keptViews.includes(left.$options.name ?? '') || mayLeave(left.$)
  })
  onBeforeUnmount(stop)
}
