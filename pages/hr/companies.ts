import { type Field, own } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'
import CompanyInput from './CompanyInput.vue'

/** The company that signs somebody's contract; the form can add one. */
export const contractCompany = <R extends { customer_contract_company_id: unknown }>(
  { companies: options }: Pick<ReturnType<typeof hrOptions>, 'companies'>,
  more?: Partial<Field<R>>,
): Field<R> => own(CompanyInput)('customer_contract_company_id', '合同公司', { options, ...more })
