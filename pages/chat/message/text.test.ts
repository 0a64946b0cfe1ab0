/*
 * Runs texts and addresses through the real rules: `memberNames` collects the names, `mentionsOf`
 * adds the owner's right to call everybody, and `tokensOf` asks the result about what follows an
 * `@`. `read` joins the tokens into one string again, so a case also shows that no character got
 * lost. Addresses are checked for both their card and their target.
 */
import { describe, expect, it } from 'vitest'
import { linkCard, linkTarget } from './links.ts'
import { mentionsOf, memberNames } from './rules.ts'
import { tokensOf } from './text.ts'

/**
 * Names are trimmed when collected, so `老王` matches without its blanks; `John` beside `John Smith`
 * makes the longest match matter.
 */
const names = memberNames([
  { uid: 1, name: '李明', real_name: '李大明' },
  { uid: 2, name: 'John Smith', group_nickname: ' 老王 ' },
  { uid: 3, name: 'John' },
])
/** Links in angle brackets, mentions in square ones. */
const read = (text: string, byOwner = false) =>
  tokensOf(text, mentionsOf(names, byOwner))
    .map(({ kind, text }) => (kind === 'link' ? `<${text}>` : kind === 'mention' ? `[${text}]` : text))
    .join('')

describe('text in a bubble', () => {
  it.each([
    ['a<b && c>d', 'a<b && c>d'],
    ['看https://a.cn/x?q=1，好的', '看<https://a.cn/x?q=1>，好的'],
    ['（见http://a.cn/b）', '（见<http://a.cn/b>）'],
    ['HTTP://A.cn/end.\nnext', '<HTTP://A.cn/end>.\nnext'],
    ['http:// 和 www. 不是', 'http:// 和 www. 不是'],
    ['javascript:alert(1)', 'javascript:alert(1)'],
    ['@李明\u00A0 你好', '[@李明]\u00A0 你好'],
    ['@李大明\n@老王', '[@李大明]\n[@老王]'],
    ['@John Smith @John @Johnny', '[@John Smith] [@John] @Johnny'],
    ['me@John.cn @ 李明', 'me@John.cn @ 李明'],
  ])('finds what is more than text in %j', (text, shown) => expect(read(text)).toBe(shown))

  it('lets only the owner call everybody', () => {
    expect(read('@所有人 开会', true)).toBe('[@所有人] 开会')
    expect(read('@所有人 开会', false)).toBe('@所有人 开会')
  })

  // The shown text must stay as typed, since its length tells `tokensOf` where the next piece
  // starts.
  it('completes an address without a scheme, and shows it as written', () =>
    expect(tokensOf('www.a.cn', () => false)).toEqual([
      { kind: 'link', text: 'www.a.cn', url: 'https://www.a.cn' },
    ]))
})

/**
 * The console's address begins with the site's, so a console link passes the site check unless it
 * is excluded.
 */
const sites = { site: 'https://m.velqa.cn/', console: 'https://m.velqa.cn/console/' }
it.each([
  ['https://other.cn/?group_id=3', undefined, { kind: 'web', address: 'https://other.cn/?group_id=3' }],
  ['https://m.velqa.cn/a?group_id=35&x', '【VelqaAPP】', { kind: 'group', id: '35' }],
  ['https://m.velqa.cn/pages/chat/group/qRcode?group_id=', '🔗 群链接', undefined],
  [
    'https://m.velqa.cn/pages/chat/userInfor?type=add_friends&id=7',
    '👤 个人链接',
    { kind: 'person', id: '7' },
  ],
  ['https://m.velqa.cn/task/5', '【VelqaAPP】', { kind: 'page', address: 'task/5' }],
  [
    'https://m.velqa.cn/console/hr',
    '【管理系统】',
    { kind: 'web', address: 'https://m.velqa.cn/console/hr' },
  ],
])('knows where %s leads', (url, title, target) => {
  expect(linkCard(url, url, sites)?.title).toBe(title)
  expect(linkTarget(url, sites)).toEqual(target)
})

it('cuts the written form of a link after 40 characters', () => {
  // This is 39 characters long: `?` makes 40, which stays whole, and `?a` makes 41, which is cut.
  const link = `https://m.velqa.cn/pages/chat/userInfor`
  expect(linkCard(`${link}?`, link, sites)!.body).toBe(`${link}?`)
  expect(linkCard(`${link}?a`, link, sites)!.body).toBe(`${link}?...`)
})
