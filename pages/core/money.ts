/** Money is added up in cents, so that nothing is left behind them. */
export const sumOf = (amounts: readonly number[]) =>
  amounts.reduce((cents, yuan) => cents + Math.round((yuan || 0) * 100), 0) / 100
