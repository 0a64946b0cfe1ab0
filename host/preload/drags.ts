/*
 * Turns the window's drag events into calls of the callbacks that the page has registered, kept in
 * one set for each kind of event. A drop reaches the window only if dragenter or dragover was
 * accepted before, which is the work of take.
 */
import type { HostBridge } from '../../bridge/index.ts'
import { webUtils } from '../../desktop/renderer.ts'

type Enter = Parameters<HostBridge['onDragEnter']>[0]
type Leave = Parameters<HostBridge['onDragLeave']>[0]
type Drop = Parameters<HostBridge['onDropFiles']>[0]

/** Files dragged over the window from outside. Only drops that no part of the page took are told. */
export function watchDrags(page: Window) {
  const entering = new Set<Enter>()
  const leaving = new Set<Leave>()
  const dropping = new Set<Drop>()
  // Until the drop, the browser keeps the list of files empty; the kind of the items can be read
  // earlier.
  const filesOf = (event: DragEvent) =>
    [...(event.dataTransfer?.items ?? [])].filter((item) => item.kind === 'file')

  /** What only the window takes. */
  function take(event: DragEvent) {
    // Without a drop callback the window accepts nothing, and the pointer shows that.
    if (event.defaultPrevented || dropping.size === 0 || filesOf(event).length === 0) return
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
  }
  page.addEventListener('dragenter', (event) => {
    const items = filesOf(event).map(({ kind, type }) => ({ kind, type }))
    // relatedTarget is empty when the drag comes from outside; moves between elements of the page
    // name the element left and are not told.
    if (!event.relatedTarget && items.length > 0) entering.forEach((tell) => tell(event, items))
    // Who is quick lets go before he has moved over the window.
    take(event)
  })
  page.addEventListener('dragleave', (event) => {
    if (!event.relatedTarget) leaving.forEach((tell) => tell(event))
  })
  page.addEventListener('dragover', take)
  page.addEventListener('drop', async (event) => {
    if (event.defaultPrevented || filesOf(event).length === 0) return
    // Both this and the copy of the files must come before the await: afterwards the event is over
    // and its dataTransfer is emptied. Without it the browser would open the file in place of the
    // page.
    event.preventDefault()
    const files = [...event.dataTransfer!.files]
    // Files without a place on the disk have an empty path and are left out.
    const paths = (await Promise.all(files.map(webUtils.getPathForFile))).filter(Boolean)
    if (paths.length > 0) dropping.forEach((tell) => tell(event, paths))
  })

  return {
    // A set holds a function once, so registering the same one twice does not tell it twice.
    onDragEnter: (tell: Enter) => void entering.add(tell),
    onDragLeave: (tell: Leave) => void leaving.add(tell),
    onDropFiles: (tell: Drop) => void dropping.add(tell),
    // Takes away all callbacks of this kind, whoever registered them.
    removeDragEnterListener: () => entering.clear(),
    removeDragLeaveListener: () => leaving.clear(),
    removeDropFilesListener: () => dropping.clear(),
  }
}
