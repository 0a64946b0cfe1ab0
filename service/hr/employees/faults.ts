import { refuse } from '../../frame.ts'
import { changedIn } from '../../ground/fields.ts'
import { writtenMobile } from '../../ground/written.ts'
import { isMobile } from '../../people/profile.ts'
import { isDay } from '../../ground/days.ts'
import { IdDocument } from './id-documents.ts'
import { isResidentId, toldBy } from './resident-id.ts'

type Told = Record<string, unknown>
interface Fault {
  /** The field that has to change. */
  field: string
  says: string
  isWrong(value: string, told: Told, today: string): boolean
  /** Contradicts it. Whoever changes only one of the two knows better than the other says. */
  against?: string
}

const hasResidentId = ({ id_card_type = IdDocument.resident }: Told) =>
  Number(id_card_type) === IdDocument.resident
const cardOf = (told: Told) => (hasResidentId(told) ? toldBy(String(told.id_card ?? '')) : undefined)
const isBefore = (day: string, first: unknown) => isDay(day) && day < String(first ?? '')

/** What can't be true of somebody, whichever way it is told. */
const FAULTS: Fault[] = [
  {
    field: 'id_card',
    says: '请输入正确的身份证号码',
    isWrong: (number, told) => hasResidentId(told) && !isResidentId(number),
  },
  {
    field: 'sex',
    against: 'id_card',
    says: '性别与证件号码不符',
    isWrong: (sex, told) => Number(sex) > 0 && Number(sex) !== (cardOf(told)?.sex ?? Number(sex)),
  },
  { field: 'birth', says: '生日不能晚于今天', isWrong: (day, _, today) => day > today },
  {
    field: 'birth',
    against: 'id_card',
    says: '出生日期与证件号码不符',
    isWrong: (day, told) => isDay(day) && !Number(told.birth_lunar) && day !== (cardOf(told)?.birth ?? day),
  },
  { field: 'mobile', says: '请输入正确的手机号', isWrong: (number) => !isMobile(writtenMobile(number)) },
  {
    field: 'mailbox',
    says: '请输入正确的邮箱地址',
    isWrong: (address) => !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address),
  },
  {
    field: 'to_formal_time',
    says: '转正日期早于入职日期',
    isWrong: (day, { entry_time }) => isBefore(day, entry_time),
  },
  {
    field: 'dimission_time',
    says: '离职日期早于入职日期',
    isWrong: (day, { entry_time }) => isBefore(day, entry_time),
  },
  {
    field: 'end_date',
    says: '结束时间不能早于开始时间',
    isWrong: (day, { start_date, is_long }) => !Number(is_long) && isBefore(day, start_date),
  },
]

/** What is wrong, by field; what is missing isn't wrong. Only the fields with these names are looked at. */
export function faultsIn(told: Told, today: string, names = Object.keys(told)) {
  const found: Record<string, string> = {}
  for (const { field, says, isWrong, against = field } of FAULTS) {
    const value = String(told[field] ?? '').trim()
    const isTold = value !== '' && names.includes(field) && names.includes(against)
    if (isTold && isWrong(value, told, today)) found[field] ??= says
  }
  return found
}

/** Refuses what can't be true, as far as it is another than before. */
export function refuseFaults(changes: object, today: string, before: object = {}) {
  const names = changedIn(changes, before)
  // The number of another document is another number.
  if (names.includes('id_card_type')) names.push('id_card')
  const [fault] = Object.values(faultsIn({ ...before, ...changes }, today, names))
  if (fault) refuse(fault)
}
