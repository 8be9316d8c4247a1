// Card providers count money in the smallest unit of its currency: cents, but whole yen.

const WHOLE = ['BIF', 'CLP', 'DJF', 'GNF', 'JPY', 'KMF', 'KRW', 'MGA', 'PYG', 'RWF', 'VND', 'VUV', 'XAF', 'XOF', 'XPF']
const THOUSANDTHS = ['BHD', 'JOD', 'KWD', 'OMR', 'TND']
/** Whole as well, and still written with the cents they once had. */
const WHOLE_IN_CENTS = ['ISK', 'UGX']

export function toUnits(amount: number, currency: string): number {
  const code = currency.toUpperCase()
  if (WHOLE.includes(code)) return Math.round(amount)
  if (WHOLE_IN_CENTS.includes(code)) return Math.round(amount) * 100
  const cents = Math.round(Number((amount * 100).toFixed(4)))
  return THOUSANDTHS.includes(code) ? cents * 10 : cents
}

export function fromUnits(units: number, currency: string): number {
  const code = currency.toUpperCase()
  return WHOLE.includes(code) ? units : units / (THOUSANDTHS.includes(code) ? 1000 : 100)
}
