/**
 * Something that happens in one module, and of which any others hear, in the order in which they came:
 *
 *     readonly moves = event<[staff: Staff, from_depart_id: number]>() // in `People`
 *     people.moves((staff) => attendWith(staff.depart_id)) // elsewhere, as often as anybody likes
 *     this.moves.tell(staff, before)
 */
export function event<Told extends unknown[]>() {
  const listeners: ((...told: Told) => void)[] = []
  const listen = (listener: (...told: Told) => void) => void listeners.push(listener)
  return Object.assign(listen, {
    tell: (...told: Told) => listeners.forEach((listener) => listener(...told)),
  })
}
