/** Where a date or a time was typed that its calendar may not have taken yet. */
let typed: EventTarget | null = null

const dateIn = (target: EventTarget | null) =>
  (target as Element).closest<HTMLInputElement>('.el-date-editor input:not([readonly])')
const OPEN = '[aria-expanded=true]'
const isOpen = (field: Element) => field.closest('.el-date-editor')!.matches(`${OPEN}, :has(${OPEN})`)

/**
 * Enter in a field for a date answers the form, as it does in the fields beside it, and takes what was typed along. What is
 * marked in an open calendar is taken only, and the arrow down opens one.
 */
export function answerFromDates() {
  document.addEventListener('input', ({ target }) => (typed = dateIn(target)), true)
  document.addEventListener(
    'keydown',
    (event) => {
      const field = event.key === 'Enter' && event.isTrusted && !event.isComposing && dateIn(event.target)
      if (!field || !field.form) return
      if (typed === field) answerWith(field, event)
      // The form gets it from the browser, and the calendar stays closed.
      else if (!isOpen(field)) event.stopPropagation()
    },
    true,
  )
}

function answerWith(field: HTMLInputElement, event: KeyboardEvent) {
  typed = null
  event.preventDefault()
  event.stopPropagation()
  // A calendar opens with the first one, and takes with the next what was typed; one that can't read it stays open.
  const press = () => field.dispatchEvent(new KeyboardEvent(event.type, event))
  if (!isOpen(field)) press()
  press()
  setTimeout(() => isOpen(field) || field.form?.requestSubmit())
}
