import type { RouteRecordRaw } from 'vue-router'
import { group, page } from '@/kit/module.ts'
import { pages } from './modules.ts'

const isWhole = ({ path }: RouteRecordRaw) => path.startsWith('/')

/** Which view each address shows. */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/home' },
  ...pages.filter(isWhole),
  page('/home', 'Home', () => import('./home/Home.vue'), {
    // At an address that nothing knows there is still the navigation.
    children: [...pages.filter((one) => !isWhole(one)), group(':unknown(.+)', 'Unknown', [])],
  }),
]
