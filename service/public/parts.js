import { boxes, choices, pictureInput, placeInput, question } from '/fields.js'
import { call, make } from '/page.js'

/** A control for the field, with what it holds now. */
function controlFor({ f, kind, options }, value, regions) {
  if (kind === 'city' || kind === 'region') return placeInput(value || [], regions, kind === 'city' ? 2 : 3)
  if (kind === 'boxes') return boxes(options, value || [])
  if (kind === 'picture') return pictureInput(f, value && `/storage/${value}`)
  const control =
    kind === 'choice' ? choices(options, value) : make('input', { type: kind, value: value ?? '' })
  return { control, read: () => control.value }
}

/** Some fields as a card, and what is in them. */
function card(fields, answers, { regions }) {
  const asked = fields.map((field) => {
    const { f, n, p, r } = field
    const control = controlFor(field, answers[f], regions)
    return { f, ...control, ...question(`${r ? '* ' : ''}${n}`, control.control, { hint: p }) }
  })
  const read = () => Object.fromEntries(asked.flatMap(({ f, read }) => (read ? [[f, read()]] : [])))
  const card = make('div', { className: 'card stack' }, asked.map(({ box }) => box)) // prettier-ignore

  /** What can't be right is said as soon as he goes on to another question. */
  let looks = 0
  card.addEventListener('focusout', async ({ target, relatedTarget }) => {
    if (target.closest('.question')?.contains(relatedTarget)) return
    const look = ++looks
    const told = read()
    const faults = await call('phone/entry.Registration/check', { told }).catch(() => undefined)
    if (!faults || look !== looks) return
    for (const { f, tell } of asked) if (String(told[f] ?? '')) tell(faults[f] ?? '')
  })
  return { card, read, find: (field) => asked.find(({ f }) => f === field) }
}

const isFilled = (answers) => Object.values(answers).some((value) => String(value ?? ''))

/** A part to fill in: one card, or as many as he has lines. */
function partOf({ title, list, fields }, answers, about) {
  const part = make('section', { className: 'stack' }, [make('h2', { textContent: title })])
  if (!list) {
    const only = card(fields, answers ?? {}, about)
    part.append(only.card)
    return { part, read: only.read, find: (_, field) => only.find(field) }
  }
  const lines = new Set()
  const more = make('button', { type: 'button', textContent: `添加${title}` })
  function add(answer) {
    // A line that is known keeps its number.
    const line = { ...card(fields, answer, about), known: answer.id ? { id: answer.id } : {} }
    const remove = make('button', { type: 'button', className: 'link', textContent: '删除' })
    remove.addEventListener('click', () => {
      lines.delete(line)
      line.card.remove()
      // A line that is gone is a change as well.
      part.dispatchEvent(new Event('change', { bubbles: true }))
      more.focus()
    })
    line.card.prepend(make('div', { className: 'line' }, [make('strong', { textContent: title }), remove]))
    lines.add(line)
    more.before(line.card)
  }
  part.append(more)
  more.addEventListener('click', () => add({}))
  for (const answer of answers ?? []) add(answer)
  // A line without a word in it was opened by mistake.
  const filled = () => [...lines].filter(({ read }) => isFilled(read()))
  return {
    part,
    read: () => filled().map(({ read, known }) => ({ ...read(), ...known })),
    find: (line, field) => filled()[line]?.find(field),
  }
}

/**
 * Parts of somebody's file, to fill in below each other. `find` is the question that a refusal is about, and `body` what is
 * sent: the answers with those that stood there before, so that only what he has changed is written, and the pictures by
 * their fields.
 *
 *     const form = partsIn(element('asked'))
 *     form.draw(parts, answers, { regions })
 *     await handIn('…', form.body(draft.began()), token)
 */
export function partsIn(box) {
  let drawn = {}
  const read = () => Object.fromEntries(Object.entries(drawn).map(([part, { read }]) => [part, read()]))
  return {
    read,
    draw(parts, answers, about) {
      drawn = Object.fromEntries(parts.map((one) => [one.part, partOf(one, answers[one.part], about)]))
      box.replaceChildren(
        ...parts.flatMap(({ part, known = [] }) => [
          drawn[part].part,
          ...(known.length
            ? [make('p', { className: 'quiet', textContent: `档案中已有：${known.join('；')}` })]
            : []),
        ]),
      )
    },
    find(refusal) {
      // Most are about no question.
      const { part, line, field } = refusal ?? {}
      return drawn[part]?.find(line, field)
    },
    body(began) {
      const body = new FormData()
      body.set('answers', JSON.stringify(read()))
      body.set('began', JSON.stringify(began))
      for (const { name, files } of box.querySelectorAll('input[type=file]'))
        if (files[0]) body.set(name, files[0])
      return body
    },
  }
}
