// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { goOn } from './first-field.ts'

const radios = (name: string, chosen = '') =>
  `<div class="el-radio-group">${['a', 'b']
    .map(
      (id) => `<label class="el-radio"><input type="radio" name="${name}" id="${name}-${id}"
      ${id === chosen ? 'checked' : ''}></label>`,
    )
    .join('')}</div>`

it('goes on from field to field, once for each question, and into the next part', () => {
  // goOn asks each field whether it can be seen; jsdom lays nothing out, so here each one says
  // yes.
  Element.prototype.checkVisibility = () => true
  document.body.innerHTML = `<input id="search"><main>
    <form class="el-form"><input id="name" value="乙"><input disabled><input type="checkbox" role="switch">${radios('kind')}${radios('state', 'b')}</form>
    <form class="el-form"><textarea id="notes">写了很多</textarea></form></main>`
  document.getElementById('name')!.focus()
  // From `name` it passes the disabled input and the switch, stops at the first radio of `kind`
  // and the chosen one of `state`, then crosses into the second form. The fourth call finds
  // nothing after `notes`, so the focus stays.
  const reached = Array.from({ length: 4 }, () => {
    goOn(document.activeElement!.closest('form')!)
    return document.activeElement!.id
  })
  expect(reached).toEqual(['kind-a', 'state-b', 'notes', 'notes'])
  const { selectionStart, selectionEnd } = document.querySelector('textarea')!
  // Equal ends mean that nothing is selected: goOn selects the text of inputs only.
  expect(selectionStart).toBe(selectionEnd)
})
