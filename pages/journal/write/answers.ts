import type { StoredFile } from '@/kit/files/stored-files.ts'
import {
  boxes,
  choice,
  department,
  type Field,
  files,
  isEmpty,
  notes,
  own,
  person,
  pictures,
  radio,
  text,
} from '@/kit/form/fields.ts'
import { type FormField, uploadQuestionnaireFile } from '../api.ts'
import { FieldType, takesFiles } from '../kinds.ts'
import SignatureInput from './SignatureInput.vue'

/** What is being written, by the keys of the template's fields; departments and people bring their names along. */
export type Answers = Record<string, unknown>

const FILES = '.doc,.docx,.xls,.xlsx,.pdf,.ppt,.pptx,.txt,.zip,.rar,.jpg,.jpeg,.png,.gif'
const signature = own(SignatureInput)
const nameOf = (key: string) => `${key} name`

/** The control for a field of a template. */
export function fieldOf({
  key,
  name,
  tip = '',
  type,
  required,
  max,
  limit,
  item = [],
}: FormField): Field<Answers> {
  const options = item.map((value) => ({ value, label: value }))
  const isWritten = type === FieldType.text || type === FieldType.notes
  const more = {
    required: required ? `${name} 必填` : false,
    ...(isWritten ? { placeholder: tip || '请输入' } : { hint: () => hintOf({ tip, type, max, limit }) }),
  }
  switch (type) {
    case FieldType.notes:
      return notes(key, name, more)
    case FieldType.radio:
      return radio(key, name, options, { ...more, wide: true })
    case FieldType.boxes:
      return boxes(key, name, options, { ...more, wide: true, max: max || undefined })
    case FieldType.choice:
      return choice(key, name, options, { ...more, wide: true })
    case FieldType.pictures:
      return pictures(key, name, { ...more, max: limit || undefined, upload: uploadQuestionnaireFile })
    case FieldType.files:
      return files(key, name, {
        ...more,
        max: limit || undefined,
        accept: FILES,
        upload: uploadQuestionnaireFile,
      })
    case FieldType.signature:
      return signature(key, name, { ...more, wide: true })
    case FieldType.department:
      return department(key, name, { ...more, named: nameOf(key), wide: true })
    case FieldType.member:
      return person(key, name, { ...more, named: nameOf(key), wide: true })
    default:
      return text(key, name, { ...more, wide: true })
  }
}
function hintOf({ tip, type, max, limit }: Pick<FormField, 'tip' | 'type' | 'max' | 'limit'>) {
  const most = type === FieldType.boxes && max ? `最多选 ${max} 项。` : ''
  return [tip, most, takesFiles(type) && limit ? `数量限制：至多 ${limit} 个。` : '']
    .filter(Boolean)
    .join(' ')
}

const isPlace = (type: number) => type === FieldType.department || type === FieldType.member
const isMany = (type: number) => type === FieldType.boxes || takesFiles(type)

/** What was saved, as the fields of a template hold it; the rest stays as it is in `before`. */
export function readAnswers(
  form: readonly FormField[],
  saved: readonly FormField[] = [],
  before: Answers = {},
): Answers {
  return Object.fromEntries(
    form.flatMap((field) => {
      const { key, type } = field
      const found = saved.find((one) => one.key === key)
      const blank = before[key] ?? (isMany(type) ? [] : '')
      if (isPlace(type)) {
        const [place] = found?.values ?? []
        const id =
          place?.depart_id ?? place?.staff_id ?? (Number(String(found?.value ?? '').split(',')[0]) || blank)
        const name = place?.depart_name ?? place?.real_name ?? (found ? '' : before[nameOf(key)]) ?? ''
        return [
          [key, id],
          [nameOf(key), name],
        ]
      }
      const value = found && (isMany(type) && !Array.isArray(found.value) ? [] : found.value)
      return [[key, isEmpty(value) && !found ? blank : (value ?? blank)]]
    }),
  )
}

/** The fields with what was written, as they are stored. */
export const writeAnswers = (form: readonly FormField[], answers: Answers): FormField[] =>
  form.map((field) => {
    const { key, type } = field
    const value = answers[key] ?? (isMany(type) ? [] : '')
    if (takesFiles(type)) return { ...field, value: (value as StoredFile[]).map(stored), values: [] }
    if (!isPlace(type)) return { ...field, value, values: [] }
    const name = String(answers[nameOf(key)] ?? '')
    const place =
      type === FieldType.department
        ? { depart_id: value as number, depart_name: name }
        : { staff_id: value as number, real_name: name }
    return { ...field, value: isEmpty(value) ? '' : String(value), values: isEmpty(value) ? [] : [place] }
  })
const stored = ({ file_name, name = file_name, path, full_file_path }: StoredFile) => ({
  name,
  path,
  full_file_path,
  file_name: name,
  file_path: path,
})

/** Whether any of the saved fields has a place in this form. */
export const fits = (form: readonly FormField[], saved: readonly FormField[]) =>
  saved.some(({ key }) => form.some((field) => field.key === key))

/** Some of the service's replies hold a form as its text. */
export function formIn(form: FormField[] | string | undefined): FormField[] {
  if (typeof form !== 'string') return form ?? []
  try {
    const read: unknown = JSON.parse(form || '[]')
    return Array.isArray(read) ? (read as FormField[]) : []
  } catch {
    return []
  }
}
