import { openDialog } from '@/kit/dialogs/dialog.ts'
import { openChildWindow } from '@/core/windows.ts'

/** What is done about an employee in windows of their own; each answers with something once it is done. */

/** A change of his department, post or job, which leaves its trace in his file. */
export const transfer = (staff_id: number) =>
  openDialog('ManageTransfer', {
    winId: 'manageTransfer',
    title: '人事异动',
    props: { staff_id },
    size: { width: 920, height: 680, resizable: false },
  })

export const letGo = (staff_id: number) =>
  openDialog('Fordeoarture', {
    winId: 'fordeoarture',
    title: '办理离职',
    props: { staff_id },
    size: { width: 920, height: 720, resizable: false },
  })

/** What somebody who leaves still holds, and who gets it. */
export const checkDeparture = (staff_id: number) =>
  openDialog('DepartureSafetyCheck', {
    winId: 'departureSafetyCheck',
    title: '离职安全检测',
    props: { staff_id, fromDeparted: true },
    size: { width: 920, height: 700 },
  })

/** The whole file on paper. */
export const printFile = (staff_id: number) =>
  openChildWindow({
    type: 'ext-internal',
    name: 'EmpPrintDetail',
    winId: 'empPrintDetail',
    title: '员工档案详情',
    props: { staff_id },
    bounds: { width: 920, height: 680, resizable: false },
  })
