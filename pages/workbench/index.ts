/*
 * Declares the workbench to the application: its dashboard, the navigation entry that leads there
 * and two windows, whose components are imported on demand.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('dashboard', 'Dashboard', () => import('./Workbench.vue'))],
  kept: ['Dashboard'],
  navigation: [{ place: 2, path: '/dashboard', name: 'Dashboard', label: '工作台', image: '01' }],
  windows: {
    Customize: () => import('./applications/Customize.vue'),
    MyFile: () => import('./applications/MyFile.vue'),
  },
} satisfies Module
