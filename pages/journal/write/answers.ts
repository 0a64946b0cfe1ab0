/*
 * Turns the fields of a journal template into form controls, and carries answers between the
 * stored shape and one flat record that the controls share. journalFieldOf picks the control by
 * type code; readJournalAnswers fills the record from saved fields matched by key, and
 * writeJournalAnswers goes the other way. A department or person takes two entries in the record,
 * one for the id and one for the name. Where a form arrives as text, formIn has to come first,
 * since the rest work on arrays.
 */
import type { StoredFile } from '@/kit/files/stored-files.ts'
import type { Upload } from '@/kit/files/upload.ts'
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
import { uploadQuestionnaireFile } from '@/questionnaire/open.ts'
import type { JournalFormField } from '../api.ts'
import { JournalFieldType, takesFiles } from '../kinds.ts'
import SignatureInput from './SignatureInput.vue'

/** What is being written, by the keys of the template's fields; departments and people bring their names along. */
export type JournalAnswers = Record<string, unknown>

const FILES = '.doc,.docx,.xls,.xlsx,.pdf,.ppt,.pptx,.txt,.zip,.rar,.jpg,.jpeg,.png,.gif'
const MOST_MB = 30
const uploadAttachment: Upload = (file, options) => {
  // A file of exactly 31,457,280 bytes still passes; one byte more throws before the upload
  // starts.
  if (file.size > MOST_MB * 1024 * 1024) throw new Error(`附件大小不能超过 ${MOST_MB}MB`)
  return uploadQuestionnaireFile(file, options)
}
const signature = own(SignatureInput)
/**
 * The name sits beside the id in the same record: key 'boss' has its name under 'boss name'. The
 * control, reading and writing must all use this key, or names get lost between them.
 */
const nameOf = (key: string) => `${key} name`

/** The control for a field of a template. */
export function journalFieldOf({
  key,
  name,
  tip = '',
  type,
  required,
  max,
  limit,
  item = [],
}: JournalFormField): Field<JournalAnswers> {
  const options = item.map((value) => ({ value, label: value }))
  const isWritten = type === JournalFieldType.text || type === JournalFieldType.notes
  const more = {
    required: required ? `${name} 必填` : false,
    ...(isWritten ? { placeholder: tip || '请输入' } : { hint: () => hintOf({ tip, type, max, limit }) }),
  }
  switch (type) {
    case JournalFieldType.notes:
      return notes(key, name, more)
    case JournalFieldType.radio:
      return radio(key, name, options, { ...more, wide: true })
    case JournalFieldType.boxes:
      // A max of 0 goes on as undefined, and hintOf leaves out its sentence for 0 as well.
      return boxes(key, name, options, { ...more, wide: true, max: max || undefined })
    case JournalFieldType.choice:
      return choice(key, name, options, { ...more, wide: true })
    case JournalFieldType.pictures:
      return pictures(key, name, { ...more, max: limit || undefined, upload: uploadQuestionnaireFile })
    case JournalFieldType.files:
      return files(key, name, {
        ...more,
        max: limit || undefined,
        accept: FILES,
        upload: uploadAttachment,
      })
    case JournalFieldType.signature:
      return signature(key, name, { ...more, wide: true })
    case JournalFieldType.department:
      return department(key, name, { ...more, named: nameOf(key), wide: true })
    case JournalFieldType.member:
      return person(key, name, { ...more, named: nameOf(key), wide: true })
    // Takes the text type and also any code without a case above, so that such a field still gets
    // a control.
    default:
      return text(key, name, { ...more, wide: true })
  }
}
function hintOf({ tip, type, max, limit }: Pick<JournalFormField, 'tip' | 'type' | 'max' | 'limit'>) {
  const most = type === JournalFieldType.boxes && max ? `最多选 ${max} 项。` : ''
  // Empty parts drop out before joining: tip '选重点' with max 2 on boxes gives '选重点 最多选 2 项。', and
  // without a tip there is no leading space.
  return [tip, most, takesFiles(type) && limit ? `数量限制：至多 ${limit} 个。` : '']
    .filter(Boolean)
    .join(' ')
}

const isPlace = (type: number) => type === JournalFieldType.department || type === JournalFieldType.member
/**
 * These hold lists, so their blank is [] and not ''. Writing maps over the value of a file field
 * and would throw on a string.
 */
const isMany = (type: number) => type === JournalFieldType.boxes || takesFiles(type)

/** What was saved, as the fields of a template hold it; the rest stays as it is in `before`. */
export function readJournalAnswers(
  form: readonly JournalFormField[],
  saved: readonly JournalFormField[] = [],
  before: JournalAnswers = {},
): JournalAnswers {
  return Object.fromEntries(
    form.flatMap((field) => {
      const { key, type } = field
      const found = saved.find((one) => one.key === key)
      const blank = before[key] ?? (isMany(type) ? [] : '')
      if (isPlace(type)) {
        const [place] = found?.values ?? []
        // The id in `values` wins. Without one, the first of a comma list is taken: '12,15' gives
        // 12, while '' becomes 0 and so falls back to the blank.
        const id =
          place?.depart_id ?? place?.staff_id ?? (Number(String(found?.value ?? '').split(',')[0]) || blank)
        // The earlier name is used only when nothing was saved under this key, so it can't end up
        // beside a newly read id.
        const name = place?.depart_name ?? place?.real_name ?? (found ? '' : before[nameOf(key)]) ?? ''
        return [
          [key, id],
          [nameOf(key), name],
        ]
      }
      const value = found && (isMany(type) && !Array.isArray(found.value) ? [] : found.value)
      // A field that was saved as '' replaces what `before` held; only a missing entry or a null
      // value falls back to it.
      return [[key, isEmpty(value) && !found ? blank : (value ?? blank)]]
    }),
  )
}

/** The fields with what was written, as they are stored. */
export const writeJournalAnswers = (
  form: readonly JournalFormField[],
  answers: JournalAnswers,
): JournalFormField[] =>
  form.map((field) => {
    const { key, type } = field
    const value = answers[key] ?? (isMany(type) ? [] : '')
    if (takesFiles(type)) return { ...field, value: (value as StoredFile[]).map(stored), values: [] }
    if (!isPlace(type)) return { ...field, value, values: [] }
    const name = String(answers[nameOf(key)] ?? '')
    const place =
      type === JournalFieldType.department
        ? { depart_id: value as number, depart_name: name }
        : { staff_id: value as number, real_name: name }
    // Department 12 named '研发' becomes value '12' with values [{ depart_id: 12, depart_name: '研发'
    // }]. Reading prefers `values`, which keeps the id as it was instead of its text.
    return { ...field, value: isEmpty(value) ? '' : String(value), values: isEmpty(value) ? [] : [place] }
  })
/**
 * Writes the same name and path under both pairs of keys; `name` falls back to file_name only when
 * it is undefined.
 */
const stored = ({ file_name, name = file_name, path, full_file_path }: StoredFile) => ({
  name,
  path,
  full_file_path,
  file_name: name,
  file_path: path,
})

/** Whether any of the saved fields has a place in this form. */
export const fits = (form: readonly JournalFormField[], saved: readonly JournalFormField[]) =>
  saved.some(({ key }) => form.some((field) => field.key === key))

/** Some of the service's replies hold a form as its text. */
export function formIn(form: JournalFormField[] | string | undefined): JournalFormField[] {
  if (typeof form !== 'string') return form ?? []
  try {
    const read: unknown = JSON.parse(form || '[]')
    return Array.isArray(read) ? (read as JournalFormField[]) : []
  } catch {
    // Text that doesn't parse counts as a form without fields, so callers need no catch of their
    // own.
    return []
  }
}
