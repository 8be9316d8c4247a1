/**
 * What is left of a quantity when some of it is taken away. The machine holds most fractions a hair off: 0.3 less 0.1 would
 * be 0.19999999999999998, and neither an order nor a shelf would ever come out even.
 */
export function less(quantity: number, taken: number): number {
  return Number((quantity - taken).toFixed(6))
}
