/*
 * Runs the page of a dialog in which a person picks a folder and, in some dialogs, names a file.
 * Once the document is parsed it asks the runtime for the `choice` and fills the page from it.
 * From then on `open` lists folders over `invoke`, and `shown` keeps the path that was last
 * listed. The dialog ends with a message: `choose` with the folder and the name, or `cancel`.
 */
import { ipcRenderer } from '../renderer.ts'
import type { FolderChoice, Folder } from './choice.ts'

const find = <T extends Element>(selector: string) => document.querySelector<T>(selector)!

/** What the person came to fill in. */
const field = () =>
  find<HTMLInputElement>(find<HTMLElement>('#name').hidden ? '[name=folder]' : '[name=fileName]')

/** The folder whose content is listed. */
let shown = ''
/**
 * Resolves to whether the folder could be listed. If not, the old list and `shown` stay, so the
 * person can go on from there.
 */
async function open(path: string) {
  const folder = (await ipcRenderer.invoke('list', path)) as Folder | undefined
  find('output').textContent = folder ? '' : '没有这个文件夹'
  if (!folder) return false
  shown = folder.path
  find<HTMLInputElement>('[name=folder]').value = folder.path
  const entry = (label: string, target: string) => {
    const button = Object.assign(document.createElement('button'), { type: 'button', textContent: label })
    // `detail` is 0 for a click that came from the keyboard.
    button.onclick = async ({ detail: clicks }) => {
      // The entry leaves with its folder: the keyboard goes on in the new list, the mouse with the name.
      if (await open(target)) (clicks ? field() : find<HTMLElement>('li button')).focus()
    }
    const item = document.createElement('li')
    item.append(button)
    return item
  }
  find('ul').replaceChildren(
    ...(folder.parent ? [entry('返回上级', folder.parent)] : []),
    ...folder.folders.map((name) => entry(name, `${folder.path}/${name}`)),
  )
  return true
}

addEventListener('DOMContentLoaded', async () => {
  const choice = (await ipcRenderer.invoke('choice')) as FolderChoice
  const place = find<HTMLInputElement>('[name=folder]')
  const name = find<HTMLInputElement>('[name=fileName]')
  document.title = choice.title
  find('h1').textContent = choice.title
  find('[type=submit]').textContent = choice.button
  // Only an undefined `fileName` hides the name; an empty one still asks for it. `field` reads
  // this attribute, so it has to be set before the `select` at the end.
  find<HTMLElement>('#name').hidden = choice.fileName === undefined
  name.value = choice.fileName ?? ''
  await open(choice.folder)

  /** The file that the person has agreed to replace. */
  let replaced = ''
  place.onchange = () => void open(place.value)
  // Enter goes to the folder that was typed; only there does it answer.
  place.onkeydown = (event) => {
    if (event.key !== 'Enter' || place.value === shown) return
    event.preventDefault()
    void open(place.value)
  }
  find<HTMLButtonElement>('footer [type=button]').onclick = () => ipcRenderer.send('cancel')
  find('form').addEventListener('submit', async (event) => {
    event.preventDefault()
    // The path may have been typed but never opened. After this, `place.value` is the path as the
    // runtime gave it back.
    if (!(await open(place.value))) return
    const refuse = (text: string) => void (find('output').textContent = text)
    const file = [place.value, name.value.trim()]
    if (choice.fileName !== undefined) {
      if (!file[1]) return refuse('请填写文件名')
      // A taken name is refused once and remembered with its folder, so the next submit of the
      // same path goes through. Another name or folder is asked about anew.
      if (replaced !== file.join('/') && (await ipcRenderer.invoke('taken', ...file))) {
        replaced = file.join('/')
        return refuse('已有同名文件，再点一次将替换它')
      }
    }
    ipcRenderer.send('choose', ...file)
  })
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') ipcRenderer.send('cancel')
  })
  field().select()
})
