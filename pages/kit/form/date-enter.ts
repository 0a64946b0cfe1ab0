/** Where a date or a time was typed that its calendar may not have taken yet. */
let typed: EventTarget | null = null

const editorOf = (field: Element) => field.closest('.el-date-editor')!
const OPEN = '[aria-expanded=true]'
const isOpen = (field: Element) => editorOf(field).matches(`${OPEN}, :has(${OPEN})`)

const isEmptied = (editor: Element) => [...editor.querySelectorAll('input')].every(({ value }) => !value)

const ALSO_THERE = '[type=submit], output'
/** A search, or a question for nothing but this date. What is done to people, or goes out to them, is sent by its button. */
const isAllThereIs = ({ form }: HTMLInputElement, editor: Element) =>
  form !== null &&
  (form.matches('[role=search]') ||
    [...form.elements].every((one) => one.matches(ALSO_THERE) || editor.contains(one)))

/** Who types a period doesn't open its calendar, which takes and tells only what was typed once it is open. */
function takeClosed(field: HTMLInputElement, event: KeyboardEvent) {
  event.preventDefault()
  event.stopPropagation()
  if (isEmptied(editorOf(field))) {
    // That is only taken when the keyboard leaves it.
    field.blur()
    return field.focus()
  }
  const press = () => field.dispatchEvent(new KeyboardEvent(event.type, event))
  press()
  setTimeout(press)
}

/**
 * Enter in a field for a date takes what was typed or is marked there, and else opens the calendar. Only where that is all
 * there is to say, it also sends the form, as in a line of text.
 */
export function takeDates() {
  // What is read there is written once more, by nobody's hand.
  document.addEventListener('input', ({ target, isTrusted }) => isTrusted && (typed = target), true)
  document.addEventListener('focusout', () => (typed = null), true)
  document.addEventListener(
    'keydown',
    (event) => {
      const field = event.target as HTMLInputElement
      if (event.key !== 'Enter' || !event.isTrusted || event.isComposing) return
      if (!field.matches('.el-date-editor input:not([readonly])')) return
      const wasTyped = typed === field
      typed = null
      if (wasTyped && !isOpen(field)) takeClosed(field, event)
      if (!isAllThereIs(field, editorOf(field))) return
      const text = field.value
      // What can't be read leaves the calendar open, and what was read otherwise is looked at first.
      if (wasTyped) setTimeout(() => isOpen(field) || field.value !== text || field.form!.requestSubmit())
      // The form gets it from the browser.
      else if (!isOpen(field)) event.stopPropagation()
    },
    true,
  )
}
