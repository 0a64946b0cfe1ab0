const canTake = (option: Element | null) => option?.matches(':not(.is-disabled)') && option.checkVisibility()

/** Of places within each other, only one that stands alone is meant; among several, the keyboard goes on in their list. */
function takePlace(event: KeyboardEvent) {
  const found = [...document.querySelectorAll<HTMLElement>('.el-cascader__suggestion-item')].filter(canTake)
  if (!found.length) return
  if (found.length === 1) found[0]!.click()
  else found[0]!.focus()
  event.preventDefault()
  event.stopPropagation()
}

/** Who types in a list of choices and presses Enter means the first that was found, unless he has marked another. */
export const takeFirstFound = () =>
  document.addEventListener(
    'keydown',
    (event) => {
      const field = event.target as HTMLInputElement
      if (event.key !== 'Enter' || event.isComposing) return
      // A list of places closes with the key, which would go on to the form.
      if (field.closest('.el-cascader__dropdown')) event.preventDefault()
      if (!field.value) return
      if (field.matches('.el-cascader input')) return takePlace(event)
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
