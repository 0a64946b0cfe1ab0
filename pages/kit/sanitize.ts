import DOMPurify, { type Config } from 'dompurify'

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
  FORBID_ATTR: ['id', 'name'],
  ADD_ATTR: ['contenteditable'],
  ALLOWED_URI_REGEXP: /^(?:https?:|blob:|mailto:|tel:|data:image\/|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

const cleaner = DOMPurify(window)
cleaner.addHook('afterSanitizeAttributes', (element) => {
  const style = element.getAttribute('style')
  if (style === null) return
  const kept = readStyle(style).filter(
    ([name, value]) => STYLES.includes(name) && !/url\(|expression/i.test(value),
  )
  if (kept.length) element.setAttribute('style', kept.map((rule) => rule.join(':')).join(';'))
  else element.removeAttribute('style')
})
const readStyle = (text: string) =>
  text.split(';').flatMap((rule) => {
    const colon = rule.indexOf(':')
    return colon < 0
      ? []
      : [[rule.slice(0, colon).trim().toLowerCase(), rule.slice(colon + 1).trim()] as const]
  })

/** Markup from others, reduced to what may be shown. Anything but text gives none. */
export const sanitizeHtml = (markup: unknown) =>
  typeof markup === 'string' && markup ? cleaner.sanitize(markup, allowed) : ''
