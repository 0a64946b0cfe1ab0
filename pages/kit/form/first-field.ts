const FIELD = ':is(input:not([type=file], [type=hidden]), textarea, [contenteditable=true]):not(:disabled)'

/** Where somebody finds the cursor, and has neither written nor left yet. */
let given: Element | undefined
/** He who goes on from there to another field hasn't left out anything. */
export const isAsGiven = () => given !== undefined

/** Large controls arrive only when a form first has one. */
const LOADING_MS = 2000
const isLoading = (form: Element) => form.querySelector('.el-form-item__content')?.childElementCount === 0

/**
 * Who opens a form wants to write: the cursor goes into its first field, unless he already writes elsewhere.
 * A dialog around it takes the focus for a moment.
 */
export const beginWriting = (form: Element, until = performance.now() + LOADING_MS) =>
  setTimeout(() => {
    if (document.activeElement?.matches(FIELD)) return
    if (isLoading(form) && performance.now() < until) return void beginWriting(form, until)
    const field = firstField(form)
    field?.focus({ preventScroll: true })
    given = field
    field?.addEventListener('input', () => (given = undefined), { once: true })
    // Whoever checks it as it is left still has to know.
    field?.addEventListener('blur', () => setTimeout(() => (given = undefined)), { once: true })
  })
function firstField(place: Element) {
  const field = [...place.querySelectorAll<HTMLElement>(FIELD)].find((one) => one.checkVisibility())
  // A list of times opens as soon as the cursor is there, so that waits for the person.
  return field?.closest('.el-date-editor--time') ? undefined : field
}

/** Of several answers the keyboard stops at the one that is chosen, or at the first. */
const OTHER_ANSWER = ':is(.el-radio-group:has(:checked), .el-radio-group > * ~ *) [type=radio]:not(:checked)'

/** The next Enter would turn it. */
const SWITCH = '[role=switch]'

/** Who has written in one field goes on to the next, also from one part of what he fills in to another. */
export function goOn(form: Element) {
  const fields = [...form.parentElement!.querySelectorAll<HTMLElement>(`.el-form ${FIELD}`)].filter(
    (one) => one.checkVisibility() && !one.matches(`${SWITCH}, ${OTHER_ANSWER}`),
  )
  const next = fields[fields.indexOf(document.activeElement as HTMLElement) + 1]
  next?.focus()
  // The next key would take the place of a longer text.
  if (next instanceof HTMLInputElement) next.select()
}

/** Does so in every dialog and drawer. Those of the component kit tell when they have the keyboard. */
export const beginInDialogs = () =>
  document.addEventListener(
    'focus-trap.focus-after-trapped',
    ({ target }) => (target as Element).matches('.el-dialog, .el-drawer') && beginWriting(target as Element),
    true,
  )
