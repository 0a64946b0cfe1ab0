// @vitest-environment jsdom
import { Editor, type JSONContent } from '@tiptap/core'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { InputFile } from '../types.ts'
import {
  buildInputContent,
  editorToSegments,
  fileNodes,
  mentionNodes,
  segmentsToNodes,
  textToNodes,
  toSendItems,
} from './content.ts'
import { createInput } from './input.ts'
import { asWritten, detectMentionTrigger, mentionable } from './mentions.ts'
import { keepKnown, readClipboard } from './paste.ts'
import { chatEditorExtensions } from './schema.ts'

// Vitest lifts this above the imports, so the modules under test already get the stub.
vi.mock('@/core/assets.ts', () => ({ resolveAsset: (name: string) => name }))

const editors: Editor[] = []
// `splice(0)` empties the list while handing over its editors, so the next test doesn't destroy
// them again.
afterEach(() => editors.splice(0).forEach((editor) => editor.destroy()))
/**
 * Shared by the tests and not cleared between them. The paste handler in `edit` looks here when
 * something is pasted, so removing an entry makes that file unknown.
 */
const files = new Map<string, InputFile>()
/**
 * Each argument becomes one paragraph, that is, one line of the input.
 */
function edit(...lines: JSONContent[][]) {
  const content = { type: 'doc', content: lines.map((nodes) => ({ type: 'paragraph', content: nodes })) }
  const editor = new Editor({
    element: document.body.appendChild(document.createElement('div')),
    extensions: chatEditorExtensions(),
    content,
    editorProps: { transformPasted: (slice) => keepKnown(slice, files) },
  })
  editors.push(editor)
  return editor
}
/**
 * The key is the file's name unless given, so two files of one name would share an entry. All get
 * the same `lastModified`, which must not make them count as one.
 */
function file(name: string, type: string, key = name): JSONContent[] {
  const given = new File(['x'], name, { type, lastModified: 1 })
  return fileNodes(given, (one) => {
    files.set(key, one)
    return { key, src: 'blob:x' }
  })
}
/** The test's document has no clipboard events. */
const paste = new Event('paste') as ClipboardEvent
const text = (content: string): JSONContent => ({ type: 'text', text: content })
/**
 * Writes a file as `[name]` and a text with its mentions as `text → ids`; without mentions the
 * arrow is left out.
 */
const sent = (editor: Editor) =>
  toSendItems(editorToSegments(editor.state.doc, files)).map((item) =>
    item.type === 'file'
      ? `[${item.content.name}]`
      : item.content + (item.mergedIds && ` → ${item.mergedIds}`),
  )

describe('what is sent', () => {
  it.each<[string, JSONContent[][], string[]]>([
    ['nothing', [[]], []],
    ['lines', [[text('a'), { type: 'hardBreak' }, text('b')], [text('c\u00A0\u200Bd')]], ['a\nb\nc d']],
    [
      'text around files, each with its own mentions',
      [
        [
          ...mentionNodes(7, '李明'),
          text('看'),
          ...file('a.png', 'image/png'),
          text('好'),
          ...mentionNodes(0, '所有人'),
        ],
      ],
      ['@李明 看 → 7', '[a.png]', '好@所有人 → 0'],
    ],
    ['files of the same time', [[...file('1.pdf', ''), ...file('2.pdf', '')]], ['[1.pdf]', '[2.pdf]']],
  ])('of %s', (_what, lines, items) => {
    expect(sent(edit(...lines))).toEqual(items)
  })

  // The draft's `mergedIds` is empty because buildInputContent leaves out 0, the number of `所有人`,
  // while toSendItems keeps it.
  it('is the same after it was a draft', () => {
    const editor = edit(
      [text('第一行')],
      [
        ...mentionNodes(0, '所有人'),
        text('你好 '),
        ...file('a.tif', 'image/tiff'),
        ...file('b.gif', 'image/gif'),
      ],
    )
    const draft = buildInputContent(editor.state.doc, files)
    expect(draft).toMatchObject({ text: '第一行\n@所有人 你好', mergedIds: '' })
    // Using the name as key finds the files that `file` put into the map before.
    const again = edit(segmentsToNodes(draft.segments, (one) => ({ key: one.name, src: '' })))
    expect(sent(again)).toEqual(sent(editor))
    // A TIFF is an image by type but is expected as a file card, the GIF as a picture.
    expect(again.getHTML()).toMatch(/file-card.*a\.tif.*<img src.*b\.gif/)
  })

  it.each([
    ['@李明 看一下\n@小张 @李明 ，急', '7', '7,7'],
    ['好@所有人 开会', '0', '0'],
    ['@李明', '7', '7'],
    // Only the text looks like it.
    ['@李明 看一下', '', ''],
  ])(
    'is the same after it was recalled, with those whom it called: %s',
    (revoke_content, revoke_call_uids, called) => {
      const user_list = [
        { uid: 7, name: '李明', real_name: '李明' },
        { uid: 8, name: '小张', real_name: '张三' },
      ]
      const segments = asWritten({ revoke_content, revoke_call_uids }, { user_list })
      const again = edit(segmentsToNodes(segments, (one) => ({ key: one.name, src: '' })))
      expect(sent(again)).toEqual([revoke_content + (called && ` → ${called}`)])
    },
  )
})

describe('the clipboard', () => {
  // A missing type gives an empty string, as the browser's `getData` does.
  const clipboard = (types: Record<string, string>, given: File[] = []) =>
    readClipboard({ getData: (type) => types[type] ?? '', files: given as unknown as FileList })

  // `data-pm-slice` is the attribute ProseMirror puts on markup it copies; by it the editor's own
  // content is told from foreign markup.
  it.each([
    ['files before text', { 'text/plain': 'a' }, [new File(['x'], 'a.txt')], 'files'],
    ['text rather than foreign markup', { 'text/plain': 'a', 'text/html': '<b>b</b>' }, [], 'a'],
    ['the lines of markup alone', { 'text/html': '<p>x</p><p>y<br>z</p><script>1</script>' }, [], 'x\ny\nz'],
    ['text that looks like markup', { 'text/plain': 'a<b' }, [], 'a<b'],
    ['our own markup', { 'text/plain': 'a', 'text/html': '<p data-pm-slice="0 0 []">a</p>' }, [], 'own'],
    ['nothing', {}, [], 'nothing'],
  ])('gives %s', (_what, types, given, found) => {
    const pasted = clipboard(types, given)
    // Text is compared by its content, the other results by their kind.
    expect(pasted.kind === 'text' ? pasted.text.trim() : pasted.kind).toBe(found)
  })

  it('takes text line by line', () => {
    const editor = edit([text('>')])
    // With the cursor at the end, what is pasted continues the line that begins with `>`.
    editor.commands.setTextSelection(editor.state.doc.content.size)
    editor.view.pasteText('a <i>\n\nb', paste)
    // Two line breaks in a row become one, and `<i>` stays text.
    expect(sent(editor)).toEqual(['>a <i>\nb'])
  })

  it('brings back mentions and files that stand here, and no others', () => {
    const editor = edit([
      ...mentionNodes(7, '李明'),
      ...file('here.pdf', ''),
      ...file('elsewhere.pdf', ''),
      text('!'),
    ])
    // Swaps the outer paragraph tag for one with ProseMirror's marker, so that the markup passes
    // for a copy from an editor.
    const html = `<p data-pm-slice="0 0 []">${editor.view.dom.innerHTML.replace(/^<p>|<\/p>$/g, '')}</p>`
    // Taken out between copying and pasting, this file is no longer known when the markup arrives.
    files.delete('elsewhere.pdf')
    const other = edit([text('好')])
    other.commands.setTextSelection(other.state.doc.content.size)
    other.view.pasteHTML(html, paste)
    // The blanks of both files remain, though one file is gone. The first is dropped for following
    // a file, the second is left before `!`.
    expect(sent(other)).toEqual(['好@李明 → 7', '[here.pdf]', ' !'])
  })
})

it('brings pictures and files along that were cut in another chat, as often as they are pasted', () => {
  // The test's document lacks these functions. The fixed address lets the last check find the
  // picture.
  Object.assign(URL, { createObjectURL: () => 'blob:y', revokeObjectURL: () => {} })
  function open() {
    const input = createInput(undefined, { keydown: () => false, changed: () => {}, left: () => {} })
    input.editor.mount(document.body.appendChild(document.createElement('div')))
    editors.push(input.editor)
    return input
  }
  const first = open()
  first.insertFiles([new File(['x'], 'screenshot.png', { type: 'image/png' }), new File(['x'], 'a.pdf')])
  first.editor.commands.selectAll()
  // Stands in for the clipboard: the cut writes here and the pastes below read from it.
  const data = new Map<string, string>()
  const clipboardData = { clearData: () => {}, setData: (type: string, text: string) => data.set(type, text) }
  // A plain event needs `clipboardData` added by hand, and has to be cancelable because the editor
  // prevents the browser's own cut.
  first.editor.view.dom.dispatchEvent(
    Object.assign(new Event('cut', { cancelable: true }), { clipboardData }),
  )
  expect(first.content().segments).toEqual([])
  // The first input ends before anything is pasted, so the files have to outlive the input they
  // were cut from.
  first.end()

  // Two inputs take the same markup, so the first paste must not use the files up.
  for (const pasted of [open(), open()]) {
    // With nothing marked, nothing is copied.
    pasted.editor.view.dom.dispatchEvent(new Event('copy'))
    pasted.editor.view.pasteHTML(data.get('text/html')!, paste)
    // A segment that isn't a file would appear as `false` and fail the comparison.
    const names = pasted.content().segments.map((one) => one.type === 'file' && one.content.name)
    expect(names).toEqual(['screenshot.png', 'a.pdf'])
    expect(pasted.editor.getHTML()).toContain('blob:y')
  }
})

describe('completing a mention', () => {
  const searched = (...nodes: JSONContent[]) => {
    const editor = edit(nodes)
    editor.commands.setTextSelection(editor.state.doc.content.size)
    return detectMentionTrigger(editor.state)
  }
  it.each<[string, JSONContent[], { atFrom: number; searchName: string } | undefined]>([
    ['text behind the last @', [text('@a @李')], { atFrom: 4, searchName: '李' }],
    ['no @', [text('李')], undefined],
    ['a blank behind it', [text('@李 ')], undefined],
    ['a finished mention', [mentionNodes(7, '李明')[0]!], undefined],
    ['an @ behind a mention', [mentionNodes(7, '李明')[0]!, text('@')], { atFrom: 2, searchName: '' }],
  ])('finds %s', (_what, nodes, found) => expect(searched(...nodes)).toEqual(found))

  // `admin_uid` is a string and the `uid`s are numbers, so the owner has to be recognised across
  // the two types.
  const group = {
    type: 2,
    admin_uid: '1',
    user_list: [
      { uid: 1, name: '我' },
      { uid: 2, name: '老李(外)', real_name: '李雷' },
      { uid: 3, name: 'Han Meimei' },
      { uid: 4, name: '测试.小陈', real_name: '陈思雨' },
    ],
  }
  // Number 0 is everybody, offered to the owner 1 but not to person 2, and nobody is offered
  // himself. The searches also cover real names, a wide blank inside a name, lower case, and `(`
  // and `.` taken literally.
  it.each([
    ['', 1, [0, 2, 3, 4]],
    ['', 2, [1, 3, 4]],
    ['所有', 1, [0]],
    ['(', 1, [2]],
    ['李　雷', 1, [2]],
    ['han', 1, [3]],
    ['测试.', 1, [4]],
    ['x', 1, []],
  ])('with %j offers person %i the right people', (search, me, uids) => {
    expect(mentionable(group, search, me).map(({ uid }) => uid)).toEqual(uids)
    // The same group as a one-to-one chat offers nobody.
    expect(mentionable({ ...group, type: 1 }, search, me)).toEqual([])
  })
})

// `\r\n` counts as one break, and the empty line leaves two breaks in a row with no empty text
// node between them.
it('keeps line breaks of text', () =>
  expect(textToNodes('a\r\n\nb').map((node) => node.text ?? node.type)).toEqual([
    'a',
    'hardBreak',
    'hardBreak',
    'b',
  ]))
