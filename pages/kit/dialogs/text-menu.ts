import { paste } from '@bridge'
import { ask } from '@/core/host.ts'
import { openMenu } from './menu.ts'

const entries = { cut: '剪切', copy: '复制', selectAll: '全选' }
/** Nothing where it would change nothing, such as in a field that is only read. */
const entry = (command: keyof typeof entries) =>
  document.queryCommandEnabled(command) && {
    text: entries[command],
    run: () => document.execCommand(command),
  }

/** What the mouse can do with text, wherever a page has no menu of its own. */
export const offerTextMenu = () =>
  addEventListener('contextmenu', (event) => {
    const writes = (event.target as Element).matches(':read-write')
    if (event.defaultPrevented || (!writes && getSelection()?.isCollapsed !== false)) return
    openMenu(event, [
      writes && entry('cut'),
      entry('copy'),
      writes && { text: '粘贴', run: () => ask(paste) },
      writes && entry('selectAll'),
    ])
  })
