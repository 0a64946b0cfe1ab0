/** Only what is typed changes an amount: neither arrows nor the wheel, with which people go on and scroll. */
export const amountKeys = {
  onKeydownCapture(event: KeyboardEvent) {
    if (!['ArrowUp', 'ArrowDown'].includes(event.key)) return
    event.preventDefault()
    event.stopPropagation()
  },
  onWheelCapture: (event: Event) => event.stopPropagation(),
  /** A Chinese keyboard writes the point in its own way, which a field for numbers would drop. */
  onBeforeinputCapture(event: InputEvent) {
    if (!event.data?.includes('。')) return
    event.preventDefault()
    document.execCommand('insertText', false, event.data.replaceAll('。', '.'))
  },
}
