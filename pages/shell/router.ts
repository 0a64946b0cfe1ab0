import { createRouter, createWebHashHistory, type RouteComponent, type RouteRecordRaw } from 'vue-router'
import { secureStorage } from '@/core/storage.ts'

/** Which view each address shows. Views load on the first visit. */

type View = () => Promise<RouteComponent | { default: RouteComponent }>

/** Stands in for the pages of modules that aren't there yet; a module swaps its rows. */
const notBuilt: View = () => import('@/kit/NotBuilt.vue')

/** A row with a view of its own; the name is what jumps and the navigation know it by. */
const page = (path: string, name: string | undefined, view: View, more: Partial<RouteRecordRaw> = {}) =>
  ({ path, name, component: view, ...more }) as RouteRecordRaw
/** Only groups paths: its children show in the view above. */
const group = (path: string, name: string, children: RouteRecordRaw[]): RouteRecordRaw => ({
  path,
  name,
  children,
})

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/home' },
  page('/login', 'Login', () => import('./login/Login.vue')),
  page('/child-window', 'ChildWindow', () => import('./child/ChildWindow.vue')),
  page('/message-window', 'MessageWindow', () => import('@/tray/MessageWindow.vue')),
  page('/home', 'Home', () => import('./home/Home.vue'), {
    children: [
      page('message', 'Message', () => import('@/chat/ChatPage.vue')),
      page('dashboard', 'Dashboard', notBuilt),
      page('approval', 'Approval', () => import('@/approval/workspace/ApprovalWorkspace.vue')),
      page('hr', 'Hr', notBuilt, {
        children: [
          page('roster', 'Roster', notBuilt),
          page('selfhelp', 'SelfHelp', notBuilt),
          page('applicantsList', 'ApplicantsList', notBuilt),
          page('entry', 'Entry', notBuilt),
          page('Configuration', 'Configuration', notBuilt),
          page('sendEntryInvite', 'sendEntryInvite', notBuilt),
          page('entrylist', 'entrylist', notBuilt),
          page('straight', 'Straight', notBuilt),
          page('regularBatch', 'regularBatch', notBuilt),
          page('manageRegular', 'manageRegular', notBuilt),
          page('different', 'Different', notBuilt),
          page('transfer', 'Transfer', notBuilt),
          page('resign', 'Resign', notBuilt),
          page('care', 'Care', notBuilt),
          page('contract', 'Contract', notBuilt),
        ],
      }),
      page('performance', 'Performance', () => import('./applications/Performance.vue')),
      page('workAttendance', 'WorkAttendance', notBuilt, {
        children: [
          page('shift', 'Shift', notBuilt, { meta: { keepAlive: true } }),
          page('holiday', 'Holiday', notBuilt),
          page('holidayDetail', 'HolidayDetail', notBuilt),
          page('grouping', 'Grouping', notBuilt),
          page('attendanceGroupDetail', 'AttendanceGroupDetail', notBuilt),
          page('statistics', 'Statistics', notBuilt),
          page('abnormal', 'Abnormal', notBuilt),
          page('scheduling', 'Scheduling', notBuilt),
          page('schedulingDetail', undefined, notBuilt),
          page('lineScheduling', undefined, notBuilt),
        ],
      }),
      page('addressBook', 'AddressBook', () => import('@/addressBook/AddressBook.vue')),
      page('questionnaire', 'Questionnaire', notBuilt),
      page(
        'enterpriseApplications',
        'EnterpriseApplications',
        () => import('./applications/EnterpriseApplications.vue'),
      ),
      page('customerInstitutionNew', 'CustomerInstitutionNew', notBuilt, {
        children: [group('institution', 'Institution', [page('infor', undefined, notBuilt)])],
      }),
      page('customerNoticeNew', 'CustomerNoticeNew', notBuilt, {
        children: [
          page('customer_notice', 'CustomerNotice', notBuilt),
          group('notice', 'Notice', [page('infor', undefined, notBuilt)]),
        ],
      }),
      page('knowledgeManagement', 'KnowledgeManagement', notBuilt, {
        children: [
          group('journal', 'Journal', [
            page('receive/:id', 'Receive', notBuilt),
            page('datas', 'Datas', notBuilt),
            page('template', 'Template', notBuilt),
          ]),
        ],
      }),
      page('settingUp', 'SettingUp', () => import('./settings/SettingUp.vue')),
    ],
  }),
]

export const router = createRouter({ history: createWebHashHistory(), routes })

// A token in an older form is rewritten by being read.
router.beforeEach(() => void secureStorage.get('token', { decrypt: true }))
