import type { JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { isShowableImageFile } from '../message/files.ts'
import type { InputContent, InputFile, InputSegment, InputSendItem } from '../types.ts'

/** What stands in the input, as content to send and back. */

/** The files in an input, by the keys that their nodes carry. */
export type InputFiles = ReadonlyMap<string, InputFile>

const NEW_LINE: InputSegment = { type: 'text', content: '\n' }

export function editorToSegments(doc: Node, files: InputFiles): InputSegment[] {
  const segments: InputSegment[] = []
  doc.forEach((line, _offset, index) => {
    if (index > 0) segments.push(NEW_LINE)
    line.forEach((node, _offset, at) => {
      const { id, label, key } = node.attrs
      const file = files.get(key)
      if (node.isText) {
        // The blank behind a mention, picture or file is there to write on, and no part of the text.
        const follows = at > 0 && line.child(at - 1).isAtom && line.child(at - 1).type.name !== 'hardBreak'
        const content = plain(node.text!).replace(follows ? /^ / : '', '')
        if (content) segments.push({ type: 'text', content })
      } else if (node.type.name === 'hardBreak') segments.push(NEW_LINE)
      else if (node.type.name === 'chatMention') segments.push({ type: 'At', content: `@${label} `, id })
      else if (file) segments.push({ type: 'file', content: file })
    })
  })
  return segments
}
const plain = (text: string) => text.replaceAll('\u200B', '').replaceAll('\u00A0', ' ')

const textOf = (segments: readonly InputSegment[]) =>
  segments.map((segment) => (segment.type === 'file' ? '' : segment.content)).join('')
const idsOf = (segments: readonly InputSegment[]) =>
  segments.flatMap((segment) => (segment.type === 'At' ? segment.id : []))

export function buildInputContent(doc: Node, files: InputFiles): InputContent {
  const segments = editorToSegments(doc, files)
  const mergedIds = idsOf(segments).filter((id) => Number(id) !== 0)
  return { text: textOf(segments).trim(), segments, mergedIds: mergedIds.join() }
}

/** Each file is a message of its own, and so is the text before, between and behind them. */
export function toSendItems(segments: readonly InputSegment[]): InputSendItem[] {
  const items: InputSendItem[] = []
  let text: InputSegment[] = []
  const flush = () => {
    // Empty lines at the ends come from writing below a picture; the first line may be indented.
    const content = textOf(text).replace(/^\n+|\s+$/g, '')
    if (content) items.push({ type: 'text', content, mergedIds: idsOf(text).join() })
    text = []
  }
  for (const segment of segments)
    if (segment.type === 'file') {
      flush()
      items.push(segment)
    } else text.push(segment)
  flush()
  return items
}

const BLANK: JSONContent = { type: 'text', text: ' ' }

export const textToNodes = (text: string): JSONContent[] =>
  text
    .split(/\r\n?|\n/)
    .flatMap((line, index) => [
      ...(index ? [{ type: 'hardBreak' }] : []),
      ...(line ? [{ type: 'text', text: line }] : []),
    ])
export const mentionNodes = (id: unknown, label: string): JSONContent[] => [
  { type: 'chatMention', attrs: { id, label } },
  BLANK,
]
/** `add` gives a file its key and, for a picture, the address under which it is shown. */
export function fileNodes(file: InputFile, add: (file: InputFile) => { key: string; src: string }) {
  const { key, src } = add(file)
  const node = isShowableImageFile(file)
    ? { type: 'chatImage', attrs: { key, src } }
    : { type: 'chatFileCard', attrs: { key, name: file.name, size: file.size } }
  return [node, BLANK]
}

/** A draft as it stood in the input. */
export const segmentsToNodes = (
  segments: readonly InputSegment[],
  add: Parameters<typeof fileNodes>[1],
): JSONContent[] =>
  segments.flatMap((segment) =>
    segment.type === 'file'
      ? fileNodes(segment.content, add)
      : segment.type === 'At'
        ? mentionNodes(segment.id, segment.content.trim().slice(1))
        : textToNodes(segment.content),
  )
