import places from 'china-area-data/data.json' with { type: 'json' }
import { dictionary } from './dictionaries.ts'

const COUNTRY = '86'

const all = Object.entries<Record<string, string>>(places).flatMap(([parent, within]) =>
  Object.entries(within).map(([code, name]) => ({
    code: Number(code),
    pcode: parent === COUNTRY ? 0 : Number(parent),
    name,
  })),
)

/** Provinces, their cities and districts, each with the one that it belongs to; provinces have 0. */
export const regions = () => all
const names = new Map(all.map(({ code, name }) => [code, name]))
// Between a city of its own standing and its districts stands the city once more.
for (const { code, pcode, name } of all)
  if (/^(市辖区|县)$/.test(name) && names.get(pcode)!.endsWith('市') && pcode % 10_000 === 0)
    names.set(code, names.get(pcode)!)
export const regionNames = (codes: number[]) => codes.map((code) => names.get(code) ?? '')
/** As people write it: a city that is its own province stands there once. */
export const asPlace = (names: readonly (string | number)[], between = '') =>
  [...new Set(names)].filter(Boolean).join(between)

const below = new Map<number, typeof all>()
for (const region of all) below.set(region.pcode, [...(below.get(region.pcode) ?? []), region])
/** Whether it goes down as far as it is asked for, or as far as there is anything. */
export const isWholePlace = (codes: number[], levels: number) =>
  codes.length >= levels || !below.has(codes.at(-1) ?? 0)

const PEOPLES = dictionary('民族').map(({ title }) => (title.length > 2 ? title.replace('族', '族?') : title))
const AUTONOMOUS = new RegExp(`(?<=^.{2,})(?:${PEOPLES.join('|')})*自治(?=.$)`)
/** Its name as people write it, who often leave out what it is and who lives there: 广西, 延边州, 延边, 杭州. */
function namesOf(name: string) {
  const known = name.replace(AUTONOMOUS, '')
  const short = known.replace(known === name ? /[省市县]$|(特别行政|地|新)?区$/ : /.$/, '')
  return [name, known, short].filter((one) => one.length > 1)
}
const written = new Map([...names].map(([code, name]) => [code, namesOf(name)]))

/** All places that a text can mean below one. */
function meant(text: string, pcode: number): number[][] {
  const rest = text.replace(/^[\s/\\,，、·-]+/, '')
  if (!rest) {
    // Whoever names a city that is its own province means both.
    const itself = below.get(pcode)?.find(({ code }) => names.get(code) === names.get(pcode))
    return [itself ? [itself.code] : []]
  }
  const within = below.get(pcode) ?? []
  const named = within.flatMap(({ code }) => {
    const known = written.get(code)!.find((name) => rest.startsWith(name))
    return known ? meant(rest.slice(known.length), code).map((further) => [code, ...further]) : []
  })
  // People also leave out what lies between or above: 浙江省义乌市, 苏州市.
  return named.length
    ? named
    : within.flatMap(({ code }) => meant(rest, code).map((further) => [code, ...further]))
}

/** The codes of a place written as one text, such as 浙江省杭州市西湖区 or 北京市/朝阳区; nothing where there is none, or several. */
export function regionsIn(text: string): number[] | undefined {
  // A city goes before a district of that name.
  const [place, ...others] = text.trim()
    ? meant(text.trim().replace(/^中国/, ''), 0).toSorted((a, b) => a.length - b.length)
    : [[]]
  const isOther = (codes: number[]) =>
    codes.length === place!.length && regionNames(codes).join() !== regionNames(place!).join()
  return others.some(isOther) ? undefined : place
}
