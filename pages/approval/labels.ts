/** What a company calls the fields of a form, by key; `items` holds the names of repeated rows. */
export type FieldNaming = { items?: Readonly<Record<string, string>> } & {
  readonly [field: string]: string | Readonly<Record<string, string>> | undefined
}

/** The company's name for a field, or the field's own. */
export function labelOf(naming: FieldNaming | null | undefined, field: string, own: string) {
  const given = naming?.[field]
  return typeof given === 'string' && given ? given : own
}

/** All names at once, as `FieldForm` and `FieldView` take them. */
export const namesOf = (naming: FieldNaming | null | undefined) =>
  Object.fromEntries(
    Object.entries(naming ?? {}).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )
