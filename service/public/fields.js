import { make } from '/page.js'

// What forms on a phone are filled in with: each has a control, and reads what is in it.

const FIELDS = 'input, select, textarea'
let questions = 0

/**
 * A question with its control: whoever doesn't see it hears its name, and what is wrong stands beside it.
 *
 *     const { box, tell, focus } = question('* 姓名', control, { hint: '与证件一致' })
 *     tell('请填写姓名') // and '' once it is right
 */
export function question(title, control, { hint = '' } = {}) {
  const id = `question-${++questions}`
  const wrong = make('small', { id: `${id}-wrong`, className: 'wrong', role: 'alert', hidden: true })
  const fields = () => (control.matches(FIELDS) ? [control] : [...control.querySelectorAll(FIELDS)])
  const [first, ...others] = fields()
  // A province has a name of its own, below that of the place, also while nothing else can be chosen.
  const isOne = first && !others.length && !first.ariaLabel
  const name = make(isOne ? 'label' : 'span', { id, className: 'name', textContent: title })
  const noted = hint ? [make('small', { id: `${id}-hint`, textContent: hint })] : []
  if (isOne) name.htmlFor = first.id = `${id}-field`
  else {
    control.setAttribute('role', 'group')
    control.setAttribute('aria-labelledby', id)
  }
  const described = isOne ? first : control
  described.setAttribute('aria-describedby', [...noted, wrong].map((one) => one.id).join(' '))
  function tell(why) {
    wrong.textContent = why
    wrong.hidden = !why
    for (const field of fields()) field.ariaInvalid = why ? 'true' : null
  }
  // Whoever is putting it right needn't read on what was wrong.
  control.addEventListener('input', () => tell(''))
  return {
    box: make('div', { className: 'question' }, [name, control, ...noted, wrong]),
    tell,
    focus() {
      const empty = fields().find((field) => !field.value) ?? fields()[0]
      empty?.focus({ preventScroll: true })
      name.scrollIntoView({ block: 'center' })
    },
  }
}

const LEVELS = ['省份', '城市', '区县']
/** Province, city and district, one below the other. */
export function placeInput(value, regions, levels) {
  const control = make('span', { className: 'stack' })
  /** What can be chosen on a level, and below; what stands above stays as it is, and keeps the focus. */
  function draw(level, codes) {
    for (const below of [...control.children].slice(level)) below.remove()
    const parent = level ? Number(control.children[level - 1].value) : 0
    const within = regions.filter(({ pcode }) => pcode === parent)
    if (level === levels || !within.length || (level && !parent)) return
    const select = choices(
      within.map(({ code, name }) => [code, name]),
      codes[level],
    )
    select.ariaLabel = LEVELS[level]
    select.addEventListener('change', () => draw(level + 1, []))
    control.append(select)
    draw(level + 1, codes)
  }
  draw(0, value.map(Number))
  return {
    control,
    read: () => [...control.children].map(({ value }) => Number(value)).filter(Boolean),
  }
}

export function choices(options, value) {
  const select = make(
    'select',
    {},
    [['', '请选择'], ...options].map(([value, textContent]) => make('option', { value, textContent })),
  )
  select.value = value ?? ''
  // Some codes stand for nothing.
  if (select.selectedIndex < 0) select.value = ''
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

/** A picture taken or chosen on the phone; one that has arrived before, at this address, is shown. */
export function pictureInput(name, address = '') {
  const input = make('input', { type: 'file', name, accept: '.png,.jpg,.jpeg' })
  const shown = make('img', { alt: '已选择的图片', src: address, hidden: !address })
  input.addEventListener('change', () => {
    const [file] = input.files
    URL.revokeObjectURL(shown.src)
    shown.src = file ? URL.createObjectURL(file) : address
    shown.hidden = !file && !address
  })
  return {
    control: make('span', { className: 'picture' }, [shown, input]),
  }
}

/** Who only touches the field hasn't signed: that takes a line of this length, on a pad 400 wide. */
const SHORTEST = 40
/**
 * A place to sign by hand. Whoever swipes over it moves the page: a finger writes after it has tapped there. `read` gives
 * the address that holds the picture, or nothing as long as nobody has signed.
 */
export function signaturePad() {
  const canvas = make('canvas', { width: 400, height: 200, className: 'signature', ariaLabel: '签名区域' })
  const invitation = make('span', { className: 'invitation', textContent: '点击此处，然后签名' })
  // It has its place from the start, so that the button below doesn't move away from who signs.
  const wipe = make('button', {
    ...{ type: 'button', className: 'link', textContent: '清空' },
    style: 'visibility: hidden',
  })
  const pen = Object.assign(canvas.getContext('2d'), { lineWidth: 4, lineCap: 'round' })
  let written = 0
  let last
  const at = ({ offsetX, offsetY }) => [
    (offsetX * canvas.width) / canvas.clientWidth,
    (offsetY * canvas.height) / canvas.clientHeight,
  ]
  const isOpen = () => canvas.classList.contains('open')
  function open() {
    canvas.classList.add('open')
    invitation.hidden = true
    wipe.style.visibility = ''
  }
  canvas.addEventListener('click', open)
  canvas.addEventListener('pointerdown', (event) => {
    if (event.pointerType === 'mouse') open()
    if (!isOpen()) return
    canvas.setPointerCapture(event.pointerId)
    last = at(event)
  })
  canvas.addEventListener('pointermove', (event) => {
    if (!event.buttons || !last) return
    const next = at(event)
    pen.beginPath()
    pen.moveTo(...last)
    pen.lineTo(...next)
    pen.stroke()
    written += Math.hypot(next[0] - last[0], next[1] - last[1])
    last = next
  })
  for (const end of ['pointerup', 'pointercancel'])
    canvas.addEventListener(end, () => {
      last = undefined
      if (written >= SHORTEST) canvas.dispatchEvent(new Event('input', { bubbles: true }))
    })
  wipe.addEventListener('click', () => {
    pen.clearRect(0, 0, canvas.width, canvas.height)
    written = 0
  })
  return {
    control: make('span', { className: 'pad' }, [canvas, invitation, wipe]),
    read: () => (written < SHORTEST ? '' : canvas.toDataURL('image/png')),
  }
}
