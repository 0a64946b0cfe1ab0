/** What a template asks for; the kinds are numbers from 1 to 10. */
export const JournalFieldType = {
  text: 1,
  notes: 2,
  radio: 3,
  boxes: 4,
  choice: 5,
  pictures: 6,
  files: 7,
  signature: 8,
  department: 9,
  member: 10,
} as const
export interface FormField {
  key: string
  name: string
  type: number
  required?: number
  value?: unknown
  values?: { depart_name?: string; real_name?: string }[]
  [more: string]: unknown
}

/** A value in words, for cards and workbooks. */
export function textOf({ type, value, values }: FormField): string {
  if (type === JournalFieldType.department)
    return (values ?? []).map((one) => one.depart_name ?? '').join('、')
  if (type === JournalFieldType.member) return (values ?? []).map((one) => one.real_name ?? '').join('、')
  if (type === JournalFieldType.signature) return value ? '已签名' : ''
  if (!Array.isArray(value)) return String(value ?? '')
  return value
    .map((one) => (typeof one === 'object' ? ((one as { name?: string }).name ?? '') : String(one)))
    .join('、')
}
export const isMissing = ({ type, value, values }: FormField) =>
  type === JournalFieldType.department || type === JournalFieldType.member
    ? !values?.length
    : Array.isArray(value)
      ? !value.length
      : !String(value ?? '').trim()
