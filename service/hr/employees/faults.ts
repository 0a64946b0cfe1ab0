import { refuse } from '../../frame.ts'
import { isWholePlace } from '../../ground/regions.ts'
import { writtenMobile } from '../../ground/written.ts'
import { isMobile } from '../../people/profile.ts'
import { IdDocument } from '../employees/id-documents.ts'
import { isResidentId } from '../employees/resident-id.ts'

type Told = Record<string, unknown>

const isPart = (place: unknown, levels: number) => !isWholePlace([place].flat().map(Number), levels)

/** What can't be true of what somebody tells of himself: the field that has to change, what is said, and when. */
const FAULTS: [
  field: string,
  says: string,
  isWrong: (value: string, told: Told, today: string) => boolean,
][] = [
  ['id_card', '请输入正确的身份证号码', (number, { id_card_type: type }) => Number(type) === IdDocument.resident && !isResidentId(number)], // prettier-ignore
  ['birth', '生日不能晚于今天', (day, _, today) => day > today],
  ['native_city_ids', '请选择完整的籍贯', (_, told) => isPart(told.native_city_ids, 2)],
  ['city_ids', '请选择完整的户籍城市', (_, told) => isPart(told.city_ids, 3)],
  ['mobile', '请输入正确的手机号', (number) => !isMobile(writtenMobile(number))],
  ['mailbox', '请输入正确的邮箱地址', (address) => !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)],
  ['end_date', '结束时间不能早于开始时间', (day, { start_date, is_long }) => !Number(is_long) && day < String(start_date ?? '')], // prettier-ignore
]

/** What is wrong, by field; what is missing isn't wrong. */
export const faultsIn = (told: Told, today: string): Record<string, string> =>
  Object.fromEntries(
    FAULTS.flatMap(([field, says, isWrong]) => {
      const value = String(told[field] ?? '').trim()
      return value && isWrong(value, told, today) ? [[field, says]] : []
    }),
  )

export function refuseFaults(told: Told, today: string) {
  const [fault] = Object.values(faultsIn(told, today))
  if (fault) refuse(fault)
}
