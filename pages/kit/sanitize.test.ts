// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { sanitizeHtml } from './sanitize.ts'

// The result is compared as a string, spacing included: `color: red` comes back as `color:red`
// because `cleanStyle` joins name and value anew. The `local:` picture loses only its `src`, since
// that scheme isn't in `ALLOWED_URI_REGEXP`; its `data-path` stays.
it.each([
  ['<b>粗</b> 1 &lt; 2', '<b>粗</b> 1 &lt; 2'],
  ['<p onclick="x()">a</p>', '<p>a</p>'],
  ['a<script>alert(1)</script>b<form><input value="密码">在内</form>', 'ab'],
  ['<iframe src="https://a.example"></iframe><object>x</object>', ''],
  ['<a href=" JavaScript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href="https://a.example/?b=1">a</a>', '<a href="https://a.example/?b=1">a</a>'],
  ['<img src="local:///C:/a.png" data-path="p">', '<img data-path="p">'],
  ['<span class="mention" data-id="7">@张三</span>', '<span class="mention" data-id="7">@张三</span>'],
  [
    '<p style="color: red; position: fixed; background: url(https://a.example)">a</p>',
    '<p style="color:red">a</p>',
  ],
])('makes %s harmless', (given, shown) => expect(sanitizeHtml(given)).toBe(shown))

it('shows pictures from elsewhere only where the company has published them', () => {
  // Browsers read `//` and `/\` at the start of an address alike, as a host under the page's own
  // scheme, so neither is a local path.
  const elsewhere = ['https://a.example/a.png', '//a.example/a.png', '/\\a.example/a.png']
  for (const src of elsewhere) {
    expect(sanitizeHtml(`<img src="${src}" srcset="${src} 2x">`)).toBe('<img>')
    expect(sanitizeHtml(`<img src="${src}">`, true)).toBe(`<img src="${src}">`)
  }
  // Pictures below the address stored here must keep their `src` even without `isPublished`, and
  // so must a `data:` picture.
  localStorage.setItem('dev_api_url', 'https://api.example/')
  for (const src of ['https://api.example/storage/a.png', 'data:image/png;base64,AA=='])
    expect(sanitizeHtml(`<img src="${src}">`)).toBe(`<img src="${src}">`)
})

it('shows nothing for what is no text', () => {
  // Turned into a string, `['<b>']` would be markup; the type is tested before any conversion.
  for (const value of [null, undefined, 1, {}, ['<b>']]) expect(sanitizeHtml(value)).toBe('')
})
