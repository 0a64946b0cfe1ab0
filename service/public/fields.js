import { make } from '/page.js'

// What forms on a phone are filled in with: each has a control, and reads what is in it.

/** Province, city and district, one below the other. */
export function placeInput(value, regions, levels) {
  const box = make('span', { className: 'stack' })
  const draw = (codes) =>
    box.replaceChildren(
      ...[0, ...codes].slice(0, levels).flatMap((parent, level) => {
        const within = regions.filter(({ pcode }) => pcode === parent)
        if (!within.length) return []
        const select = choices(
          within.map(({ code, name }) => [code, name]),
          codes[level],
        )
        select.addEventListener('change', () =>
          draw([...codes.slice(0, level), Number(select.value)].filter(Boolean)),
        )
        return select
      }),
    )
  draw(value.map(Number))
  return { control: box, read: () => [...box.children].map(({ value }) => Number(value)).filter(Boolean) }
}

export function choices(options, value) {
  const select = make(
    'select',
    {},
    [['', '请选择'], ...options].map(([value, textContent]) => make('option', { value, textContent })),
  )
  select.value = value ?? ''
  return select
}

export function boxes(options, chosen) {
  const inputs = options.map(([value]) =>
    make('input', { type: 'checkbox', value, checked: chosen.includes(value) }),
  )
  const control = make(
    'span',
    { className: 'choices' },
    inputs.map((input, at) => make('label', {}, [input, options[at].at(-1)])),
  )
  return { control, read: () => inputs.filter(({ checked }) => checked).map(({ value }) => value) }
}

/** A place to sign by hand; false as long as nobody has. */
export function signaturePad() {
  const canvas = make('canvas', { width: 400, height: 200, className: 'signature' })
  const pen = Object.assign(canvas.getContext('2d'), { lineWidth: 4, lineCap: 'round' })
  let isSigned = false
  const at = ({ offsetX, offsetY }) => [
    (offsetX * 400) / canvas.clientWidth,
    (offsetY * 200) / canvas.clientHeight,
  ]
  canvas.addEventListener('pointerdown', (event) => {
    canvas.setPointerCapture(event.pointerId)
    pen.beginPath()
    pen.moveTo(...at(event))
  })
  canvas.addEventListener('pointermove', (event) => {
    if (!event.buttons) return
    isSigned = true
    pen.lineTo(...at(event))
    pen.stroke()
  })
  return { canvas, read: async () => isSigned && new Promise((done) => canvas.toBlob(done)) }
}
