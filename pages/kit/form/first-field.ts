const FIELD = ':is(input:not([type=file], [type=hidden]), textarea, [contenteditable=true]):not(:disabled)'

/**
 * Who opens a form wants to write: the cursor goes into its first field, unless he already writes elsewhere.
 * A dialog around it takes the focus for a moment.
 */
export const beginWriting = (form: Element) =>
  setTimeout(() => {
    if (!document.activeElement?.matches(FIELD)) firstField(form)?.focus({ preventScroll: true })
  })
const firstField = (place: Element) =>
  [...place.querySelectorAll<HTMLElement>(FIELD)].find((field) => field.checkVisibility())

/** Does so in every dialog and drawer. Those of the component kit tell when they have the keyboard. */
export const beginInDialogs = () =>
  document.addEventListener(
    'focus-trap.focus-after-trapped',
    ({ target }) => (target as Element).matches('.el-dialog, .el-drawer') && beginWriting(target as Element),
    true,
  )
