/** Four digits, before what stood there already, by the kind of field: a time may follow its day. */
const DIGITS = {
  time: /^(\d\d)(\d\d)(:\d\d)?$/,
  datetime: /( \d\d)(\d\d)(:\d\d)?$/,
}

/** In every field for a time of the day, 0930 is as good as 09:30. */
export const readTypedTimes = () =>
  document.addEventListener(
    'input',
    ({ target }) => {
      const field = target as HTMLInputElement
      for (const [kind, digits] of Object.entries(DIGITS))
        if (field.closest(`.el-date-editor--${kind}`)) field.value = field.value.replace(digits, '$1:$2')
    },
    true,
  )

/** Not one beside a calendar, which begins with the present time in this way. */
const LIST = '.el-time-spinner:not(.el-date-picker *)'
const listAround = (target: EventTarget | null) => (target as Element).closest?.(LIST)
const CLOSED = '.el-date-editor--time:not([aria-expanded=true], :has([aria-expanded=true]))'

/**
 * A list of times that opens while somebody writes scrolls to where it begins and marks the hours in his field. The first it
 * takes for a choice, which only his own hand makes; with the second, what he types next would replace what he has typed.
 */
export function writeOverTimes() {
  const handled = new WeakSet<Element>()
  for (const by of ['wheel', 'pointerdown'])
    document.addEventListener(
      by,
      ({ target }) => {
        const list = listAround(target)
        if (list) handled.add(list)
      },
      { capture: true, passive: true },
    )
  document.addEventListener(
    'scroll',
    (event) => {
      const list = listAround(event.target)
      if (list && !handled.has(list)) event.stopPropagation()
    },
    true,
  )

  document.addEventListener(
    'input',
    ({ target }) => {
      const field = target as HTMLInputElement
      if (!field.closest(CLOSED)) return
      const { setSelectionRange } = HTMLInputElement.prototype
      // Until the list has tried to mark something, only the cursor moves.
      field.setSelectionRange = (from, to) =>
        from === to
          ? setSelectionRange.call(field, from, to)
          : void Reflect.deleteProperty(field, 'setSelectionRange')
    },
    true,
  )
}
