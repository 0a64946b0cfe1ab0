import { type Member, readInput, refuse } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import { refuseChoice } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { json, must, orNum, orText } from '../../input.ts'
import {
  array,
  type InferOutput,
  is,
  looseObject,
  number,
  object,
  optional,
  pipe,
  string,
  transform,
  union,
  unknown,
} from 'valibot'

/** The parts of an employee's file to which a company adds fields of its own. */
export type FilePart =
  'post' | 'base' | 'contact' | 'work' | 'education' | 'family' | 'training' | 'card' | 'social'

/** Lists of which each line has its own answers. */
const LISTS: readonly string[] = ['education', 'work', 'family', 'training'] satisfies FilePart[]

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

const FIRST: [part: FilePart, name: string, kind: string, options?: string[]][] = [
  ['post', '工位号', 'input'],
  ['base', '工服尺码', 'select', ['S', 'M', 'L', 'XL', 'XXL']],
  ['contact', '通勤方式', 'checkbox', ['地铁', '公交', '自驾', '骑行', '步行']],
]

const answer = looseObject({
  k: union([number(), string()]),
  /** The part that its field belongs to. */
  l: optional(string()),
  v: optional(union([string(), number(), array(string())])),
})
type Answer = InferOutput<typeof answer>

/** Fields that a company added to its employees' files; clients know their properties by single letters. */
export function openCustomFields(house: House) {
  const fields = records(house, 'custom_fields', {
    id: 'k',
    fields: {
      /** Part of the file, name, kind of control, invitation, and what there is to choose. */
      l: must('请选择所属模块'),
      n: must('请输入字段名称'),
      t: must('请选择字段类型'),
      p: orText(),
      i: pipe(
        optional(unknown(), ''),
        transform((choices) => choices || []),
        json(array(string())),
      ),
      /** Whether it is shown, and whether those who register have to fill it in. */
      h: orNum(1),
      r: orNum(),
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
              { l, n, t, i, h: 1, r: 0, p: `${t === 'input' ? '请输入' : '请选择'}${n}` },
            ),
          ),
        ),
  ])

  const all = (me: Reader) =>
    fields
      .all(me)
      .toReversed()
      .map(({ k, l, n, t, p, h, r, i }) => ({
        ...{ f: 'custom', k, l, n, t, p, h, r, i, m: '' },
        v: t === 'checkbox' ? [] : '',
      }))

  /** Those that each employee answers once. */
  const ofPeople = (me: Reader) => all(me).filter(({ l }) => !LISTS.includes(l))

  /** The fields as they are to be from now on, in their order; those without a number are new. */
  function save(me: Member, list: object[]) {
    const wanted = list.map((one) => readInput(object({ k: orNum(), ...fields.fields }), one))
    for (const { k } of fields.all(me)) if (!wanted.some((one) => one.k === k)) fields.remove(me, { k: [k] })
    for (const one of wanted) {
      if (one.t !== 'input' && !one.i.length) refuse('请添加设置项')
      const field = { ...one, r: one.h && one.r }
      if (one.k) fields.change(me, field)
      else fields.add(me, field)
    }
  }

  return {
    all,
    ofPeople,
    save,
    /** As forms get them, with others that they show alike: a list for each part of the file. */
    byPart<F extends { l: string }>(me: Member, others: F[] = []) {
      const parts: Record<string, (ReturnType<typeof all>[0] | F)[]> = {}
      for (const field of [...others, ...all(me)]) (parts[field.l] ??= []).push(field)
      return parts
    },
    /** Forms send the answers of all parts, but change those of their own alone. */
    ofPart: (given: string, part: FilePart) =>
      // The others that look like them have their own place in the record.
      JSON.stringify(answersIn(given).filter(({ k, l }) => l === part && Number(k))),
    /** An answer as workbooks have it, the other way round. */
    read(field: ReturnType<typeof all>[0], text: string): Answer {
      const chosen = field.t === 'checkbox' ? text.split('、') : [text]
      const unknown = field.t !== 'input' && chosen.find((one) => !field.i.includes(one))
      if (unknown) refuseChoice(field.n, unknown, field.i)
      return { ...field, v: field.t === 'checkbox' ? chosen : text }
    },
    /** As lists and workbooks have them, with an employee's answers in words. */
    columns: (me: Reader) =>
      ofPeople(me).map(({ k, n, t }) => ({
        field: `custom_${k}`,
        title: n,
        type: t,
        value: ({ custom }: { custom: string }) =>
          [answersIn(custom).find((one) => Number(one.k) === k)?.v ?? ''].flat().join('、'),
      })),
  }
}
export type CustomFields = ReturnType<typeof openCustomFields>

/** Answers to the company's fields as files keep them; none where they can't be read. */
export function answersIn(custom: string): Answer[] {
  try {
    const answers: unknown = JSON.parse(custom || '[]')
    return Array.isArray(answers) ? answers.filter((one) => is(answer, one)) : []
  } catch {
    return []
  }
}

/** Each answer takes the place of the one that was given before; whatever else was answered stays. */
export function answersWith(stored: string, given: string): string {
  const told = new Map(answersIn(given).map((one) => [String(one.k), one]))
  if (!told.size) return stored
  const known = answersIn(stored).filter(({ k }) => !told.has(String(k)))
  return JSON.stringify([...known, ...told.values()])
}

/** Those that were changed in a form, as far as it tells what it `began` with. */
export function answersChanged(given: string, began: { custom?: unknown } = {}) {
  if (typeof began.custom !== 'string') return given
  const before: Record<string, unknown> = ownAnswers(began.custom)
  const isOther = ({ k, v = '' }: Answer) => String(v) !== String(before[`custom_${k}`] ?? '')
  return JSON.stringify(answersIn(given).filter(isOther))
}

/** Those that say something. */
export const answersFilled = (custom: string) =>
  JSON.stringify(answersIn(custom).filter(({ v = '' }) => [v].flat().join('')))

/** As forms ask for them, each by a name of its own. */
export const ownAnswers = (custom: string) =>
  Object.fromEntries(answersIn(custom).map(({ k, v }) => [`custom_${k}`, v]))
