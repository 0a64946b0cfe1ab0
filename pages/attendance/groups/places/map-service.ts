/** A position in decimal degrees. */
export interface MapPoint {
  lng: number
  lat: number
}
export interface FoundPlace extends MapPoint {
  name: string
}

/** What a map takes from elsewhere: its pictures, and words for positions. */
export interface MapService {
  /** The address of a square picture, with `{z}`, `{x}` and `{y}` for which. */
  tiles: string
  search(text: string): Promise<FoundPlace[]>
  /** Empty where none is known. */
  addressOf(point: MapPoint): Promise<string>
}

const BASE = 'https://api.maptiler.com'
const LONGEST_MS = 10_000

interface Feature {
  place_name: string
  center: [lng: number, lat: number]
}

/** The map service that a key opens; another service would be another function like this. */
export function mapService(key: string): MapService {
  const withKey = `key=${encodeURIComponent(key)}`
  async function ask(what: string, limit: number) {
    const reply = await fetch(
      `${BASE}/geocoding/${encodeURIComponent(what)}.json?${withKey}&language=zh&limit=${limit}`,
      { signal: AbortSignal.timeout(LONGEST_MS) },
    )
    if (!reply.ok) throw new Error(`地图服务无法使用（${reply.status}）`)
    const { features } = (await reply.json()) as { features: Feature[] }
    return features
  }
  return {
    tiles: `${BASE}/maps/streets-v2/256/{z}/{x}/{y}.png?${withKey}`,
    search: async (text) =>
      (await ask(text, 10)).map(({ place_name: name, center: [lng, lat] }) => ({ name, lng, lat })),
    addressOf: async ({ lng, lat }) => (await ask(`${lng},${lat}`, 1))[0]?.place_name ?? '',
  }
}
