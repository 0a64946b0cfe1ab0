/*
 * Turns an edited comment into one line of HTML per paragraph and collects the people mentioned.
 * Typed words and names are escaped; only the tags written here count as markup.
 */
import type { Node } from '@tiptap/pm/model'

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/**
 * Replaces in a single pass, so the ampersand of a new '&lt;' isn't escaped again.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => SIGNS[sign]!)

/** What was written as the markup that every client of the company shows, with whom it mentions, each once. */
export function commentOf(text: Node): { content: string; people: number[] } {
  const people = new Set<number>()
  const lines: string[] = []
  text.forEach((paragraph) => {
    let line = ''
    paragraph.forEach(({ type, text: words = '', attrs }) => {
      if (type.name === 'hardBreak') line += '<br>'
      else if (type.name !== 'chatMention') line += escaped(words)
      else {
        const name = escaped(String(attrs.label))
        // As numbers, '8' and 8 are one person to the set.
        people.add(Number(attrs.id))
        line += `<span class="at-person" data-id="${Number(attrs.id)}" data-name="${name}" contenteditable="false" style="margin:0 2px;color:var(--app-primary-color)">@${name}.</span>`
      }
    })
    lines.push(line)
  })
  return { content: `<div>${lines.join('<br>')}</div>`, people: [...people] }
}
