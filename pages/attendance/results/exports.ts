import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { PagedList } from '@/kit/list/list.ts'

/** An export that was made before, or is still being made. */
export interface ExportRecord {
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
 *     const records = usePagedList<ExportRecord>({ load: fetchReportDownloadRecords, size: 10, immediate: false })
 *     <el-button @click="showExports(records)">导出记录</el-button>
 */
export function showExports(list: PagedList<ExportRecord, object>, { paged = true } = {}) {
  void list.reload()
  return showOver(() => import('./ExportRecords.vue'), { list, paged })
}
