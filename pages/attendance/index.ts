/*
 * Declares the attendance pages, all children of one frame, with their navigation entry and a
 * window for picking groups. Each component sits behind an `import()`, so its code is loaded only
 * when asked for.
 */
import { type Module, page } from '@/kit/module.ts'

/**
 * `kept` and `navigation` repeat names given to `page`, so a renamed page has to be renamed there
 * too. `rosterOf` in groups/summaries.ts builds the paths of `schedulingDetail` and
 * `lineScheduling` by hand.
 */
export default {
  pages: [
    page('workAttendance', 'WorkAttendance', () => import('./frame/AttendanceFrame.vue'), {
      children: [
        page('shift', 'Shift', () => import('./shift/Shifts.vue')),
        page('holiday', 'Holiday', () => import('./balances/Balances.vue')),
        page('holidayDetail', 'HolidayDetail', () => import('./balances/BalanceDetail.vue')),
        page('grouping', 'Grouping', () => import('./groups/Grouping.vue')),
        page('attendanceGroupDetail', 'AttendanceGroupDetail', () => import('./groups/GroupEditor.vue')),
        page('statistics', 'Statistics', () => import('./statistics/Statistics.vue')),
        page('abnormal', 'Abnormal', () => import('./abnormal/Abnormal.vue')),
        page('scheduling', 'Scheduling', () => import('./roster/Scheduling.vue')),
        page('schedulingDetail', undefined, () => import('./roster/SchedulingDetail.vue')),
        page('lineScheduling', undefined, () => import('./lines/Lines.vue')),
      ],
    }),
  ],
  kept: ['AttendanceGroupDetail'],
  navigation: [{ place: 5, path: '/workAttendance', name: 'WorkAttendance', label: '智能考勤', image: '05' }],
  windows: { AttendanceGroup: () => import('./groups/GroupPicker.vue') },
} satisfies Module
