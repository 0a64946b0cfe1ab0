/** A form that marks what is wrong in it, and brings the first fault into view. */
export interface Checked {
  validate(): Promise<boolean>
}

/**
 * Whether nothing is wrong in any part of a form. All faults are marked, and the first of them stays in view.
 *
 *     const parts = useTemplateRef<Checked[]>('parts')
 *     if (await validateAll(parts.value)) …
 */
export async function validateAll(parts: readonly (Checked | null)[] | null): Promise<boolean> {
  let isRight = true
  for (const part of parts?.toReversed() ?? []) isRight = (await part?.validate()) !== false && isRight
  return isRight
}
