import { resolveAsset } from '@/core/assets.ts'
import { openInBrowser } from '@/core/windows.ts'

/** The settings of attendance that only the web console has. */
export const openConsole = () => openInBrowser(resolveAsset('?#/workAttendance/basic/classes', 'B', true))
