import type { Member } from '../frame.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { json, must, orNum, orText } from '../input.ts'
import { array, optional, string } from 'valibot'

/** The parts of an employee's file to which a company adds fields of its own. */
export type Part =
  'post' | 'base' | 'contact' | 'work' | 'education' | 'family' | 'training' | 'card' | 'social'

const FIRST: [part: Part, name: string, kind: string, options?: string[]][] = [
  ['post', '工位号', 'input'],
  ['base', '工服尺码', 'select', ['S', 'M', 'L', 'XL', 'XXL']],
  ['contact', '通勤方式', 'checkbox', ['地铁', '公交', '自驾', '骑行', '步行']],
]

interface Answer {
  k: number | string
  v?: string | string[]
}

/** Fields that a company added to its employees' files; clients know their properties by single letters. */
export function openCustomFields(house: House) {
  const fields = records(house, 'custom_fields', {
    id: 'k',
    fields: {
      /** Part of the file, name, kind of control, invitation, whether it is shown, and what there is to choose. */
      l: must('请选择所属模块'),
      n: must('请输入字段名称'),
      t: must('请选择字段类型'),
      p: orText(),
      h: orNum(1),
      i: optional(json(array(string())), []),
    },
  })
  house.service.steps('custom fields', [
    () =>
      house.people
        .companies()
        .forEach(({ customer_id }) =>
          FIRST.forEach(([l, n, t, i = []]) =>
            fields.add(
              { customer_id, staff_id: 0 },
              { l, n, t, i, h: 1, p: `${t === 'input' ? '请输入' : '请选择'}${n}` },
            ),
          ),
        ),
  ])

  const all = (me: Pick<Member, 'staff_id' | 'customer_id'>) =>
    fields
      .all(me)
      .toReversed()
      .map(({ k, l, n, t, p, h, i }) => ({ k, l, n, t, p, h, i, v: t === 'checkbox' ? [] : '' }))
  return {
    all,
    /** As forms get them: a list for each part of the file. */
    byPart(me: Member) {
      const parts: Record<string, ReturnType<typeof all>> = {}
      for (const field of all(me)) (parts[field.l] ??= []).push(field)
      return parts
    },
    /** An employee's answer in words. */
    answer(custom: string, k: number): string {
      try {
        const answers = JSON.parse(custom || '[]') as Answer[]
        return [answers.find((one) => Number(one.k) === k)?.v ?? ''].flat().join('、')
      } catch {
        return ''
      }
    },
  }
}
export type CustomFields = ReturnType<typeof openCustomFields>
