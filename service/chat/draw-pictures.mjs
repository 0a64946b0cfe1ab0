// Draws the stickers, the covers of greeting cards and the pictures of the first conversations into
// `service/public/pictures`: `node service/chat/draw-pictures.mjs`.
// They are kept as pictures, because clients send stickers on as bitmaps.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'

/**
 * Resolved against this script, so the icon set is found from any working directory. Its `icons`
 * maps a name to the inner markup, and the width and height at its top hold for icons that bring
 * none of their own.
 */
const icons = JSON.parse(
  readFileSync(new URL('../../node_modules/@iconify-json/fluent/icons.json', import.meta.url)),
)
/**
 * Wraps the bare body in an `svg` whose viewBox is the icon's own size, so the CSS of a page can
 * scale it freely. A name that isn't in the set throws while it is taken apart, which stops the
 * script instead of leaving a picture empty.
 */
const icon = (name) => {
  const { body, width = icons.width, height = icons.height } = icons.icons[name]
  return `<svg viewBox="0 0 ${width} ${height}" xmlns="http://www.w3.org/2000/svg">${body}</svg>`
}

/** File, icon, colours from top to bottom, caption. */
const STICKERS = [
  ['laugh', 'emoji-laugh-24-filled', '#ffd75e', '#ff9f1c', '哈哈哈'],
  ['smile', 'emoji-smile-slight-24-filled', '#ffe27a', '#ffb703', '你好呀'],
  ['surprise', 'emoji-surprise-24-filled', '#9bdcff', '#3a9bdc', '真的吗'],
  ['sad', 'emoji-sad-24-filled', '#a9c4ff', '#5b7fd6', '太难了'],
  ['angry', 'emoji-angry-24-filled', '#ff9a8b', '#e5484d', '生气了'],
  ['meh', 'emoji-meh-24-filled', '#d7dde5', '#8b97a8', '无语了'],
  ['heart', 'heart-48-filled', '#ff9ab5', '#f0386b', '爱了爱了'],
  ['sleep', 'sleep-24-filled', '#c3b5ff', '#7a5af5', '晚安'],
  ['received', 'checkmark-circle-48-filled', '#6fe3cf', '#00a68c', '收到'],
  ['thanks', 'handshake-32-filled', '#ffcf8a', '#e8833a', '辛苦啦'],
  ['like', 'thumb-like-48-filled', '#8ad0ff', '#2f86d6', '点赞'],
  ['go', 'rocket-48-filled', '#ffab91', '#f4511e', '冲鸭'],
  ['coffee', 'drink-coffee-24-filled', '#d9b48f', '#8d5a35', '喝杯咖啡'],
  ['off', 'weather-moon-48-filled', '#b4bfff', '#5661c9', '下班啦'],
  ['idea', 'lightbulb-48-filled', '#ffe98a', '#f2a900', '有想法'],
  ['cheer', 'trophy-48-filled', '#ffdf80', '#e09a00', '真厉害'],
]

/**
 * The gradient sits in an `svg` without size and is reached by its id, so the icon's markup stays
 * as it is. The rule on `svg *` wins over fill attributes in that markup. The caption's white
 * stroke is painted before the fill, so just its outer half shows around the letters. The body has
 * no background, which leaves the rest of the sticker transparent.
 */
const sticker = ([, name, from, to, caption]) => `
  <style>
    body { margin: 0; width: 200px; height: 200px; display: grid; justify-items: center; align-content: center; gap: 8px }
    .shape { width: 132px; height: 132px; color: transparent;
      filter: drop-shadow(0 0 2px #fff) drop-shadow(0 0 2px #fff) drop-shadow(0 3px 4px #0003) }
    svg { width: 100%; height: 100%; display: block }
    svg * { fill: url(#tint) }
    b { font: 900 32px/1 'Noto Sans CJK SC'; color: ${to}; -webkit-text-stroke: 8px #fff; paint-order: stroke fill;
      filter: drop-shadow(0 1px 2px #0003) }
  </style>
  <svg style="position:absolute;width:0;height:0"><linearGradient id="tint" x1="0" y1="0" x2="0" y2="1">
    <stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></svg>
  <div class="shape">${icon(name)}</div><b>${caption}</b>`

/** File, background, icons scattered over it. */
const COVERS = [
  [
    'birthday',
    '#ffe3ec',
    '#ffc2d4',
    '#ff7da3',
    ['balloon-24-filled', 'food-cake-24-filled', 'gift-24-filled'],
  ],
  [
    'anniversary',
    '#def7f1',
    '#aee9dc',
    '#2cb89c',
    ['ribbon-24-filled', 'star-48-filled', 'sparkle-48-filled'],
  ],
]
/**
 * Left and top in percent, size in pixels, turn in degrees. The cover's icons take these places in
 * turn, so with three names the fourth place shows the first again. Larger ones are more opaque:
 * 64 pixels give 0.35 + 0.5 = 0.85, 20 pixels about 0.51.
 */
const PLACES = [
  [4, 12, 64, -12], [20, 60, 40, 8], [13, 30, 26, 20], [33, 8, 34, -6], [62, 10, 36, 10],
  [80, 14, 62, 14], [72, 58, 42, -10], [89, 62, 30, 6], [2, 66, 34, -18], [50, 4, 20, 0],
] // prettier-ignore

const cover = ([, from, to, tint, names]) => `
  <style>
    body { margin: 0; width: 600px; height: 260px; position: relative; overflow: hidden;
      background: radial-gradient(circle at 50% 55%, #fff 0 17%, #fff6 17.5% 26%, transparent 26.5%),
        linear-gradient(135deg, ${from}, ${to}) }
    div { position: absolute; color: ${tint} }
    svg { width: 100%; height: 100%; display: block }
  </style>
  ${PLACES.map(
    ([x, y, size, turn], i) =>
      `<div style="left:${x}%;top:${y}%;width:${size}px;height:${size}px;transform:rotate(${turn}deg);opacity:${0.35 + (size / 64) * 0.5}">
        ${icon(names[i % names.length])}</div>`,
  ).join('')}`

/** What people show one another: a chart and a sketch of a screen. */
const SALES = [['一月', 62], ['二月', 48], ['三月', 91], ['四月', 78], ['五月', 104], ['六月', 126]] // prettier-ignore
const chart = `
  <style>
    body { margin: 0; width: 720px; height: 420px; background: #fff; font: 16px 'Noto Sans CJK SC'; color: #1f2d3d }
    h1 { font-size: 22px; margin: 24px 32px 0 } p { margin: 4px 32px; color: #8492a6 }
    div { position: absolute; inset: 110px 40px 32px; display: flex; align-items: flex-end; justify-content: space-between }
    span { width: 72px; text-align: center } i { display: block; margin: 6px 0; border-radius: 6px 6px 0 0; background: linear-gradient(#3ec8b1, #009f87) }
  </style>
  <h1>上半年签约额</h1><p>单位：万元</p>
  <div>${SALES.map(([month, sum]) => `<span>${sum}<i style="height:${sum * 1.8}px"></i>${month}</span>`).join('')}</div>`
/**
 * The `hr` stands for a table: its background repeats every 40 pixels, the upper half grey and the
 * lower white, so 150 pixels show almost four rows.
 */
const sketch = `
  <style>
    body { margin: 0; width: 640px; height: 420px; background: #eef2f6; font: 15px 'Noto Sans CJK SC'; color: #1f2d3d }
    main { position: absolute; inset: 28px; background: #fff; border-radius: 12px; overflow: hidden; box-shadow: 0 8px 24px #0002; display: flex }
    nav { width: 120px; background: #009f87; color: #fff; padding: 20px 0 } nav b { display: block; padding: 12px 20px; font-weight: 400 }
    nav b:first-child { background: #fff3; font-weight: 700 } section { flex: 1; padding: 24px; display: grid; grid-template-columns: 1fr 1fr 1fr; gap: 14px; align-content: start }
    h2 { grid-column: 1/4; margin: 0; font-size: 20px } div { border-radius: 10px; padding: 16px; background: #e8f7f4 } strong { display: block; font-size: 26px; color: #009f87 }
    hr { grid-column: 1/4; width: 100%; height: 150px; border: 0; margin: 0; border-radius: 10px; background: linear-gradient(#f4f7fa 50%, #fff 0) 0 0/100% 40px }
  </style>
  <main><nav>${['首页', '考勤', '审批', '日志', '公告'].map((one) => `<b>${one}</b>`).join('')}</nav>
  <section><h2>早上好，今天也要加油</h2>
  ${[['待我审批', 3], ['今日出勤', 28], ['未读公告', 1]].map(([name, n]) => `<div>${name}<strong>${n}</strong></div>`).join('')}<hr></section></main>` // prettier-ignore

const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
})
// A picture that fails must still reach the `finally` below, or the browser would be left running.
try {
  const page = await browser.newPage()
  // One page serves all the pictures, each replacing the content of the one before. The size has
  // to match the one that the body in the markup has, as the screenshot takes just the viewport.
  const draw = async (name, width, height, html) => {
    await page.setViewportSize({ width, height })
    await page.setContent(html)
    // Waits for fonts that are still loading. The pages name Noto Sans CJK SC without bringing it,
    // so it has to be installed where this runs, or the captions come out in another font.
    await page.evaluate(() => document.fonts.ready)
    // Without `omitBackground` the browser puts white behind the stickers. Covers, chart and
    // sketch paint a background themselves.
    const png = await page.screenshot({ omitBackground: true, type: 'png' })
    // Replaces a picture of the same name; the folder has to exist already.
    writeFileSync(join(import.meta.dirname, '../public/pictures', `${name}.png`), png)
  }
  // Awaited one by one, because drawings at the same time would overwrite each other's content on
  // the shared page.
  for (const one of STICKERS) await draw(one[0], 200, 200, sticker(one))
  for (const one of COVERS) await draw(one[0], 600, 260, cover(one))
  // A bar is 1.8 pixels high per unit: 126 gives 226.8 of the 278 pixels between the insets, and
  // the figure and the month need the rest. Much larger sums need a smaller factor.
  await draw('sales-chart', 720, 420, chart)
  await draw('home-sketch', 640, 420, sketch)
} finally {
  await browser.close()
}
