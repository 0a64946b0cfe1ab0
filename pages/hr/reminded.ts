import { onActivated } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/**
 * The roster's reminders lead to a list and know for which days, also when that was kept from before. They count once:
 * whoever comes back from elsewhere finds what he has searched for since. `days` are none for who comes without them.
 */
export function useReminded(open: (days?: { from: string; to: string }) => unknown) {
  const route = useRoute()
  const router = useRouter()
  onActivated(() => {
    const { start_date: from, end_date: to } = route.query as Record<string, string>
    if (!from || !to) return open()
    void router.replace({ path: route.path })
    return open({ from, to })
  })
}
