import { cellText, type Column } from './columns.ts'

/** In pixels, as the styles of a table have it. */
const HINT = 20
/** A longer text is cut, unless its column says otherwise. */
const LONGEST = 280
/** What moves keeps room for two ordinary columns. */
const LEAST_ROOM = 230

const WIDE_SIGN = /[\u2e80-\uffef]/g
/** About as long as it is drawn: a Chinese sign takes as much as two others. */
export const lengthOf = (line: string) => line.length + (line.match(WIDE_SIGN)?.length ?? 0)
const longest = (texts: readonly string[]) =>
  texts
    .flatMap((text) => text.split('\n'))
    .reduce((most, line) => (lengthOf(line) > lengthOf(most) ? line : most), '')

/** Tells how wide texts are drawn on the page. */
function pen() {
  const pen = document.createElement('canvas').getContext('2d')
  if (pen) pen.font = getComputedStyle(document.body).font
  return (text: string) => Math.ceil(pen?.measureText(text).width ?? 0)
}
/** What the columns need by themselves: unless it says how wide it is, each is as wide as what stands in it. */
export function ownWidths<Row>(columns: readonly Column<Row>[], rows: readonly Row[], sides: number) {
  const width = pen()
  return columns.map((column) => {
    if (column.width) return column.width
    const isText = (row: Row) => column.text ?? typeof row[column.key] !== 'object'
    const texts = rows.filter(isText).map((row) => cellText(column, row))
    const label = width(longest([column.label])) + (column.hint ? HINT : 0)
    const { extra, longest: most = LONGEST } = column
    const inside = extra
      ? Math.max(...rows.map((row) => width(cellText(column, row)) + extra(row)))
      : width(longest(texts))
    const fitting = Math.min(Math.max(label, inside), most) + 2 * sides + 1
    return Math.max(fitting, column.minWidth ?? 0)
  })
}

export interface Sized {
  /** As wide as it would be by itself. */
  own: number
  /** It takes no more than that. */
  firm?: boolean
  /** It takes less where all are in sight then. */
  least?: number
  fixed?: Column<object>['fixed']
  beside?: number
}
/** A column in its place: those that stand still have a distance to that side of the table. */
export interface Placed {
  width: number
  stands?: { side: 'left' | 'right'; at: number }
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, one) => total + one, 0)

/** Widths that are this much more, or less, in whole pixels; each takes its share by weight. */
function changed(widths: readonly number[], by: number, weights: readonly number[]) {
  let [left, weight] = [by, sum(weights)]
  return widths.map((width, at) => {
    const share = weight ? Math.round((left * weights[at]!) / weight) : 0
    left -= share
    weight -= weights[at]!
    return width + share
  })
}
/** How many have room, from the first one on. */
function fitting(widths: readonly number[], room: number) {
  const over = widths.findIndex((_, at) => sum(widths.slice(0, at + 1)) > room)
  return over < 0 ? widths.length : over
}

/**
 * Columns that are fixed stand still as long as that leaves enough room for the others. The last one at the left says whose
 * row it is, and always does.
 */
function standing(columns: readonly Sized[], room: number) {
  const at = (side: Sized['fixed']) => columns.filter(({ fixed }) => fixed === side)
  const [name, ...others] = at('left').reverse()
  const stand = new Set(name ? [...at('always'), name] : at('always'))
  const least = Math.max(LEAST_ROOM, ...at(undefined).map(({ own }) => own))
  let left = room - sum([...stand].map(({ own }) => own))
  for (const column of [...at('right').reverse(), ...others]) {
    left -= column.own
    if (left < Math.max(least, column.beside ?? 0)) break
    stand.add(column)
  }
  return stand
}

/**
 * How wide columns are in the room in which they move. None is wider than that unless it says so, spare room is shared, and
 * neither before nor after scrolling is one cut by those that stand still. Once it has been scrolled past some that stood
 * still before it, a column has their room, too.
 */
function spread(columns: readonly Sized[], room: number, isCovered: boolean, passed: readonly number[]) {
  const own = columns.map(({ own, firm }) => (firm ? own : Math.min(own, room)))
  const spare = room - sum(own)
  if (spare >= 0) {
    const elastic = own.map((width, at) => (columns[at]!.firm ? 0 : width))
    return changed(own, spare, sum(elastic) ? elastic : own)
  }
  const needless = own.map((width, at) => Math.max(0, width - (columns[at]!.least ?? width)))
  if (sum(needless) + spare >= 0) return changed(own, spare, needless)

  /** Those from one to another take so much more. */
  const stretched = (widths: readonly number[], from: number, to: number, by: number) =>
    changed(
      widths,
      by,
      widths.map((width, at) => (at >= from && at < to ? width : 0)),
    )
  const first = isCovered ? fitting(own, room) : 0
  const begun = stretched(own, 0, first, room - sum(own.slice(0, first)))
  const last = begun.findIndex((_, at) => sum(begun.slice(at)) <= room + passed[at]!)
  // The last one alone may need more than there is.
  if (last < 0) return begun
  const rest = room + passed[last]! - sum(begun.slice(last))
  return stretched(begun, Math.max(first, last), own.length, rest)
}

/** Places the columns of a table next to each other. */
export function place(columns: readonly Sized[], room: number): Placed[] {
  const stand = standing(columns, room)
  const widthOf = (some: readonly Sized[]) => sum(some.map(({ own }) => own))
  const moving = columns.filter((column) => !stand.has(column))
  const isCovered = [...stand].some(({ fixed }) => fixed === 'right')
  const passed = moving.map((column) =>
    widthOf(
      columns.slice(0, columns.indexOf(column)).filter((one) => one.fixed === 'right' && stand.has(one)),
    ),
  )
  const widths = spread(moving, room - widthOf([...stand]), isCovered, passed)
  return columns.map((column, at) => {
    if (!stand.has(column)) return { width: widths[moving.indexOf(column)]! }
    const side = column.fixed === 'right' ? 'right' : 'left'
    const outside = side === 'right' ? columns.slice(at + 1) : columns.slice(0, at)
    return {
      width: column.own,
      stands: { side, at: widthOf(outside.filter((one) => stand.has(one))) },
    }
  })
}
