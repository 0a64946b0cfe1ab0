import { Extension, Node, type NodeConfig, resolveFocusPosition } from '@tiptap/core'
import { history, redo, undo } from '@tiptap/pm/history'
import { sizeText } from '@/kit/files/stored-files.ts'
import { fileBadgeColor, fileBadgeLetter } from './badges.ts'

/**
 * What may stand in the input: lines of text with mentions, pictures and files in them. Pictures and files
 * are known by a key; the input holds the file behind it.
 */

const Document = Node.create({ name: 'doc', topNode: true, content: 'paragraph+' })
const Paragraph = Node.create({
  name: 'paragraph',
  group: 'block',
  content: 'inline*',
  parseHTML: () => [{ tag: 'p' }],
  renderHTML: () => ['p', 0],
})
const Text = Node.create({ name: 'text', group: 'inline' })
const HardBreak = Node.create({
  name: 'hardBreak',
  group: 'inline',
  inline: true,
  selectable: false,
  linebreakReplacement: true,
  parseHTML: () => [{ tag: 'br' }],
  renderHTML: () => ['br'],
  renderText: () => '\n',
})
const Undo = Extension.create({
  name: 'undo',
  addProseMirrorPlugins: () => [history()],
  addKeyboardShortcuts() {
    const run = (command: typeof undo) => () => command(this.editor.state, this.editor.view.dispatch)
    return { 'Mod-z': run(undo), 'Mod-y': run(redo), 'Shift-Mod-z': run(redo) }
  },
})

/**
 * The command of that name, which waits for the next frame otherwise: what is typed until then would go nowhere. The
 * commands that come along with it end first.
 */
const Focus = Extension.create({
  name: 'focus',
  addCommands: () => ({
    focus:
      (position, { scrollIntoView = true } = {}) =>
      ({ editor, tr, dispatch }) => {
        const cursor = resolveFocusPosition(tr.doc, position)
        if (dispatch && cursor) tr.setSelection(cursor)
        if (dispatch)
          queueMicrotask(() => {
            if (editor.isDestroyed) return
            editor.view.focus()
            if (scrollIntoView) editor.commands.scrollIntoView()
          })
        return true
      },
  }),
})

/** The cursor passes over it as one, and it is deleted whole. */
const atom = (config: NodeConfig) =>
  Node.create({ group: 'inline', inline: true, atom: true, draggable: false, ...config })
const attribute = (name: string) => ({
  default: '',
  parseHTML: (element: HTMLElement) => element.getAttribute(name) ?? '',
  renderHTML: () => ({}),
})

const Mention = atom({
  name: 'chatMention',
  addAttributes: () => ({ id: attribute('data-user-id'), label: attribute('data-label') }),
  parseHTML: () => [{ tag: 'span[data-user-id]' }],
  renderHTML: ({ node: { attrs } }) => [
    'span',
    { class: 'mention', 'data-user-id': attrs.id, 'data-label': attrs.label },
    `@${attrs.label}`,
  ],
  renderText: ({ node }) => `@${node.attrs.label}`,
})

const FileCard = atom({
  name: 'chatFileCard',
  addAttributes: () => ({
    key: attribute('data-file-id'),
    name: attribute('data-file-name'),
    size: attribute('data-file-size'),
  }),
  parseHTML: () => [{ tag: 'span[data-file-id]' }],
  renderHTML: ({ node: { attrs } }) => [
    'span',
    {
      class: 'file-card',
      title: attrs.name,
      'data-file-id': attrs.key,
      'data-file-name': attrs.name,
      'data-file-size': attrs.size,
    },
    ['b', { style: `background: ${fileBadgeColor(attrs.name)}` }, fileBadgeLetter(attrs.name)],
    ['span', attrs.name],
    ['small', sizeText(attrs.size)],
  ],
  renderText: () => '',
})

const Image = atom({
  name: 'chatImage',
  addAttributes: () => ({ key: attribute('data-img-name'), src: attribute('src') }),
  parseHTML: () => [{ tag: 'img[data-img-name]' }],
  renderHTML: ({ node: { attrs } }) => [
    'img',
    { src: attrs.src, 'data-img-name': attrs.key, alt: '图片', draggable: 'false' },
  ],
  renderText: () => '',
})

/** Lines of text in which people can be mentioned, and nothing else. */
export const textExtensions = () => [Document, Paragraph, Text, HardBreak, Undo, Focus, Mention]
export const chatEditorExtensions = () => [...textExtensions(), FileCard, Image]
