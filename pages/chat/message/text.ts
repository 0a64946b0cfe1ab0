/** What a typed text is made of. Line breaks stay in the text: the bubble shows them as they are. */
export type TextToken =
  { kind: 'text' | 'mention'; text: string } | { kind: 'link'; text: string; url: string }

/** Ends at a blank or at Chinese punctuation: people write on without a blank. */
const LINK = String.raw`(?:https?:\/\/|www\.)[^\s/$.?#][^\s\u3000-\u303F\uFF00-\uFFEF“”‘’]+`
const SPECIAL = new RegExp(`@|${LINK}`, 'gi')
const LONGEST_NAME = 40

/** Finds links, and mentions of those whom `isMember` knows. */
export function tokensOf(text: string, isMember: (name: string) => boolean): TextToken[] {
  const tokens: TextToken[] = []
  let end = 0
  const add = (at: number, token: TextToken) => {
    if (at > end) tokens.push({ kind: 'text', text: text.slice(end, at) })
    tokens.push(token)
    end = at + token.text.length
  }
  for (const { 0: found, index } of text.matchAll(SPECIAL))
    if (found === '@') {
      const name = nameAt(text.slice(index + 1, index + 1 + LONGEST_NAME), isMember)
      if (name) add(index, { kind: 'mention', text: `@${name}` })
    } else {
      const link = found.replace(/[.,;:!?]+$/, '')
      add(index, { kind: 'link', text: link, url: /^www\./i.test(link) ? `https://${link}` : link })
    }
  if (end < text.length) tokens.push({ kind: 'text', text: text.slice(end) })
  return tokens
}

/** A name may hold blanks, so the longest one wins that a blank or the end follows. */
function nameAt(text: string, isMember: (name: string) => boolean) {
  for (let end = text.length; end > 0; end--) {
    const name = text.slice(0, end)
    if ((end === text.length || /\s/.test(text[end]!)) && name.trim() === name && isMember(name)) return name
  }
}
