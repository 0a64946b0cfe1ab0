import type { ServiceReply } from '@/core/http.ts'
import { showOver } from '../dialogs/overlay.ts'
import type { MadeFile } from './save-reply.ts'

/** How far an import is, and what came of it. */
export interface ImportState {
  /** Rows that still wait; nothing more to come when it is 0 or missing. */
  total?: number
  /** How many there were. */
  all?: number
  success?: number
  fail?: number
  fail_list?: readonly { row: number; reason: string }[]
  /** What else is good to know, such as columns that nobody could use. */
  notes?: readonly string[]
}

export interface Import {
  title: string
  /** What can be filled in, as an address or the call that makes it; or what saves it, where it asks something first. */
  template?: { name: string; file: string | (() => Promise<ServiceReply<MadeFile> | Blob>) } | (() => unknown)
  /** What is good to know before. */
  tips?: readonly string[]
  /** What comes of it. */
  effects?: { title: string; lines: readonly string[] }
  /** It writes over what there is: the chosen workbook waits until the person agrees. */
  replaces?: boolean
  /** Sends the workbook, as the part `file` of a form. */
  send(form: FormData): Promise<ServiceReply<unknown>>
  /** Asked until no rows wait any more. Without it, the answer to the workbook is the end. */
  check?(): Promise<ServiceReply<ImportState>>
  /** While the answer is awaited, the service says how far it is. */
  isCounted?: boolean
  /** What is said about success where nothing is counted; a function may take it from the reply. */
  ok?: string | ((reply: ServiceReply<unknown>) => string)
}

/**
 * Takes in a workbook: its template, the file, the progress, and the rows that failed with their reasons. True when
 * anything came in.
 *
 *     const came = await importWorkbook({
 *       title: '导入员工',
 *       template: { name: '员工导入模板', file: createStaffImportTemplate },
 *       send: importStaffInfo,
 *       check: checkImportStaffInfo,
 *     })
 *     if (came) list.reload()
 */
export async function importWorkbook(about: Import): Promise<boolean> {
  let came = false
  await showOver(() => import('./ImportDialog.vue'), { about, onCame: () => (came = true) })
  return came
}
