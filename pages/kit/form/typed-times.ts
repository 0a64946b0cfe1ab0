import { type Asked, readWritten } from './written.ts'

/** Where days and times are typed. An open calendar has two small fields of its own: for the day, and for its time. */
const OWN = ':is(.el-date-picker__editor-wrap, .el-date-range-picker__time-picker-wrap)'
const PLACES: readonly [asked: Asked, place: string, example: string][] = [
  ['month', '.el-date-editor--month', '2027-01'],
  ['time', `.el-date-editor--time, ${OWN} + *`, '09:30'],
  ['datetime', '.el-date-editor[class*=--datetime]', '2027-01-31 09:30'],
  ['date', `.el-date-editor, ${OWN}`, '2027-01-31'],
]

/** What couldn't be read, and where that is said. */
const unread = new Map<HTMLInputElement, { text: string; said: Element }>()
const isUnread = (field: HTMLInputElement) => field.isConnected && unread.get(field)?.text === field.value
/** Whether something was typed there that isn't a day or a time. */
export const hasUnread = (place: Element) =>
  [...unread.keys()].some((field) => place.contains(field) && isUnread(field))

/** It is said for as long as it stands there. */
function forget() {
  for (const [field, { said }] of unread)
    if (!isUnread(field)) {
      said.remove()
      unread.delete(field)
    }
}
function refuse(field: HTMLInputElement, text: string, example: string) {
  const said = document.createElement('div')
  said.className = 'el-form-item__error unread'
  said.role = 'alert'
  said.textContent = `无法识别，可写成${example}`
  // The calendar empties the field first.
  setTimeout(() => {
    field.value = text
    field.closest('.el-date-editor')?.append(said)
    unread.set(field, { text, said })
  })
}

/**
 * Days and times are read as people write them once they have finished: with Enter, or by going on. The calendar, which
 * knows only its own way, gets what was meant. Until then nothing changes under the cursor.
 */
export function readTypedTimes() {
  let typed: EventTarget | null = null
  document.addEventListener('input', ({ target }) => (typed = target), true)
  function read(event: Event) {
    const field = event.target as HTMLInputElement
    const [asked, , example] = PLACES.find(([, place]) => field.closest(place)) ?? []
    const text = field.value
    // Its calendar would empty it once more.
    if (event.type === 'change' && isUnread(field)) event.stopImmediatePropagation()
    if (typed !== field || !asked || !text) return
    const meant = readWritten(text, asked)
    field.value = meant ?? ''
    field.dispatchEvent(new Event('input', { bubbles: true }))
    typed = null
    if (meant === undefined) refuse(field, text, example!)
  }
  for (const type of ['change', 'blur']) document.addEventListener(type, read, true)
  document.addEventListener(
    'keydown',
    (event) => event.key === 'Enter' && !event.isComposing && read(event),
    true,
  )
  for (const type of ['input', 'click']) document.addEventListener(type, () => setTimeout(forget), true)
}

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
