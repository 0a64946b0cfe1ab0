/** What a company calls the fields of a form, by key; most names stand in `items`. */
export type FieldNaming = { items?: Readonly<Record<string, string>> } & {
  readonly [field: string]: string | Readonly<Record<string, string>> | undefined
}

/** All names that a company has changed, as `FieldForm` and `FieldView` take them. */
export function companyLabels(naming: FieldNaming | null | undefined): Readonly<Record<string, string>> {
  const { items, ...own } = naming ?? {}
  const given = Object.entries({ ...own, ...items })
  return Object.fromEntries(given.filter((one): one is [string, string] => typeof one[1] === 'string'))
}

/** The company's name for a field, or the field's own. */
export const labelOf = (naming: FieldNaming | null | undefined, field: string, own: string) =>
  companyLabels(naming)[field] || own
