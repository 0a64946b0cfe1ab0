// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { type Field, fieldText } from '@/kit/form/fields.ts'
import { fetchConfirmDimissionForm } from './api.ts'
import { confirmResignation } from './questions.ts'

vi.mock('./api.ts')
vi.mock('@/kit/dialogs/ask-fields.ts')

it('says on which days contracts end when somebody else has settled that meanwhile', async () => {
  const list = ['2026-04-30', ''].map((contract_dimission_date) => ({ contract_dimission_date }))
  const data = { dimission_info: {}, info: {}, contract_info: { list } }
  vi.mocked(fetchConfirmDimissionForm).mockResolvedValue({ code: 200, msg: '', data: data as never })
  // `askFields` is mocked, so no dialog opens; the call only leaves behind the options that are
  // read below.
  void confirmResignation(7)
  const { load, fields } = vi.mocked(askFields).mock.lastCall![0] as never as {
    load(): Promise<{ data: object }>
    fields(): Field<object>[]
  }
  // Loading comes first: the field for the contracts exists only once the reply has brought a list
  // that isn't empty.
  const { data: record } = await load()
  const contracts = fields().find(({ key }) => key === ('contracts' as never))!
  // One contract has a day and the other has none, which reads as not being ended.
  expect(fieldText(contracts, record)).toBe('2026-04-30、不解除')
})
