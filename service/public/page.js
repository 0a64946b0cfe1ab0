import { phone, sessionOf } from '/session.js'

/** What the small pages of the service share: elements, calls, and how a person looks. */

export const element = (id) => document.getElementById(id)

/** Shows one of the page's sections. */
export function show(id) {
  for (const section of document.querySelectorAll('main > section')) section.hidden = section.id !== id
}

export const make = (tag, properties = {}, children = []) => {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...children)
  return made
}

/**
 * Runs what a button does, once at a time, and says what went wrong: in the question that an error names as its `place`,
 * otherwise above everything.
 */
export async function act(work) {
  const buttons = document.querySelectorAll('button')
  const problem = element('problem')
  problem.hidden = true
  for (const button of buttons) button.disabled = true
  try {
    await work()
  } catch (error) {
    const { place, message } = error
    if (place) {
      place.tell(message)
      place.focus()
    } else {
      problem.textContent = message
      problem.hidden = false
      problem.scrollIntoView({ block: 'nearest' })
    }
  } finally {
    for (const button of buttons) button.disabled = false
  }
}

/** Large pictures take their time on the way: how much has gone, in percent. */
const post = (path, headers, body, onSent) =>
  new Promise((done, failed) => {
    const request = new XMLHttpRequest()
    request.open('POST', `/${path}`)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ loaded, total }) => onSent?.(Math.floor((100 * loaded) / total))
    request.onload = () => done(request.responseText)
    request.onerror = failed
    request.send(body)
  })

const COMPANY_CHANGED = 1001

/** Resolves with the data of a call that succeeded; anything else is an error with the text for the person. */
export async function call(path, input = {}, token = '', onSent = undefined) {
  const hasFiles = input instanceof FormData
  const headers = { ...(!hasFiles && { 'Content-Type': 'application/json' }), 'X-Token': token }
  let reply
  try {
    reply = JSON.parse(await post(path, headers, hasFiles ? input : JSON.stringify(input), onSent))
  } catch {
    throw new Error('网络连接失败，请稍后再试')
  }
  if (reply.code === 200) return reply.data
  // Who has opened another company elsewhere goes on there with his phone, too.
  const { 'X-Token': renewed, ...work } = reply.data?.new_token_data ?? {}
  if (reply.code === COMPANY_CHANGED && work.staff && token === phone.session?.token) {
    phone.session = sessionOf(renewed, work)
    return call(path, input, renewed, onSent)
  }
  throw Object.assign(new Error(reply.msg), { code: reply.code, data: reply.data })
}

/** What was handed in last, with its number, until it is answered. */
let unanswered

/** The same for what somebody hands in: it counts once, however often he presses because no answer came. */
export async function handIn(path, input, token) {
  const parts = [...(input instanceof FormData ? input : Object.entries(input))]
  const inWords = ([name, value]) => [name, value instanceof File ? [value.name, value.size] : value]
  const what = JSON.stringify([path, parts.map(inWords)])
  if (unanswered?.what !== what) unanswered = { what, call_number: crypto.randomUUID() }
  const { call_number } = unanswered
  if (input instanceof FormData) input.set('call_number', call_number)
  const status = make('p', { className: 'sending', role: 'status', textContent: '正在提交…' })
  document.querySelector('main').append(status)
  const onSent = (percent) => (status.textContent = `正在提交…${percent}%`)
  try {
    const whole = input instanceof FormData ? input : { ...input, call_number }
    const data = await call(path, whole, token, onSent)
    unanswered = undefined
    return data
  } catch (error) {
    if (error.code) unanswered = undefined
    throw error
  } finally {
    status.remove()
  }
}

export function drawPerson(into, { real_name, avatar }, line) {
  const picture = into.querySelector('.avatar')
  picture.textContent = avatar ? '' : [...real_name].slice(-2).join('')
  picture.style.backgroundImage = avatar ? `url("/${encodeURI(avatar)}")` : ''
  into.querySelector('strong').textContent = real_name
  into.querySelector('.quiet').textContent = line
}
