/** What was measured, by name. */
type Figures = Record<string, number>

/**
 * Measures two sides in turns, so that both meet the same machine, and gives their medians as rows; `times` is
 * the first beside the second. The first round warms up and doesn't count.
 */
export async function inTurns(
  rounds: number,
  sides: Record<string, (round: number) => Figures | Promise<Figures>>,
): Promise<({ what: string; times: number } & Figures)[]> {
  const taken = Object.entries(sides).map(([side, measure]) => ({ side, measure, figures: [] as Figures[] }))
  for (let round = 0; round <= rounds; round++)
    for (const { measure, figures } of taken) figures.push(await measure(round))

  return Object.keys(taken[0]!.figures[0]!).map((what) => {
    const medians = taken.map(({ side, figures }) => [
      side,
      median(figures.slice(1).map((one) => one[what]!)),
    ]) as [string, number][]
    const [[, ours], [, beside]] = medians as [[string, number], [string, number]]
    return { what, ...Object.fromEntries(medians), times: ours / beside }
  }) as ({ what: string; times: number } & Figures)[]
}

export const median = (list: readonly number[]) => list.toSorted((a, b) => a - b)[list.length >> 1]!
