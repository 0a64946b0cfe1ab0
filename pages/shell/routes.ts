import type { RouteRecordRaw } from 'vue-router'
import { page } from '@/kit/module.ts'
import { pages } from './modules.ts'

const isWhole = ({ path }: RouteRecordRaw) => path.startsWith('/')

/** Which view each address shows. */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/home' },
  ...pages.filter(isWhole),
  page('/home', 'Home', () => import('./home/Home.vue'), { children: pages.filter((one) => !isWhole(one)) }),
]
