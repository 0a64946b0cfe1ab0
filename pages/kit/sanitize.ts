import DOMPurify, { type Config } from 'dompurify'
import { isHeldByUs } from '@/core/endpoints.ts'

/** Formatting that text may carry. Position, size of the screen and anything that loads stay out. */
const STYLES = [
  'background-color',
  'border',
  'border-collapse',
  'color',
  'font',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'height',
  'letter-spacing',
  'line-height',
  'list-style-type',
  'margin',
  'margin-left',
  'margin-right',
  'max-width',
  'padding',
  'padding-left',
  'text-align',
  'text-decoration',
  'text-indent',
  'vertical-align',
  'white-space',
  'width',
]

const allowed: Config = {
  USE_PROFILES: { html: true },
  // With what they hold; of other tags that go, the content stays.
  FORBID_TAGS: ['form', 'style', 'iframe', 'object', 'embed', 'input', 'textarea', 'select', 'button'],
  ADD_FORBID_CONTENTS: ['form', 'object', 'embed'],
  FORBID_ATTR: ['id', 'name', 'background', 'poster', 'srcset'],
  ADD_ATTR: ['contenteditable'],
  ALLOWED_URI_REGEXP: /^(?:https?:|blob:|mailto:|tel:|data:image\/|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

function cleanStyle(element: Element) {
  const style = element.getAttribute('style')
  if (style === null) return
  const kept = readStyle(style).filter(
    ([name, value]) => STYLES.includes(name) && !/url\(|expression/i.test(value),
  )
  if (kept.length) element.setAttribute('style', kept.map((rule) => rule.join(':')).join(';'))
  else element.removeAttribute('style')
}
const readStyle = (text: string) =>
  text.split(';').flatMap((rule) => {
    const colon = rule.indexOf(':')
    return colon < 0
      ? []
      : [[rule.slice(0, colon).trim().toLowerCase(), rule.slice(colon + 1).trim()] as const]
  })

const published = DOMPurify(window)
published.addHook('afterSanitizeAttributes', cleanStyle)
const written = DOMPurify(window)
written.addHook('afterSanitizeAttributes', (element) => {
  cleanStyle(element)
  // Whoever holds a picture learns who looks at it, and when.
  if (!isHeldByUs(element.getAttribute('src') ?? '')) element.removeAttribute('src')
})

/**
 * Markup from others, reduced to what may be shown. Anything but text gives none. What the company has published may
 * hold pictures from anywhere, what a colleague writes only those that the company or this machine holds.
 */
export const sanitizeHtml = (markup: unknown, isPublished = false) =>
  typeof markup === 'string' && markup ? (isPublished ? published : written).sanitize(markup, allowed) : ''
