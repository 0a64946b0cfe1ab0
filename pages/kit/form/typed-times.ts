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

/** A list of times takes it for a choice when it scrolls to where it begins. Only somebody's own hand makes one. */
function chooseByHand() {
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
}

/** As it opens, a list also marks the hours in its field, and what is typed next would take their place. */
function markNothing({ target }: Event) {
  const field = target as HTMLInputElement
  if (!field.closest(CLOSED)) return
  const { setSelectionRange } = HTMLInputElement.prototype
  // Until it has tried to, only the cursor moves.
  field.setSelectionRange = (from, to) =>
    from === to
      ? setSelectionRange.call(field, from, to)
      : void Reflect.deleteProperty(field, 'setSelectionRange')
}

/** Whoever writes over a time goes on while its list opens. */
export function writeOverTimes() {
  chooseByHand()
  document.addEventListener('input', markNothing, true)
}
