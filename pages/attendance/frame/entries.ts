/*
 * Turns short rows into side menu entries, in the order written; image '02' becomes
 * icon_left_02_.png, then icon_left_02.png. The image numbers do not follow the order of the rows.
 */
import type { SideMenuEntry } from '@/kit/tabs/side-menu.ts'

export const attendanceEntries: readonly SideMenuEntry[] = [
  ['班次设置', 'shift', 'attendance_manage', '02'],
  ['假期余额', 'holiday', 'holiday_balance', '01'],
  ['考勤分组', 'grouping', 'attendance_group', '03'],
  ['考勤排班', 'scheduling', 'attendance_schedule', '04'],
  ['考勤统计', 'statistics', 'attendance_statistics', '05'],
  ['异常处理', 'abnormal', 'abnormal_processing', '06'],
].map(([title, path, right, image]) => ({
  title: title!,
  path: path!,
  right: right!,
  images: [`icon_left_${image}_.png`, `icon_left_${image}.png`],
}))
