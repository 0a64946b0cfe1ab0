import { people, type Phone, Service } from './client.ts'
import { inTurns } from './in-turns.ts'

/** How long others wait for an answer while one person asks for much, in a large company beside a small one. */

const ROUNDS = 3
const group = 'desktop/customer.CustomerAttendanceGroup'

const works: Record<string, (phone: Phone) => Promise<unknown>> = {
  'a month of attendance, exported': (phone) => phone.get('desktop/excel.CustomerExcel/exportMonthlyReport'),
  "a group's roster of a month": async (phone) => {
    const { data } = await phone.get<{ data: { attendance_group_id: number }[] }>(`${group}/list`, {
      only_shift: 1,
    })
    const { attendance_group_id } = data[0]!
    const query = {
      attendance_group_id,
      month: phone.service.day().slice(0, 7).replace('-', ''),
      page: 1,
      limit: 15,
    }
    await phone.get('desktop/customer.CustomerShiftRecord/edit', query)
  },
  'the roster, exported': (phone) =>
    phone.post('desktop/hr.Staff/list', {
      is_export: 1,
      field: 'code,real_name,mobile,depart_ame,entry_time',
    }),
  'all contracts, exported and imported again': async (phone) => {
    const { url } = await phone.get<{ url: string }>('desktop/excel.Excel/exportSignedContractData')
    const form = new FormData()
    form.set('file', await (await fetch(url)).blob(), '合同.xlsx')
    await phone.post('desktop/excel.Excel/batchSignedContractDimission', form)
  },
  'statistics of the journals': (phone) => phone.get('desktop/journal.Journal/statistics', { type: 2 }),
}

/** The longest that a call took which needs nothing, in milliseconds. */
async function longestWait({ origin }: Service, work: () => Promise<unknown>) {
  let isDone = false
  const done = work().finally(() => (isDone = true))
  let longest = 0
  while (!isDone) {
    const start = performance.now()
    await (await fetch(`${origin}/health`)).text()
    longest = Math.max(longest, performance.now() - start)
  }
  await done
  return longest
}

async function company(size: number) {
  const service = await Service.start('--people', String(size))
  const phone = await service.phone(people.personnel)
  return async () => {
    const waits: Record<string, number> = {}
    for (const [name, work] of Object.entries(works))
      waits[`${name}, ms`] = await longestWait(service, () => work(phone))
    return waits
  }
}

export default async function measure() {
  return inTurns(ROUNDS, { '3,000 people': await company(3000), '50 people': await company(50) })
}
