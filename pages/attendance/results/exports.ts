import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { PagedList } from '@/kit/list/list.ts'

/** An export that was made before, or is still being made. */
export interface ReportDownloadRecord {
  id: Id
  title: string
  create_time: string
  dateRange?: string
  personnel_range?: string
  status: number | string
  download_address: string
}

/**
 * Shows earlier exports, anew each time. The list stays with the page, and with it the page that was looked at.
 *
 *     const records = usePagedList<ReportDownloadRecord>({ load: fetchReportDownloadRecords, size: 10, immediate: false })
 *     <el-button @click="openReportRecords(records)">导出记录</el-button>
 */
export function openReportRecords(list: PagedList<ReportDownloadRecord, object>, { paged = true } = {}) {
  void list.reload()
  return showOver(() => import('./ExportRecords.vue'), { list, paged })
}
