import type { Customer, Offer } from './customer'

/**
 * What the office does, as its pages send it. The number makes all choices of the step. It answers what has happened, or nothing where
 * there was nothing to do it with.
 */
export type Step = (customer: Customer, n: number) => Promise<string | undefined>

/** Amounts whose taxes don't come out even. */
const PRICES = [1000, 1130, 333.33, 2000, 99.99, 47.5, 815.15, 7.77]
export const priceAt = (n: number) => PRICES[n % PRICES.length]!
export const uuid = () => crypto.randomUUID()
export const dollars = (amount: number) => amount.toFixed(2)

export function pick<T>(some: T[], n: number, isMeant: (one: T) => unknown = () => true): T | undefined {
  const meant = some.filter(isMeant)
  return meant[n % meant.length]
}

type Answer = PromiseLike<{ error: { message: string } | null }>

/** Tells what was done, or why the database refused it. */
export async function change(what: string, answer: Answer, then?: () => unknown): Promise<string> {
  const { error } = await answer
  if (!error) then?.()
  return error ? `${what}? “${error.message}”` : what
}

/** A step that writes an invoice under the page's own id, for an estimate where it carries one out. */
export function bill({ invoices }: Customer, what: string, id: string, answer: Answer, offer?: Offer): Promise<string> {
  const invoice = { id, amount: 0, received: 0, taxes: 0, stands: true, offer }
  return change(`${what} → invoice`, answer, () => invoices.push(invoice))
}
