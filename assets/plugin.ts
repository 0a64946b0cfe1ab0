/*
 * Draws the application's images as SVG and hands them to Vite. `catalogue` joins the icon tables
 * with the pictures on disk into lists of names, and `draw` turns a theme, folder and stem into
 * one drawing. A build emits the drawings as assets, the development server draws them on request,
 * and pages get the names from a virtual module.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { colourOf, type ImageSet, themes } from './tints.ts'
import { tables } from './icons/index.ts'

const VIRTUAL = 'virtual:images'
const pictures = join(import.meta.dirname, 'pictures')
const sets = Object.keys(themes) as ImageSet[]

interface IconSet {
  icons: Record<string, { body: string; width?: number; height?: number }>
  aliases?: Record<string, { parent: string }>
  width?: number
  height?: number
}
/**
 * The icon set is loaded at the first icon and then kept; pictures are read from disk at each
 * call.
 */
let iconSet: IconSet | undefined
const loadIcons = () =>
  (iconSet ??= createRequire(import.meta.url)('@iconify-json/fluent/icons.json') as IconSet)

/** Pictures that carry a screen are drawn by hand; `{primary}` and its like stand for the theme's colours. */
function drawPicture(folder: string, file: string, set: ImageSet) {
  const drawing = readFileSync(join(pictures, folder, file), 'utf8')
  return drawing.replace(/\{(\w+)\}/g, (whole, name: string) =>
    name in themes[set] ? colourOf(name, set) : whole,
  )
}

function drawIcon(name: string, tint: string, set: ImageSet) {
  const all = loadIcons()
  // An alias is followed one step, to its parent's body; if neither is an icon, the error below
  // names what was asked for.
  const icon = all.icons[name] ?? all.icons[all.aliases?.[name]?.parent ?? '']
  if (!icon) throw new Error(`The icon set has no "${name}"`)
  const width = icon.width ?? all.width ?? 16
  const height = icon.height ?? all.height ?? 16
  const size = `xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"`
  if (!/^(tile|soft)-/.test(tint))
    return `<svg ${size} viewBox="0 0 ${width} ${height}" color="${colourOf(tint, set)}">${icon.body}</svg>`
  // A tile grows the view box, not the image: an icon 20 wide gets 7.2 of room on each side and a
  // side of 34.4, still shown at width 20. The side comes from the width alone, so a tile expects
  // a square icon.
  const room = width * 0.36
  const side = width + room * 2
  // Both prefixes are five characters long, so `slice(5)` leaves the colour: 'tile-red' gives a
  // red ground under white.
  const [ground, ink] = tint.startsWith('soft-')
    ? [themes[set].faint, colourOf(tint.slice(5), set)]
    : [colourOf(tint.slice(5), set), '#fff']
  return (
    `<svg ${size} viewBox="0 0 ${side} ${side}" color="${ink}">` +
    `<rect width="${side}" height="${side}" rx="${side * 0.24}" fill="${ground}"/>` +
    `<g transform="translate(${room} ${room})">${icon.body}</g></svg>`
  )
}

const stemOf = (name: string) => name.replace(/\.\w+$/, '')

/** The drawings of a folder, by the name that screens ask for: `empty.svg` is "empty.png", `1.gif.svg` is "1.gif". */
function drawnByHand(folder: string): Record<string, string> {
  if (!existsSync(join(pictures, folder))) return {}
  return Object.fromEntries(
    readdirSync(join(pictures, folder)).map((file) => {
      const name = file.replace(/\.svg$/, '')
      return [name.includes('.') ? name : `${name}.png`, file]
    }),
  )
}

/** Every image, as folder to the names that screens use, with their extensions. */
export function catalogue(): Record<string, string[]> {
  // A folder may have only a table or only pictures; the set lists one with both once.
  const folders = new Set([...Object.keys(tables), ...readdirSync(pictures)])
  return Object.fromEntries(
    [...folders].map((folder) => [folder, Object.keys({ ...tables[folder], ...drawnByHand(folder) }).sort()]),
  )
}

export function draw(set: ImageSet, folder: string, stem: string): string {
  const of = <T>(table: Record<string, T> | undefined) =>
    Object.entries(table ?? {}).find(([name]) => stemOf(name) === stem)?.[1]
  const drawing = of(drawnByHand(folder))
  if (drawing) return drawPicture(folder, drawing, set)
  const row = of(tables[folder])
  if (!row) throw new Error(`No image ${folder}/${stem}`)
  return drawIcon(row[0], row[1], set)
}

/**
 * The images that ship with the pages. The names that screens ask for are one table for each folder;
 * the files are drawn while building, once for each theme, as `images/<set>/<folder>/<name>.svg`.
 */
export function images(): Plugin {
  return {
    name: 'velqa-images',
    // By Rollup's convention, the leading `\0` keeps other plugins from treating the id as a file.
    resolveId: (id) => (id === VIRTUAL ? `\0${VIRTUAL}` : undefined),
    load(id) {
      if (id !== `\0${VIRTUAL}`) return
      return `export default ${JSON.stringify(catalogue())}`
    },
    generateBundle() {
      for (const [folder, names] of Object.entries(catalogue()))
        for (const stem of new Set(names.map(stemOf)))
          for (const set of sets)
            this.emitFile({
              type: 'asset',
              fileName: `images/${set}/${folder}/${stem}.svg`,
              source: draw(set, folder, stem),
            })
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        // The address has to end in `.svg`; with `?v=1` behind it the request goes on to the next
        // handler.
        const found = /\/images\/([^/]+)\/([^/]+)\/([^/]+)\.svg$/.exec(request.url ?? '')
        if (!found) return next()
        response.setHeader('content-type', 'image/svg+xml')
        response.end(draw(found[1] as ImageSet, found[2]!, found[3]!))
      })
    },
  }
}
