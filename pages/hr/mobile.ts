import { isValidMobile } from '@/core/checks.ts'
import { type Field, text } from '@/kit/form/fields.ts'

/** The number that somebody is to sign in with. */
export const mobile = <R extends { mobile?: unknown }>(more?: Partial<Field<R>>): Field<R> =>
  text('mobile', '手机号码', {
    max: 11,
    required: '请输入手机号',
    check: (_, { mobile }) => (isValidMobile(String(mobile).trim()) ? undefined : '请输入正确的手机号'),
    ...more,
  })
