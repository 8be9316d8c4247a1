/**
 * Cents, half away from zero. Writing the product out with four decimals first brings 0.25 × 8.54,
 * which the machine holds a hair below 2.135, back to the tie it is on paper.
 */
export function money2(value: unknown): number {
  const amount = Number(value) || 0
  const cents = Math.round(Number((Math.abs(amount) * 100).toFixed(4)))
  return amount < 0 && cents > 0 ? -cents / 100 : cents / 100
}

/** Halves go up, also below zero, on the number as the machine holds it. Documents round this way. */
export function cents(amount: number): number {
  return Math.round(amount * 100) / 100
}

/**
 * An amount as people write it, "$1,250.00" as well as "12,50 $": a comma before one or two last digits begins the cents.
 * Nothing for what is no number.
 */
export function amountIn(text: string): number | null {
  const written = /^[^.]*,\d{1,2}\D*$/.test(text) ? text.replace(/,(?=\d{1,2}\D*$)/, '.') : text
  const digits = written.replace(/[^\d.-]/g, '')
  return digits && Number.isFinite(Number(digits)) ? Number(digits) : null
}
