/*
 * Opens an application of the workbench and remembers its key for the current company.
 * `launchAppEntry` looks up the entry's `type` in `ways`, which leads to a page of the phone
 * application, a module, a window or a web address; what has no way ends in a message. The key
 * then joins `used`, which is written to encrypted storage. `readUsed` has to run first, and again
 * when the company changes, because a launch extends whatever `used` holds and stores it under the
 * current company.
 */
import { ref } from 'vue'
import type { Router } from 'vue-router'
import type { AppEntry } from '@/core/api/account.ts'
import { toast } from '@/core/message.ts'
import { currentStaff } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { jumpTime, jumpToModule, openChildWindow, openDiligenceWindow, webAddress } from '@/core/windows.ts'

const notYet = () => toast.error('此功能暂未开放使用，请耐心等待更新！')

/** Pages of the phone application, by the entries that open them. */
const phonePages: Record<string, [page: string, title: string]> = {
  attendance: ['/pages/attendance/home', '考勤打卡'],
  attendance_statistics: ['/pages/attendance/statistics/staff/day', '考勤统计'],
  pay_slip: ['/subpkg/payslip/payslip', '加密工资条'],
  certificate: ['/pages/prove/prove', '开具证明'],
  my_growth: ['/pages/growth_record/growth_record', '我的成长'],
  my_contract: ['/pages/contract/contract', '我的合同'],
}
const openOnPhone = (field: string) => {
  const page = phonePages[field]
  return page ? openDiligenceWindow(...page) : notYet()
}

const modules: Record<string, string> = {
  customer_notice: 'CustomerNoticeNew',
  customer_institution: 'CustomerInstitutionNew',
  customer_journal: 'KnowledgeManagement',
}
/** Shows the module of notices, institutions or journals; `id` is what it is to open there. */
export function openKnowledge(router: Router, field: string, id?: unknown) {
  const name = modules[field]
  // An `id` of 12 for `customer_notice` gives the query `{ ty: 'customer_notice', id: '12' }`; a
  // missing, empty or zero `id` is left out.
  return name ? router.push({ name, query: { ty: field, ...(id ? { id: String(id) } : {}) } }) : notYet()
}

function openPage(address: unknown) {
  // An address that `webAddress` turns down, such as a `javascript:` or `file:` one, ends in the
  // message and opens nothing.
  const url = webAddress(address)
  if (url) openChildWindow({ type: 'ext-web', url })
  else toast.error('该应用的地址无法打开')
}

export const openMyFile = () =>
  openChildWindow({
    type: 'ext-internal',
    name: 'MyFile',
    title: '我的档案',
    bounds: { width: 450, height: 660, resizable: false },
  })

/** What each `type` of entry does. */
const ways: Record<number, (entry: AppEntry, router: Router) => unknown> = {
  // A key without a phone page falls back to attendance here, whereas type 6 shows the message for
  // it.
  1: ({ field }) => openOnPhone(field in phonePages ? field : 'attendance'),
  // The whole entry travels as JSON text in `item`.
  2: (entry) =>
    jumpToModule('approval', { type: 'approval_other', item: JSON.stringify(entry), time: jumpTime() }),
  3: ({ field }, router) => openKnowledge(router, field),
  4: ({ field }) =>
    field === 'questionnaire_fill'
      ? jumpToModule('questionnaire', { type: '', item: '', time: '' })
      : notYet(),
  // The phone page's result is returned and so awaited by `launchAppEntry`; the other two are
  // started without waiting.
  6({ field }) {
    if (field === 'corporate_book') jumpToModule('addressBook')
    else if (field === 'my_file') openMyFile()
    else return openOnPhone(field)
  },
  7: ({ redirct_url }) => openPage(redirct_url),
}

/** The keys of what was opened so far in this company. */
const place = () => `storage_use_history_${currentStaff()?.customer_id ?? ''}`
export const used = ref<string[]>([])
/**
 * Fills the shared `used` and returns the same list; a company with nothing stored gets an empty
 * one.
 */
export const readUsed = () => (used.value = secureStorage.get<string[]>(place(), { decrypt: true }) ?? [])

/** Opens an application, and remembers that it was used. */
export async function launchAppEntry(entry: AppEntry, router: Router) {
  // A missing type becomes NaN, matches no way and gets the message. If a way throws, the key
  // isn't remembered.
  await (ways[Number(entry.type)] ?? notYet)(entry, router)
  if (used.value.includes(entry.field)) return
  // Keys stand in the order of their first use, each once.
  used.value = [...used.value, entry.field]
  secureStorage.set(place(), used.value, { encrypt: true })
}
