import dayjs from 'dayjs'
import { resolveAsset } from '@/core/assets.ts'
import type { PaySlip } from './api.ts'

type Info = PaySlip['info']
const is = (flag: number | string | undefined, value = 1) => Number(flag) === value

/** Why nobody can read the amounts at the moment, if it is so. */
export function hiddenBy(info: Info): 'time' | 'receipt' | undefined {
  if (is(info.is_hide)) return 'time'
  if (is(info.is_sign_to_see) && !isReceived(info)) return 'receipt'
  return undefined
}
export const isReceived = ({ receive_status }: Info) => is(receive_status)

/** `2026-12` as people say it. */
export const monthName = (month: string) => dayjs(month).format('YYYY年M月')

/** How a slip is confirmed; a face can only be shown to the phone. */
export const receiptOf = ({ is_face_auth, is_sign }: Info) =>
  is(is_face_auth) ? 'face' : is(is_sign) ? 'sign' : 'confirm'

/** The stamp on a slip. */
export const sealOf = (info: Info) =>
  resolveAsset(
    is(info.is_hide)
      ? '02_saraly.png'
      : isReceived(info)
        ? '01_saraly.png'
        : is(info.is_see)
          ? '03_saraly.png'
          : '',
    'Approval',
  )
