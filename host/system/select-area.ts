/**
 * Lets a person mark a rectangle on a frozen picture and cuts it out at the picture's own
 * resolution. Pointer events on the cover move the rectangle, and a release offers the buttons;
 * keys and buttons all finish through one function, which removes the cover and settles the
 * promise. Areas are kept in CSS pixels and turned into picture pixels only for the cut.
 */
interface Area {
  x: number
  y: number
  width: number
  height: number
}

/**
 * Runs in the page that is captured: its frozen picture covers the window until a rectangle is chosen. Answers
 * with the cut-out as PNG bytes in Base64, or with nothing when the person gives up. It travels as text, so it
 * uses only its arguments and the page. A picture `ofScreens` lies point on point over them, whatever size its window has.
 */
export async function selectArea(
  picture: string,
  ofScreens = false,
): Promise<{ path: string; bounds: Area } | null> {
  const image = new Image()
  image.src = picture
  // The natural size is read below and is known only after decoding. A picture that can't be
  // decoded rejects the whole call.
  await image.decode()

  const make = (css: string, text = '') => {
    const element = document.createElement('div')
    element.style.cssText = css
    element.textContent = text
    return element
  }
  const button = 'padding:5px 14px;border-radius:4px;cursor:pointer;font:13px sans-serif;'
  const cover = make(
    'position:fixed;inset:0;z-index:2147483647;cursor:crosshair;overflow:hidden;user-select:none',
  )
  // The shadow spreads 9999 px outwards and darkens everything but the rectangle; the cover's
  // hidden overflow clips it.
  const frame = make(
    'position:absolute;outline:1px solid #fff;box-shadow:0 0 0 9999px rgb(0 0 0/45%);width:0',
  )
  const hint = make(
    'position:absolute;top:16px;left:50%;transform:translateX(-50%);padding:6px 14px;border-radius:4px;' +
      'background:rgb(0 0 0/70%);color:#fff;font:13px sans-serif;pointer-events:none',
    '拖动选择截图区域，Esc 取消',
  )
  const buttons = make('position:absolute;display:none;gap:8px')
  const cancel = make(`${button}background:#fff;color:#333`, '取消')
  const finish = make(`${button}background:var(--el-color-primary,#00897b);color:#fff`, '完成')
  // With a ratio of 1.5, a screen picture 2880 pixels wide is shown at 1920px. A window's picture
  // simply fills the cover.
  const size = (points: number) => (ofScreens ? `${points / devicePixelRatio}px` : '100%')
  image.style.cssText = 'position:absolute;left:0;top:0;pointer-events:none'
  image.style.width = size(image.naturalWidth)
  image.style.height = size(image.naturalHeight)
  buttons.append(cancel, finish)
  cover.append(image, frame, hint, buttons)
  document.body.append(cover)

  let area: Area = { x: 0, y: 0, width: 0, height: 0 }
  // Set only while a drag is under way; the area outlives it for the cut.
  let start: { x: number; y: number } | undefined

  const draw = (event: PointerEvent) => {
    if (!start) return
    // A captured pointer also reports places outside the window. From a start at (300, 200), a
    // move to (-50, 100) is held at x 0 and gives x 0, y 100, width 300, height 100.
    const x = Math.min(Math.max(event.clientX, 0), innerWidth)
    const y = Math.min(Math.max(event.clientY, 0), innerHeight)
    area = {
      x: Math.min(start.x, x),
      y: Math.min(start.y, y),
      width: Math.abs(x - start.x),
      height: Math.abs(y - start.y),
    }
    frame.style.left = `${area.x}px`
    frame.style.top = `${area.y}px`
    frame.style.width = `${area.width}px`
    frame.style.height = `${area.height}px`
  }
  // A picture of 2880 pixels shown 1920 wide has scale 1.5: an area at x 100, 200 wide, becomes a
  // canvas 300 wide with the picture drawn at -150. The bounds stay in CSS pixels.
  const cut = () => {
    // Its window may have grown since it was opened.
    const scale = image.naturalWidth / image.getBoundingClientRect().width
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(area.width * scale)
    canvas.height = Math.round(area.height * scale)
    canvas.getContext('2d')!.drawImage(image, -Math.round(area.x * scale), -Math.round(area.y * scale))
    return { path: canvas.toDataURL('image/png').split(',')[1]!, bounds: area }
  }

  return new Promise((resolve) => {
    const end = (done: boolean) => {
      removeEventListener('keydown', press, true)
      // The cut must come before the cover goes: a detached image measures 0 wide, and the scale
      // would be lost.
      const chosen = done && area.width > 1 && area.height > 1 ? cut() : null
      cover.remove()
      resolve(chosen)
    }
    // Every key is swallowed, so that the page beneath doesn't react while the cover lies over it.
    const press = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Escape') end(false)
      if (event.key === 'Enter') end(true)
    }
    addEventListener('keydown', press, true)
    cancel.onclick = () => end(false)
    finish.onclick = () => end(true)
    cover.ondblclick = () => end(true)
    cover.onpointermove = draw
    cover.onpointerdown = (event) => {
      // A press on a button must not start a drag: capturing the pointer would take the click away
      // from the button.
      if (buttons.contains(event.target as Node)) return
      cover.setPointerCapture(event.pointerId)
      start = { x: event.clientX, y: event.clientY }
      hint.remove()
      buttons.style.display = 'none'
    }
    cover.onpointerup = (event) => {
      if (!start) return
      // Before the start is cleared, since drawing does nothing without one.
      draw(event)
      start = undefined
      if (area.width < 2 || area.height < 2) return
      buttons.style.display = 'flex'
      // Near the area's lower right corner, but kept in view: an area ending at 980 in a window
      // 1000 high gives a top of 960, not 988.
      buttons.style.left = `${Math.max(8, area.x + area.width - 130)}px`
      buttons.style.top = `${Math.min(area.y + area.height + 8, innerHeight - 40)}px`
    }
  })
}
