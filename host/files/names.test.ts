/*
 * Pins down how names from outside become names on disk: what is replaced or dropped, how long a
 * name may get, under which folder and stem the cache keeps a file, and which endings count as
 * programs. The functions work on strings alone, so no file is touched.
 */
import { describe, expect, it } from 'vitest'
import { cacheName, canRunCode, freeName, nameFromUrl, safeFileName } from './names.ts'

// Separators and colons become underscores, then leading dots go: "../../.bashrc" turns into
// ".._.._.bashrc" and then "_.._.bashrc". If nothing is left the name is "file". Windows reserves
// NUL even with an ending. U+202E reverses how text is shown, so it is dropped.
it.each([
  ['合同.docx', '合同.docx'],
  ['../../.bashrc', '_.._.bashrc'],
  ['..\\..\\Startup\\run.bat', '_.._Startup_run.bat'],
  ['/etc/passwd', '_etc_passwd'],
  ['C:\\a.txt', 'C__a.txt'],
  ['a.txt:evil.exe', 'a.txt_evil.exe'],
  ['报表 2026/01.xlsx ', '报表 2026_01.xlsx'],
  ['NUL.txt', '_NUL.txt'],
  ['..', 'file'],
  ['', 'file'],
  ['a\u0000b\n.pdf', 'a_b_.pdf'],
  ['工资\u202Efdp.exe', '工资fdp.exe'],
])('makes %j a plain name', (given, expected) => expect(safeFileName(given)).toBe(expected))

it('keeps names short enough for every file system, and how they end', () => {
  // 198 bytes for the repeated character, 15 for the bracketed part and four for the ending: 217
  // in UTF-8, which still fits unshortened.
  const whole = `${'长'.repeat(66)}（第三版）.pdf`
  expect(safeFileName(whole)).toBe(whole)
  const name = safeFileName(`${'长'.repeat(500)}（第三版）.pdf`)
  expect(name).toMatch(/^长+…长+（第三版）\.pdf$/)
  // This character takes two UTF-16 units, and a cut between them would fail the match.
  const { stem } = cacheName('https://files/a', '𠮷'.repeat(500))
  expect(stem).toMatch(/^𠮷+…𠮷+$/u)
  // With a number, and what a download adds.
  for (const one of [name.replace('.', ' (12).'), `${stem} (1).webp`])
    expect(Buffer.byteLength(`${one}.12345678.part`)).toBeLessThanOrEqual(255)
})

describe('the file cache', () => {
  const [first, second] = ['https://files/a/1', 'https://files/b/2']
  it('goes by address and keeps the name', () => {
    const one = cacheName(first, '合同.docx')
    expect(one).toMatchObject({ stem: '合同', extension: '.docx' })
    expect(cacheName(second, '合同.docx').folder).not.toBe(one.folder)
    expect(cacheName(first, '合同.docx')).toEqual(one)
  })
  it.each([
    ['a picture', 'https://files/x', '自拍.PNG', '.png'],
    ['no name', 'https://files/x.gif?v=1', undefined, '.gif'],
    ['a name of nothing', 'https://files/x', ' .. ', ''],
  ])('names %s after its address', (_case, url, name, extension) => {
    const entry = cacheName(url, name)
    expect(entry).toEqual({ folder: '', stem: expect.stringMatching(/^[0-9a-f]{32}$/), extension })
  })
})

it('reads a name out of an address', () => {
  expect(nameFromUrl('https://files/a/%E5%90%88%E5%90%8C.pdf?x=/y')).toBe('合同.pdf')
  // "%zz" can't be decoded, so the name stays as written.
  expect(nameFromUrl('https://files/%zz.pdf')).toBe('%zz.pdf')
})

it('never overwrites', () => {
  const taken = new Set(['合同.docx', '合同 (1).docx'])
  expect(freeName('合同.docx', (name) => taken.has(name))).toBe('合同 (2).docx')
  expect(freeName('新.docx', (name) => taken.has(name))).toBe('新.docx')
})

// Case doesn't matter, and "b.exe. ." counts because Windows drops dots and spaces at the end.
it('knows what runs', () => {
  const running = [
    'setup.exe',
    'a.BAT',
    'x.pdf.lnk',
    'run.sh',
    'a.desktop',
    'b.exe. .',
    'c.command',
    'd.settingcontent-ms',
  ]
  expect(running.filter((name) => !canRunCode(name))).toEqual([])
  expect(['a.pdf', 'exe', 'a.docx', 'a.txt', '图.png', 'a.zip'].filter(canRunCode)).toEqual([])
})
