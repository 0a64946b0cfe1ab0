import type { Option } from '../form/fields.ts'

/** A part of a formula: another field, an operator or a number. */
export type FormulaToken = string | number | { vModel?: string }

/** A field that a company has designed, as the service sends it. */
export interface CustomFieldDefinition {
  /** Its key, unique in the form; older ones call it `name`. */
  vModel?: string
  name?: string
  label: string
  tag: string
  type?: string
  required?: boolean
  placeholder?: string
  options?: (Option | { label: string; value?: Option['value']; children?: object[] })[]
  /** Between the labels of a path. */
  separator?: string
  /** Of a stretch of time: "yyyy-MM-dd" counts whole days. */
  format?: string
  /** Of a stretch of time: two ends and its length, not just two days. */
  calculationMode?: boolean
  expression?: FormulaToken[]
  linkText?: string
  layout?: string
  rowType?: string
  /** Of a section: the fields of each of its rows. */
  children?: CustomFieldDefinition[]
}

/** A filled-in field as it is stored, under the names on the wire. */
export interface CustomFieldValue {
  name?: string
  vModel?: string
  label?: string
  tag?: string
  type?: string
  value?: unknown
  value1?: unknown
  fileName?: unknown
  cascaderValue?: unknown
  startTime?: string
  endTime?: string
  timeDifference?: string
  sectionValue?: CustomFieldValue[][] | null
  [more: string]: unknown
}

/** What is filled in, by the fields' keys; a section holds a list of such records. */
export type CustomValues = Record<string, unknown>

/** Whether the fields are the whole form or stand below those of a standard one, which decides some of their rules. */
export type CustomFieldPlace = 'template' | 'extra'

export const customFieldKey = ({ vModel, name = '' }: CustomFieldDefinition | CustomFieldValue) =>
  vModel || name
export const isSection = ({ layout, rowType }: CustomFieldDefinition) =>
  layout === 'rowFormItem' && rowType === 'layout'
