import { type ClipboardFile, clipboardFiles } from '@bridge'
import { Fragment, Slice } from '@tiptap/pm/model'
import { ask } from '@/core/host.ts'
import { transferredFiles } from '@/kit/files/uploads.ts'
import type { InputFile } from '../types.ts'
import type { InputFiles } from './content.ts'

/** What the clipboard holds, in the order in which it is wanted. */
export type Pasted =
  | { kind: 'files'; files: InputFile[] }
  /** Copied from an input of ours, with its mentions and files. */
  | { kind: 'own' }
  /** What others copied is taken as text: it has the lines that their markup only draws. */
  | { kind: 'text'; text: string }
  | { kind: 'nothing' }

export function readClipboard(
  data: (Pick<DataTransfer, 'files' | 'getData'> & Partial<Pick<DataTransfer, 'items'>>) | null,
): Pasted {
  const files = transferredFiles(data)
  if (files.length) return { kind: 'files', files }
  const html = data?.getData('text/html') ?? ''
  if (html.includes('data-pm-slice')) return { kind: 'own' }
  const text = data?.getData('text/plain') || textOfMarkup(html)
  return text ? { kind: 'text', text: text.replace(/\r\n?/g, '\n') } : { kind: 'nothing' }
}

/** Read in a document of its own, where nothing loads or runs. */
function textOfMarkup(html: string) {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const end of body.querySelectorAll('br, p, div, li, tr, h1, h2, h3, h4, h5, h6, pre')) end.after('\n')
  for (const part of body.querySelectorAll('script, style')) part.remove()
  return body.textContent.trim()
}

/** Without a paste by the browser the host and the page's clipboard are asked, one after the other. */
export async function askClipboard(): Promise<Pasted> {
  const copied = await ask(clipboardFiles).catch(() => ({ files: [] }))
  if (copied.files.length) return { kind: 'files', files: copied.files.map(toFile) }
  const items = await navigator.clipboard.read().catch(() => [])
  const files = await Promise.all(items.flatMap(readItem))
  if (files.length) return { kind: 'files', files }
  const text = await navigator.clipboard.readText().catch(() => '')
  return text ? { kind: 'text', text } : { kind: 'nothing' }
}
function toFile({ name, type, lastModified, content, path }: ClipboardFile): InputFile {
  const bytes = Uint8Array.from(atob(content), (character) => character.charCodeAt(0))
  return Object.assign(new File([bytes], name, { type, lastModified }), { path })
}
function readItem(item: ClipboardItem) {
  const type = item.types.find((one) => !one.startsWith('text/'))
  if (!type) return []
  return item.getType(type).then((blob) => new File([blob], `paste.${type.split('/')[1] ?? 'png'}`, { type }))
}

/**
 * What was copied from an input, without pictures and files that this one neither holds nor can `take` from there: there
 * would be nothing to send. It goes on in the line where it is pasted.
 */
export function keepKnown(
  slice: Slice,
  files: InputFiles,
  take: (key: string) => object | false = () => false,
): Slice {
  const keep = (content: Fragment): Fragment =>
    Fragment.from(
      content.content.flatMap((node) => {
        const { key } = node.attrs as { key?: string }
        if (key === undefined || files.has(key)) return node.copy(keep(node.content))
        const taken = take(key)
        return taken ? node.type.create({ ...node.attrs, ...taken }) : []
      }),
    )
  return Slice.maxOpen(keep(slice.content))
}
