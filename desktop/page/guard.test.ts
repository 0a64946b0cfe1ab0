// @vitest-environment happy-dom
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { keepBrowserAway } from './guard.ts'

// The guard listens on the window, so once is enough for all tests. With `false`, the keys for
// developer tools count as the browser's.
beforeAll(() => keepBrowserAway(false))

/** Whether the browser gets to see `ctrl+shift+Delete`. */
function reachesBrowser(keys: string, place: Element = document.body) {
  // Splits only at a `+` that something follows: `ctrl++` becomes `ctrl` and `+`, and a lone `+`
  // stays whole.
  const parts = keys.split(/\+(?=.)/)
  const key = parts.pop()!
  // `keysOf` reads letters and digits from `code` and everything else from `key`, so `a` needs
  // `KeyA` and `1` needs `Digit1`.
  const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : /^\d$/.test(key) ? `Digit${key}` : key
  const event = new KeyboardEvent('keydown', {
    key,
    code,
    ctrlKey: parts.includes('ctrl'),
    altKey: parts.includes('alt'),
    shiftKey: parts.includes('shift'),
    bubbles: true,
    cancelable: true,
  })
  // `isUseful` lets any key pass while AltGraph is held, which would make the checks for the
  // browser's keys fail.
  vi.spyOn(event, 'getModifierState').mockReturnValue(false)
  // The guard calls this spy first and then puts its own `preventDefault` on the event, so later
  // calls by the page aren't counted. `defaultPrevented` couldn't tell, because the guard makes it
  // read `false`.
  const prevented = vi.spyOn(event, 'preventDefault')
  place.dispatchEvent(event)
  return prevented.mock.calls.length === 0
}

describe('keys', () => {
  // Gives back the keys themselves, so a failing test names those that went wrong.
  const reaching = (keys: string) => keys.split(' ').filter((key) => reachesBrowser(key))

  it('do nothing that a browser would do by itself', () => {
    const ofBrowser =
      'F1 F3 F5 F6 F7 F10 F11 F12 ctrl+F5 shift+Escape shift+F5 ctrl+shift+Delete ctrl++ ctrl+- ctrl+= ctrl+0 ' +
      'ctrl+d ctrl+shift+d ctrl+f ctrl+g ctrl+h ctrl+j ctrl+n ctrl+shift+n ctrl+o ctrl+shift+o ctrl+p ctrl+shift+p ' +
      'ctrl+r ctrl+s ctrl+t ctrl+shift+t ctrl+u ctrl+shift+b ctrl+shift+i ctrl+shift+m ctrl+shift+q ctrl+shift+w ' +
      'ctrl+Tab ctrl+F4 alt+ArrowLeft alt+ArrowRight alt+Home alt+d alt+f alt+shift+i BrowserBack BrowserSearch'
    expect(reaching(ofBrowser)).toEqual([])
  })

  it('write, mark, copy and take back', () => {
    const ofPeople =
      'a shift+A 1 é 中 + Enter shift+Enter ctrl+Enter Tab shift+Tab Escape Backspace ctrl+Backspace Delete ctrl+Delete ' +
      'shift+Delete shift+Insert ctrl+Insert Home ctrl+shift+End PageDown shift+ArrowUp ctrl+shift+ArrowLeft ' +
      'alt+ArrowDown ctrl+a ctrl+c ctrl+v ctrl+shift+v ctrl+x ctrl+y ctrl+z ctrl+shift+z ContextMenu shift+F10 ' +
      'Process Dead Shift ctrl+Control ctrl+shift+Shift alt+F4'
    expect(reaching(ofPeople)).toEqual(ofPeople.split(' '))
  })

  it('still reach the page, which hears nothing of it', () => {
    const heard = vi.fn((event: Event) => {
      const before = event.defaultPrevented
      event.preventDefault()
      return [before, event.defaultPrevented]
    })
    const field = document.body.appendChild(document.createElement('textarea'))
    // The guard has already run when this listener stops the event, because it captures on the
    // window.
    field.addEventListener('keydown', (event) => (event.stopPropagation(), heard(event)))
    expect(reachesBrowser('ctrl+s', field)).toBe(false)
    // The page first finds the event unprevented, although the browser is already kept from
    // acting, and then sees its own `preventDefault` take effect.
    expect(heard).toHaveReturnedWith([false, true])
  })
})

it('follows a link where the page does, and opens no other window', () => {
  const link = document.body.appendChild(Object.assign(document.createElement('a'), { href: '#there' }))
  const reaches = (type: string, how: MouseEventInit = {}) => {
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, ...how })
    const prevented = vi.spyOn(event, 'preventDefault')
    link.dispatchEvent(event)
    return prevented.mock.calls.length === 0
  }
  // The middle button opens a link by its `auxclick`, so its `mouseup` may pass. Button 3 is above
  // 2, and there the guard stops the `mouseup`.
  const [middle, back] = [{ button: 1 }, { button: 3 }]
  expect([reaches('click'), reaches('mouseup', middle)]).toEqual([true, true])
  const kept = [reaches('click', { ctrlKey: true }), reaches('auxclick', middle), reaches('mouseup', back)]
  expect(kept).toEqual([false, false, false])
})

describe('what is dragged from elsewhere', () => {
  const shown = document.body.appendChild(document.createElement('p'))
  const field = document.body.appendChild(document.createElement('textarea'))
  // `refuse` asks for `:read-write` when a link is dragged and for `input[type=file]` when it is a
  // file. This answer makes the textarea a field for links only.
  field.matches = (selector) => selector === ':read-write'
  const files = document.body.appendChild(Object.assign(document.createElement('input'), { type: 'file' }))
  const taking = document.body.appendChild(document.createElement('p'))
  // A page takes a drag by preventing the event. `refuse` is added during capture and so runs
  // after this listener, where it finds `defaultPrevented` set.
  taking.addEventListener('dragover', (event) => event.preventDefault())
  const drag = (type: string, place: Element) => {
    // Starts as `copy`, and only `refuse` changes it, so what is left tells whether the drag was
    // turned away.
    const dataTransfer = { types: [type], dropEffect: 'copy' }
    place.dispatchEvent(
      Object.assign(new Event('dragover', { bubbles: true, cancelable: true }), { dataTransfer }),
    )
    return dataTransfer.dropEffect
  }

  it('is taken by fields and by what the page has for it, and by nothing else', () => {
    expect([drag('text/uri-list', shown), drag('Files', shown), drag('Files', field)]).toEqual(
      Array(3).fill('none'),
    )
    const taken = [drag('text/uri-list', field), drag('Files', files), drag('text/uri-list', taking)]
    expect(taken).toEqual(Array(3).fill('copy'))
  })
})
