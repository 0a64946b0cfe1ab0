import type { Clock } from '../frame.ts'

const MINUTE = 60_000

/** Guessing a password gets nobody far: after a few wrong tries only an SMS code helps for a while. */
export class WrongPasswords {
  readonly #tries = new Map<string, number[]>()
  readonly #clock: Clock
  constructor(clock: Clock) {
    this.#clock = clock
  }
  #recent = (who: string) => (this.#tries.get(who) ?? []).filter((at) => this.#clock.now() - at < 15 * MINUTE)
  tooMany = (who: string) => this.#recent(who).length >= 5
  count = (who: string) => void this.#tries.set(who, [...this.#recent(who), this.#clock.now()])
  forget = (who: string) => void this.#tries.delete(who)
}
