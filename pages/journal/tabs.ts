import type { Id } from '@bridge'
import { secureStorage } from '@/core/storage.ts'

/** What a page that stays open finds when it is shown again: it is taken once. */
function handOver<T extends object>(key: string) {
  return {
    leave: (what: T) => secureStorage.set(key, what, { encrypt: true }),
    take(): T | undefined {
      const found = secureStorage.get<T & { type: string }>(key, { decrypt: true })
      if (found?.type)
        secureStorage.set(
          key,
          { ...found, type: '', journal_id: '', journal_setting_id: '' },
          { encrypt: true },
        )
      return found?.type ? found : undefined
    },
  }
}

export interface ToWrite {
  type: 'add' | 'edit' | 'establish'
  journal_id: Id
  journal_setting_id: Id
}
export const toWrite = handOver<ToWrite>('customer_writeJournal')
export interface ToDesign {
  type: 'add' | 'edit' | 'secondCreation'
  journal_setting_id: Id
}
export const toDesign = handOver<ToDesign>('customer_addLog')

const tab = (field: string, field_name: string, props: object, more: object = {}) => ({
  field,
  field_name,
  props,
  icon: 'list28.png',
  isIdentical: true,
  ...more,
})
/** Opens the page that writes, with what it is to show. */
export function writeTab(type: ToWrite['type'], journal_setting_id: Id = '', journal_id: Id = '') {
  toWrite.leave({ type, journal_id, journal_setting_id })
  return tab('customer_writeJournal', '写日志', type === 'add' ? { type } : {})
}
export function designTab(type: ToDesign['type'], journal_setting_id: Id = '') {
  toDesign.leave({ type, journal_setting_id })
  return tab('customer_addLog', '日志模板', { type, ...(journal_setting_id && { journal_setting_id }) })
}
/** Back to the lists, with the designer done. */
export const listTab = () => tab('customer_journal', '日志', {}, { close: ['customer_addLog'] })
