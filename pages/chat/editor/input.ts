import { Editor, type JSONContent } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'
import { paste } from '@bridge'
import { ask } from '@/core/host.ts'
import { toast } from '@/core/message.ts'
import { isShowableImageFile } from '../message/files.ts'
import type { InputContent, InputFile, InputSegment } from '../types.ts'
import { buildInputContent, fileNodes, segmentsToNodes, textToNodes } from './content.ts'
import { askClipboard, keepKnown, type Pasted, readClipboard } from './paste.ts'
import { chatEditorExtensions } from './schema.ts'

interface Listeners {
  /** True: the key has done its work. */
  keydown(event: KeyboardEvent): boolean
  /** The content or the cursor has changed. */
  changed(contentToo: boolean): void
  left(): void
}

/** Time for the browser to deliver a paste that the host has asked for. */
const PASTE_COMES_WITHIN = 50

/** The files of the input from which somebody last copied or cut: they may exist nowhere else, and go to another chat. */
let copied: ReadonlyMap<string, InputFile> = new Map()

/** The text field of a chat, with the files that stand in it. */
export function createInput(draft: InputContent | undefined, { keydown, changed, left }: Listeners) {
  // Files stay as long as the input: undoing may bring them back.
  const files = new Map<string, InputFile>()
  const addresses: string[] = []
  function keep(file: InputFile) {
    const key = crypto.randomUUID()
    files.set(key, file)
    const src = isShowableImageFile(file) ? URL.createObjectURL(file) : ''
    if (src) addresses.push(src)
    return { key, src }
  }

  const insert = (nodes: JSONContent[], at?: 'end') =>
    editor.chain().focus(at, { scrollIntoView: false }).insertContent(nodes).scrollIntoView().run()
  const insertFiles = (given: readonly InputFile[]) =>
    void insert(given.flatMap((file) => fileNodes(file, keep)))

  let pastes = 0
  function take(view: EditorView, pasted: Pasted) {
    if (pasted.kind === 'files') insertFiles(pasted.files)
    if (pasted.kind === 'text') view.pasteText(pasted.text)
    if (pasted.kind !== 'nothing') pastes++
    return pasted.kind !== 'nothing'
  }
  const refuse = (_view: EditorView, event: Event) => {
    event.preventDefault()
    return true
  }

  function copy({ state }: EditorView) {
    if (!state.selection.empty) copied = new Map(files)
    return false
  }

  const editor = new Editor({
    element: null,
    extensions: chatEditorExtensions(),
    coreExtensionOptions: { clipboardTextSerializer: { blockSeparator: '\n' } },
    content: {
      type: 'doc',
      content: [{ type: 'paragraph', content: segmentsToNodes(draft?.segments ?? [], keep) }],
    },
    editorProps: {
      handleKeyDown: (_view, event) => keydown(event),
      transformPasted: (slice) => keepKnown(slice, files, (key) => copied.has(key) && keep(copied.get(key)!)),
      handleDOMEvents: {
        copy,
        cut: copy,
        paste(view, event) {
          const pasted = readClipboard(event.clipboardData)
          const taken = take(view, pasted)
          // Our own markup is the editor's to read.
          if (pasted.kind === 'own') return false
          if (!taken) void askClipboard().then((found) => take(view, found))
          event.preventDefault()
          return true
        },
        dragstart: refuse,
        // The whole chat takes what is dropped.
        drop: refuse,
      },
    },
    onTransaction: ({ transaction }) => changed(transaction.docChanged),
    onBlur: left,
  })

  return {
    editor,
    insertFiles,
    insert,
    insertText: (text: string) => insert(textToNodes(text), 'end'),
    insertSegments: (segments: readonly InputSegment[]) => insert(segmentsToNodes(segments, keep), 'end'),
    content: () => buildInputContent(editor.state.doc, files),
    async paste() {
      editor.commands.focus()
      const before = pastes
      await ask(paste).catch(() => {})
      await new Promise((resolve) => setTimeout(resolve, PASTE_COMES_WITHIN))
      if (pastes === before && !take(editor.view, await askClipboard()))
        toast.warning('剪贴板为空或无法读取，请使用 Ctrl+V')
    },
    end() {
      editor.destroy()
      addresses.forEach((address) => URL.revokeObjectURL(address))
    },
  }
}
