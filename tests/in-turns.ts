/** What was measured, by name. */
type Figures = Record<string, number>

/** Medians of both sides, and how many times the second the first is. */
interface Compared {
  what: string
  times: number
  [side: string]: string | number
}

/**
 * Measures two sides in turns, so that both meet the same machine. The first round warms up and doesn't count.
 */
export async function inTurns(
  rounds: number,
  sides: Record<string, () => Figures | Promise<Figures>>,
): Promise<Compared[]> {
  const names = Object.keys(sides)
  const taken: Record<string, Figures>[] = []
  for (let round = 0; round <= rounds; round++) {
    const figures: (typeof taken)[number] = {}
    for (const name of names) figures[name] = await sides[name]!()
    if (round > 0) taken.push(figures)
  }
  const [first, second] = names as [string, string]
  return Object.keys(taken[0]![first]!).map((what) => {
    const medians: Figures = {}
    for (const name of names) medians[name] = median(taken.map((figures) => figures[name]![what]!))
    return { what, ...medians, times: medians[first]! / medians[second]! }
  })
}

const median = (list: readonly number[]) => list.toSorted((a, b) => a - b)[list.length >> 1]!
