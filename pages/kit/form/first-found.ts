const canTake = (option: Element | null) => option?.matches(':not(.is-disabled)') && option.checkVisibility()

/** Who types in a list of choices and presses Enter means the first that was found, unless he has marked another. */
export const takeFirstFound = () =>
  document.addEventListener(
    'keydown',
    (event) => {
      const field = event.target as HTMLInputElement
      if (event.key !== 'Enter' || event.isComposing || !field.value) return
      if (!field.matches('.el-select input[aria-expanded=true]')) return
      const named = (attribute: string) => document.getElementById(field.getAttribute(attribute) ?? '')
      if (canTake(named('aria-activedescendant'))) return
      const options = [...named('aria-controls')!.querySelectorAll<HTMLElement>('[role=option]')]
      options.find(canTake)?.click()
      event.preventDefault()
      event.stopPropagation()
    },
    true,
  )
