import { type Module, notBuilt, page } from '@/kit/module.ts'

export default {
  pages: [page('dashboard', 'Dashboard', notBuilt)],
  kept: ['Dashboard'],
  navigation: [{ place: 2, path: '/dashboard', name: 'Dashboard', label: '工作台', image: '01' }],
  windows: { Customize: notBuilt },
} satisfies Module
