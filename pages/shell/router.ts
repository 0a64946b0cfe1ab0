import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'
import { secureStorage } from '@/core/storage.ts'
import { page } from '@/kit/module.ts'
import { pages } from './modules.ts'

/** Which view each address shows. */

const isWhole = ({ path }: RouteRecordRaw) => path.startsWith('/')

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/home' },
  ...pages.filter(isWhole),
  page('/home', 'Home', () => import('./home/Home.vue'), { children: pages.filter((one) => !isWhole(one)) }),
]

export const router = createRouter({ history: createWebHashHistory(), routes })

// A token in an older form is rewritten by being read.
router.beforeEach(() => void secureStorage.get('token', { decrypt: true }))
