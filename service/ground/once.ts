/**
 * Keeps what is asked for again and again, as long as the one who asks:
 *
 *     const ruleOf = once((id: number) => rules.find(me, id))
 */
export function once<K, V>(find: (key: K) => V) {
  const found = new Map<K, V>()
  return (key: K): V => {
    if (!found.has(key)) found.set(key, find(key))
    return found.get(key)!
  }
}
