import { type GenericSchema, optional } from 'valibot'
import { answersIn, type FilePart } from '../registration/custom-fields.ts'
import { fieldCell } from './employee-columns.ts'
import { choicesOf, type FurtherField, furtherFields } from './employee-fields.ts'
import type { Employee, EmployeeChanges } from './employees.ts'

type Name = keyof typeof furtherFields
const all = Object.entries(furtherFields as Record<string, FurtherField>) as [Name, FurtherField][]

/** Those that candidates are asked for. */
export const askedFields = all.filter(([, { byDepartment }]) => !byDepartment)

/** Those of a part of the file, as calls carry them; what a call leaves out stays as it is. */
export const furtherOf = (part: FilePart, fields = all) =>
  Object.fromEntries(
    fields.flatMap(([name, one]) => (one.part === part ? [[name, optional(one.schema)]] : [])),
  ) as Record<never, GenericSchema>

/**
 * What somebody's record says in the further fields, as pages get the fields that a company has added: with the name of
 * the field for its number. So they need to know none of them.
 */
export const furtherEntries = (record: object, fields = all) =>
  fields.map(([k, { part, title, form }]) => {
    const choices = choicesOf(form)
    const t = choices ? 'select' : form === 'date' ? 'date' : 'input'
    return {
      ...{ f: 'custom', k, l: part, n: title, t, h: 1, r: 0, m: '' },
      p: `${t === 'input' ? '请输入' : '请选择'}${title}`,
      i: choices?.map(([, choice]) => choice) ?? [],
      v: String(fieldCell(k).value(record as Employee)),
    }
  })

/** What a form of a part says in them, among its answers to the company's own fields. */
export const furtherIn = (custom: string, part: FilePart): EmployeeChanges =>
  Object.assign(
    {},
    ...answersIn(custom).map(({ k, l, v }) =>
      l === part && k in furtherFields ? fieldCell(k as Name).read!([v ?? ''].flat().join()) : {},
    ),
  ) as EmployeeChanges
