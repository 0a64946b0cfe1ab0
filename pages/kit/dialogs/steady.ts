const CENTRED = '.el-dialog.is-align-center'
/** Between a dialog and the edges of the window. */
const ROOM = 16

/**
 * A dialog in the middle of the window moves as it grows, and its buttons would slip from under the mouse. Once somebody
 * has pressed in it, it stays where it is, and moves up only for what wouldn't fit into the window.
 */
export const steadyDialogs = () =>
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      const dialog = (target as Element).closest<HTMLElement>(CENTRED)
      if (dialog && !dialog.style.marginTop) hold(dialog)
    },
    true,
  )

function hold(dialog: HTMLElement) {
  const top = dialog.offsetTop
  const sized = new ResizeObserver(() => {
    const { offsetHeight, offsetParent } = dialog
    if (offsetHeight) {
      const highest = offsetParent!.clientHeight - offsetHeight - ROOM
      dialog.style.marginTop = `${Math.max(ROOM, Math.min(top, highest))}px`
    } else {
      // It has closed, and opens in the middle again.
      dialog.style.marginTop = ''
      sized.disconnect()
    }
  })
  sized.observe(dialog)
}
