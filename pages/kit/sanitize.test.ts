// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { sanitizeHtml } from './sanitize.ts'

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

it('shows nothing for what is no text', () => {
  for (const value of [null, undefined, 1, {}, ['<b>']]) expect(sanitizeHtml(value)).toBe('')
})
