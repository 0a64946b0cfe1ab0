import { type Module, notBuilt, page } from '@/kit/module.ts'

export default {
  pages: [
    page('workAttendance', 'WorkAttendance', () => import('./frame/AttendanceFrame.vue'), {
      children: [
        page('shift', 'Shift', () => import('./shift/Shifts.vue')),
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
  ],
  navigation: [{ place: 5, path: '/workAttendance', name: 'WorkAttendance', label: '智能考勤', image: '05' }],
  windows: { AttendanceGroup: notBuilt },
} satisfies Module
