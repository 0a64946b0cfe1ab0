import { defineAsyncComponent } from 'vue'
import { type Field, findOption, own } from './fields.ts'
import { colleagues, companyDepartments } from './sources.ts'

/** Ids as records keep them: joined by commas. */
export const idsOf = (text: unknown) =>
  String(text || '')
    .split(',')
    .map(Number)
    .filter(Boolean)

/** Who is meant, by name: people first, then whole departments. */
export function audienceText(staff: unknown, departs: unknown): string {
  const lists = [
    [colleagues(), idsOf(staff)],
    [companyDepartments(), idsOf(departs)],
  ] as const
  // Until its list is there, nobody is unknown yet.
  return lists
    .flatMap(([list, ids]) => (list.length ? ids.map((id) => findOption(list, id)?.label ?? '未知') : []))
    .join('、')
}

const control = own(defineAsyncComponent(() => import('./controls/AudienceInput.vue')))

/**
 * People and whole departments, picked together and kept as the texts of two fields.
 *
 *     audience('staff_ids', 'depart_ids', '发送范围', { required: true })
 */
export function audience<R>(
  staff: keyof R & string,
  departs: keyof R & string,
  label: string,
  more: Omit<Partial<Field<R>>, 'key' | 'label' | 'kind'> = {},
): Field<R> {
  return control<R>(staff, label, {
    ...more,
    departs,
    show: (record) => audienceText(record[staff], record[departs]),
  })
}
