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
export const regionNames = (codes: number[]) =>
  codes.map((code) => all.find((region) => region.code === code)?.name ?? '')
