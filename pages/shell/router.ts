import { createRouter, createWebHashHistory } from 'vue-router'
import { secureStorage } from '@/core/storage.ts'
import { page } from '@/kit/module.ts'

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [page('/login', 'Login', () => import('./login/Login.vue'))],
})

let complete = false
router.beforeEach(async (to) => {
  // A token in an older form is rewritten by being read.
  void secureStorage.get('token', { decrypt: true })
  if (complete || to.path === '/login') return
  // Signing in needs no module, so it doesn't wait for what they declare, however many there are.
  const { routes } = await import('./routes.ts')
  for (const route of routes) router.addRoute(route)
  complete = true
  return to.fullPath
})
