const CONTROL = ':is(a, button, input, [tabindex]):not(:disabled)'
const controlsOf = (row: Element) => [row, ...row.querySelectorAll(CONTROL)] as HTMLElement[]

/** The row in which the keyboard is, with its place among the others and that of the control in it. */
interface Held {
  row: Element
  around: Element[]
  at: number
  control: number
}
let held: Held | undefined

function hold({ target }: FocusEvent) {
  const control = target as HTMLElement
  const row = control.matches(':focus-visible') ? control.closest('li, [role=row]') : null
  held = row
    ? {
        row,
        around: ancestorsOf(row),
        at: [...row.parentElement!.children].indexOf(row),
        control: controlsOf(row).indexOf(control),
      }
    : undefined
}
function ancestorsOf(element: Element): Element[] {
  const { parentElement } = element
  return parentElement ? [parentElement, ...ancestorsOf(parentElement)] : []
}

function goOn() {
  if (!held || held.row.isConnected) return
  const { around, at, control } = held
  held = undefined
  if (document.activeElement !== document.body) return
  const [place] = around
  const next = place!.isConnected && (place!.children[at] ?? place!.lastElementChild)
  const controls = next ? controlsOf(next) : []
  const list = around.find((one) => one.isConnected && (one as HTMLElement).tabIndex === 0)
  ;(controls[control] ?? controls.at(-1) ?? (list as HTMLElement | undefined))?.focus()
}

/** Who deals with the rows of a list by keyboard goes on with the next one when one is gone, at the same button. */
export function goOnInLists() {
  document.addEventListener('focusin', hold)
  new MutationObserver(goOn).observe(document.body, { childList: true, subtree: true })
}
