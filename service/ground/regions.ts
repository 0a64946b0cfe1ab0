import places from 'china-area-data/data.json' with { type: 'json' }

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
/** Its name as people write it, who often leave out what it is. */
const begins = (text: string, code: number) => {
  const name = names.get(code)!
  return [name, name.replace(/[省市]$/, '')].find((known) => known.length > 1 && text.startsWith(known))
}

/** The codes of a place written as one text, such as 浙江省杭州市西湖区 or 北京市/朝阳区; nothing where there is none. */
export function regionsIn(text: string, pcode = 0): number[] | undefined {
  const rest = text.replace(/^[\s/\\,，、-]+/, '')
  if (!rest) return []
  const within = below.get(pcode) ?? []
  for (const { code } of within) {
    const known = begins(rest, code)
    const further = known ? regionsIn(rest.slice(known.length), code) : undefined
    if (further?.length) return [code, ...further]
    // Whoever names a city that is its own province means both.
    const itself = below.get(code)?.find((one) => names.get(one.code) === names.get(code))
    if (further) return itself ? [code, itself.code] : [code]
  }
  // Some places have a level above their districts that nobody writes.
  for (const { code, name } of pcode ? within : []) {
    const further = /^市辖区$|^县$|直辖/.test(name) && regionsIn(rest, code)
    if (further) return [code, ...further]
  }
  return undefined
}
