/** The value of an arithmetic text (digits, blanks, `+ - * / ( ) .`); NaN when it is anything else. */
export function evaluateMathExpression(text: string): number {
  // Blank text yields no token and so NaN; 1.2.3 splits into 1.2 and .3, which the final check
  // rejects.
  const parts = /^[\d\s+\-*/().]+$/.test(text) ? text.match(/\d+\.?\d*|\.\d+|[^\s]/g) : null
  if (!parts) return NaN
  let at = 0
  const take = (...signs: string[]) => (signs.includes(parts[at] ?? '') ? parts[at++] : undefined)

  function sum(): number {
    let value = product()
    // Looping instead of recursing on the right groups from the left: 8-3-2 is 3, not 7.
    for (let sign; (sign = take('+', '-'));) value = sign === '+' ? value + product() : value - product()
    return value
  }
  function product(): number {
    let value = factor()
    for (let sign; (sign = take('*', '/'));) value = sign === '*' ? value * factor() : value / factor()
    return value
  }
  function factor(): number {
    if (take('-')) return -factor()
    if (take('+')) return factor()
    if (!take('(')) return Number(parts![at++] ?? NaN)
    const value = sum()
    return take(')') ? value : NaN
  }

  const value = sum()
  // Parts left unread, as in 2 3, and division by zero both end as NaN.
  return at === parts.length && Number.isFinite(value) ? value : NaN
}
