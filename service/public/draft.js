import { make, show } from '/page.js'

/**
 * What somebody has changed in a form waits on this phone until it has been sent: words, and pictures by the names of
 * their fields. `draw` puts answers into the form, `read` says what stands there. The name tells the form and whose it is,
 * so that nobody finds what somebody else has written.
 *
 *     const draft = draftIn(element('answers'), read)
 *     await draft.begin(`form ${id} ${staff_id}`, stored, draw)
 *     draft.began() // what was stored, as `read` tells it
 *     await draft.forget() // once it has been sent
 *
 * Where a browser keeps nothing, forms work as well, as long as they are open.
 */
export function draftIn(form, read) {
  let key = ''
  let isOn = false
  /** Only what he changes is his to keep. */
  let began
  const keep = () => kept((store) => store.setItem(key, JSON.stringify(changesIn(read(), began))))
  form.addEventListener('input', () => isOn && keep())
  form.addEventListener('change', ({ target }) => {
    if (!isOn) return
    keep()
    if (isPicture(target))
      void pictures('readwrite', (store) => store.put(target.files[0], `${key} ${target.name}`))
  })
  async function forget() {
    isOn = false
    kept((store) => store.removeItem(key))
    await pictures('readwrite', (store) => store.delete(IDBKeyRange.bound(`${key} `, `${key} \uffff`)))
  }
  async function putBack(input) {
    const picture = await pictures('readonly', (store) => store.get(`${key} ${input.name}`))
    if (!picture) return
    const chosen = new DataTransfer()
    chosen.items.add(picture)
    input.files = chosen.files
    input.dispatchEvent(new Event('change'))
  }
  return {
    /** Draws the form as he left it. Where he hasn't said who he is, he is asked whether it was he. */
    async begin(name, answers, draw, { isKnown = true } = {}) {
      const isBack = key === `draft ${name}`
      key = `draft ${name}`
      isOn = false
      draw(answers)
      began = read()
      const changes = kept((store) => JSON.parse(store.getItem(key)))
      const isAsked = Object.keys(began).length > 0
      if (changes && isAsked && (isKnown || isBack || (await isHis()))) {
        draw(laidOver(answers, changes, began))
        for (const input of form.querySelectorAll('input')) if (isPicture(input)) await putBack(input)
      } else if (changes) await forget()
      isOn = true
    },
    began: () => began,
    forget,
  }
}

const isPicture = ({ type, name }) => type === 'file' && Boolean(name)
const isRecord = (value) => value?.constructor === Object

const hasLines = (value) => Array.isArray(value) && value.some(isRecord)
/** The lines of a list by their numbers, so that each goes its own way. */
const byNumber = (lines) =>
  Object.fromEntries(lines.map((line, at) => [`line ${line.id ?? `new ${at}`}`, line]))

/** What is another value than it was, records field by field and lists line by line; a line that is gone is `false`. */
const changesIn = (now, before) =>
  Object.fromEntries(
    Object.keys({ ...before, ...now }).flatMap((name) => {
      const [value = false, was] = [now[name], before[name]]
      if (JSON.stringify(value) === JSON.stringify(was)) return []
      if (hasLines(value) || hasLines(was)) return [[name, changesIn(byNumber(value), byNumber(was))]]
      return [[name, isRecord(value) && isRecord(was) ? changesIn(value, was) : value]]
    }),
  )
/** The changes on top of what is stored by now; of its lists, `began` has the lines as forms read them. */
function laidOver(answers, changes, began) {
  if (Array.isArray(began) && isRecord(changes))
    return Object.values(laidOver(byNumber(began), changes)).filter(Boolean)
  if (!isRecord(answers) || !isRecord(changes)) return changes ?? answers
  const names = Object.keys({ ...answers, ...changes })
  return Object.fromEntries(
    names.map((name) => [name, laidOver(answers[name], changes[name], began?.[name])]),
  )
}

/** Whoever holds the phone may be another one than who has begun. */
const isHis = () =>
  new Promise((tell) => {
    const button = (textContent, answer, className = '') => {
      const made = make('button', { type: 'button', textContent, className })
      made.addEventListener('click', () => {
        question.remove()
        tell(answer)
      })
      return made
    }
    const question = make('section', { id: 'left', className: 'card stack' }, [
      make('h1', { textContent: '继续上次的填写？' }),
      make('p', {
        className: 'quiet',
        textContent: '这台设备上有一份尚未提交的内容。如果不是您填写的，请重新填写，原内容将被清除。',
      }),
      button('继续填写', true, 'main'),
      button('重新填写', false),
    ])
    document.querySelector('main').append(question)
    show('left')
  })

// What comes of it; nothing where the browser is full, or isn't to keep anything. */
function kept(work) {
  try {
    return work(localStorage)
  } catch {
    return undefined
  }
}
async function pictures(mode, work) {
  try {
    const transaction = (await opened).transaction('pictures', mode)
    const done = settled(work(transaction.objectStore('pictures')))
    // Otherwise it waits for this page, which may be on its way out.
    transaction.commit()
    return await done
  } catch {
    return undefined
  }
}
const settled = (request) =>
  new Promise((done, failed) => {
    request.onsuccess = () => done(request.result)
    request.onerror = () => failed(request.error)
  })
/** Open from the start, so that a picture is kept as soon as it has been chosen. */
const opened = openPictures().catch(() => undefined)
async function openPictures() {
  const opening = indexedDB.open('drafts')
  opening.onupgradeneeded = () => opening.result.createObjectStore('pictures')
  return settled(opening)
}
