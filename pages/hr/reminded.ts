import { onActivated } from 'vue'
import { useRoute, useRouter } from 'vue-router'

interface Asked {
  days?: { from: string; to: string }
  tab?: string
  name?: string
}

/**
 * The roster's cards lead to a list and know what of it is asked for, also when that was kept from before. It counts once:
 * whoever comes back from elsewhere finds what he has searched for since. Who comes by himself asks for nothing.
 */
export function useReminded(open: (asked?: Asked) => unknown) {
  const route = useRoute()
  const router = useRouter()
  onActivated(() => {
    const {
      start_date: from,
      end_date: to,
      active: tab,
      real_name: name,
    } = route.query as Record<string, string>
    const days = from && to ? { from, to } : undefined
    if (!days && !tab && !name) return open()
    void router.replace({ path: route.path })
    return open({ days, tab, name })
  })
}
