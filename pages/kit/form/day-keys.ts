import { nextTick, useId } from 'vue'

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }

async function stepIn(calendar: Element, event: KeyboardEvent) {
  const step = STEPS[event.key]
  if (!step) return
  event.preventDefault()
  event.stopPropagation()
  const days = () => [...calendar.querySelectorAll<HTMLElement>('td.available')]
  const at = days().indexOf(event.target as HTMLElement)
  let next = at < 0 ? 0 : at + step
  if (!days()[next]) {
    calendar.querySelector<HTMLElement>(step < 0 ? '.arrow-left' : '.arrow-right')!.click()
    await nextTick()
    next = step < 0 ? days().length - 1 : 0
  }
  days()[next]?.focus()
}

/**
 * For a calendar in which several days are chosen: arrows lead from the field into it, from day to day, and into the months
 * beside it; Enter chooses.
 */
export function useDayKeys() {
  const popperClass = `days-${useId()}`
  const calendar = () => document.querySelector(`.${popperClass}`)
  const step = (event: Event) => void stepIn(calendar()!, event as KeyboardEvent)
  return {
    popperClass,
    onKeydown(event: Event) {
      if (!calendar()?.checkVisibility()) return
      calendar()!.addEventListener('keydown', step, true)
      step(event)
    },
  }
}
