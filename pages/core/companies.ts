import type { Id } from '@bridge'
import { GetMyCompany } from './api/account.ts'
import type { Company } from './api/records.ts'
import { secureStorage } from './storage.ts'

/** The companies that the person belongs to, as they were last heard of. */

const storedCompanies = () => secureStorage.get<Company[]>('companyList', { decrypt: true }) ?? []

let refresh: Promise<Company[]> | undefined
/** Reads the person's companies anew and keeps them; the stored ones when that fails. */
export const refreshCompanyList = () =>
  (refresh ??= GetMyCompany()
    .then(({ code, data }) => {
      if (code !== 200 || !Array.isArray(data)) return storedCompanies()
      secureStorage.set('companyList', data, { encrypt: true })
      return data
    })
    .catch(storedCompanies)
    .finally(() => (refresh = undefined)))

export async function resolveCompanyName(id: Id | null | undefined): Promise<string | undefined> {
  if (!id) return
  const nameIn = (list: Company[]) =>
    list.find((company) => String(company.customer_id) === String(id))?.customer_name || undefined
  return nameIn(storedCompanies()) ?? nameIn(await refreshCompanyList())
}
