/*
 * Declares the pages, navigation entries and child windows of the shell itself in the same form as
 * any other module, so that `modules.ts` gathers them with the rest. A page whose path starts with
 * a slash stands beside `/home`, the others become its children. Views are given as `import()`
 * functions and load when they are first needed.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [
    page('/child-window', 'ChildWindow', () => import('./child/ChildWindow.vue')),
    page('performance', 'Performance', () => import('./applications/Performance.vue')),
    page(
      'enterpriseApplications',
      'EnterpriseApplications',
      () => import('./applications/EnterpriseApplications.vue'),
    ),
    page('settingUp', 'SettingUp', () => import('./settings/SettingUp.vue')),
  ],
  kept: ['Performance', 'EnterpriseApplications', 'SettingUp'],
  navigation: [
    { place: 5, path: '/enterpriseApplications', name: 'EnterpriseApplications', label: '企业应用' },
    { place: 6, path: '/SettingUp', name: 'SettingUp', label: '设置' },
  ],
  windows: {
    // The keys are the names that openers send, as `Join` is after signing in, so renaming one
    // breaks its callers. They must be unique among all modules, since a later one silently
    // replaces an earlier one when they are merged.
    Organization: () => import('@/kit/organization/Organization.vue'),
    BusinessCard: () => import('@/kit/people/BusinessCard.vue'),
    Join: () => import('./company/Join.vue'),
    ExtWeb: () => import('./web/ExtWeb.vue'),
    Diligence: () => import('./web/Diligence.vue'),
    Changelog: () => import('./web/Changelog.vue'),
    CPassword: () => import('./account/Password.vue'),
    CPhoneNumber: () => import('./account/PhoneNumber.vue'),
    Logout: () => import('./account/Logout.vue'),
  },
  perRecord: {
    BusinessCard: ['uid', 'staff_id', 'staff_account_id'],
    ExtWeb: [],
    Changelog: [],
  },
} satisfies Module
