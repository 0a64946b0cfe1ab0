import { type Asked, readWritten } from './written.ts'

/** Where days and times are typed. An open calendar has two small fields of its own: for the day, and for its time. */
const OWN = ':is(.el-date-picker__editor-wrap, .el-date-range-picker__time-picker-wrap)'
const PLACES: readonly [asked: Asked, place: string, example: string][] = [
  ['month', '.el-date-editor--month', '2027-01'],
  ['time', `.el-date-editor--time, ${OWN} + *`, '09:30'],
  ['datetime', '.el-date-editor[class*=--datetime]', '2027-01-31 09:30'],
  ['date', `.el-date-editor, ${OWN}`, '2027-01-31'],
]

const EDITOR = '.el-date-editor'
const OPEN = '[aria-expanded=true]'
const editorOf = (field: Element) => field.closest(`${EDITOR}, .el-input`)!

/**
 * Whether days and times are all that was typed there for one, but for what was switched off since; else the first that
 * isn't is brought into view.
 */
export function isAllRead(place: Element) {
  const unread = place.querySelector(`${EDITOR}:not(.is-disabled) > .unread-day`)
  unread?.scrollIntoView({ block: 'center', behavior: 'smooth' })
  return !unread
}

const { get, set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!
/** What the calendar has to show in fields that keep what was typed. */
const behind = new WeakMap<HTMLInputElement, string>()
/** What was typed stays until the calendar has something else to show there, or somebody writes. */
function keep(field: HTMLInputElement, text: string) {
  const shown = field.value
  behind.set(field, shown)
  Object.defineProperty(field, 'value', {
    configurable: true,
    get,
    set: (given: string) => given === shown || show(field, given),
  })
  set!.call(field, text)
}
function release(field: HTMLInputElement) {
  if (!behind.delete(field)) return
  Reflect.deleteProperty(field, 'value')
  editorOf(field).querySelector('.unread-day')?.remove()
}
function show(field: HTMLInputElement, text: string) {
  release(field)
  field.value = text
}
/** The fields there show again what counts: who begins anew doesn't put it right first. */
export function dropUnread(place: ParentNode) {
  for (const field of place.querySelectorAll('input')) if (behind.has(field)) show(field, behind.get(field)!)
}

function refuse(field: Element, example: string) {
  const said = document.createElement('div')
  said.className = 'unread-day'
  said.role = 'alert'
  said.textContent = `无法识别，可写成${example}`
  editorOf(field).querySelector('.unread-day')?.remove()
  editorOf(field).append(said)
}

/** Whoever chooses in a calendar has put right what was typed, also where that was chosen before. */
function chooseInstead({ target }: Event) {
  if (!(target as Element).closest('.el-popper :is(td, li, [class*=footer])')) return
  const places = document.querySelectorAll(`${EDITOR}:is(${OPEN}, :has(${OPEN})), .el-picker-panel`)
  setTimeout(() => places.forEach(dropUnread))
}

/**
 * Days and times are read as people write them once they have finished: with Enter, or by going on. The calendar, which
 * knows only its own way, gets what was meant. Until then nothing changes under the cursor.
 */
export function readTypedTimes() {
  /** His hand is in a calendar or a list of times, or on its way there. */
  let isChoosing = false
  /** What he had typed there before is read once he leaves it without a choice. */
  let waiting: HTMLInputElement | undefined
  let typed: { field?: HTMLInputElement; text?: string } = {}
  /** What is about to stand there again. */
  const unread = new Map<HTMLInputElement, string>()
  function write({ target }: Event) {
    const field = target as HTMLInputElement
    typed = { field, text: field.value }
    unread.delete(field)
    release(field)
  }
  function read(event: Event) {
    const field = event.target as HTMLInputElement
    // Its calendar would read it in its own way.
    if (event.type === 'change' && behind.has(field)) event.stopImmediatePropagation()
    const [asked, , example] = PLACES.find(([, place]) => field.closest(place)) ?? []
    // With Escape, what was there before comes back.
    if (typed.field !== field || typed.text !== field.value || !asked) return
    // Both ends of a stretch count, or none.
    const fields = [...editorOf(field).querySelectorAll('input')]
    const texts = fields.map((one) => unread.get(one) ?? one.value)
    const meant = texts.map((text) => text && readWritten(text, asked))
    const isRead = !meant.includes(undefined)
    // Who has left something out chooses it from what is shown there. That stays, and so does what he aims at.
    if (isChoosing && (!isRead || /[:：]$/.test(field.value))) {
      if (event.type === 'change') event.stopImmediatePropagation()
      waiting = field
      return
    }
    fields.forEach((one, at) => {
      show(one, isRead ? meant[at]! : '')
      one.dispatchEvent(new Event('input', { bubbles: true }))
    })
    typed = {}
    if (isRead) return
    refuse(field, example!)
    fields.forEach((one, at) => unread.set(one, texts[at]!))
    // The calendar empties them first.
    setTimeout(() => {
      for (const [one, text] of unread) keep(one, text)
      // Who has gone on to the other end writes over it.
      ;[...unread.keys()].find((one) => one !== field && one.matches(':focus'))?.select()
      unread.clear()
    })
  }
  document.addEventListener('keydown', ({ key }) => (isChoosing = key === 'ArrowDown'), true)
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      const panel = (target as Element).closest('.el-picker-panel, .el-time-panel')
      isChoosing = Boolean(panel) && !(target as Element).closest('[class*=footer]')
      if (isChoosing || !waiting) return
      if (waiting !== target) waiting.dispatchEvent(new Event('change', { bubbles: true }))
      waiting = undefined
    },
    true,
  )
  document.addEventListener('input', write, true)
  for (const type of ['change', 'blur']) document.addEventListener(type, read, true)
  document.addEventListener(
    'keydown',
    (event) => event.key === 'Enter' && !event.isComposing && read(event),
    true,
  )
  document.addEventListener('click', chooseInstead, true)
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
