import type { Invoice } from './judge'
import { type Paper, papers, type Scene } from './scene'

/** Answers one of so many, always the same for the same move. 0 is the plainest. */
export type Choose = (options: number) => number

/**
 * What the office does, as its pages send it, and what the books say of it. It answers what has happened, or nothing where there was nothing
 * to do it with.
 */
export type Step = (scene: Scene, choose: Choose) => Promise<string | undefined>

/** The database says something else than the books. */
export class Fault extends Error {}

/** Amounts whose taxes don't come out even. */
const PRICES = [1000, 1130, 333.33, 2000, 99.99, 47.5, 815.15, 7.77]
export const priceBy = (choose: Choose) => PRICES[choose(PRICES.length)]!
export const uuid = () => crypto.randomUUID()
export const dollars = (amount: number) => amount.toFixed(2)

export function pick<T>(some: T[], choose: Choose, isMeant: (one: T) => unknown = () => true): T | undefined {
  const meant = some.filter(isMeant)
  return meant.length ? meant[choose(meant.length)] : undefined
}

type Answer = PromiseLike<{ error: { message: string } | null }>

/** Tells what was done, or why the database refused it. */
export async function change(what: string, answer: Answer, then?: () => unknown): Promise<string> {
  const { error } = await answer
  if (!error) then?.()
  return error ? `${what}? “${error.message}”` : what
}

/** Does what is to be refused in some cases. The books say whether it `may` be done, where they know. */
export async function attempt(
  what: string,
  may: boolean | undefined,
  answer: Answer,
  then: () => unknown,
): Promise<string> {
  const told = await change(what, answer, then)
  const isRefused = told !== what
  if (isRefused && may) throw new Fault(`${told}, though nothing speaks against it`)
  if (!isRefused && may === false) throw new Fault(`${what}, though others go by it`)
  return told
}

/** Presses a button that writes an invoice under the page's own id, and holds what that asks for to what the books `expect`. */
export async function press(
  scene: Scene,
  what: string,
  id: string,
  answer: Answer,
  expected: Invoice | undefined,
): Promise<string> {
  const { error } = await answer
  const [made] = await scene.business.backend.sql<{ customer_id: string; amount: number; gst: number; pst: number }>(
    'select customer_id, amount::float, gst_amount::float as gst, tax_2_amount::float as pst from invoices where id = $1',
    [id],
  )
  const due = expected ? `${dollars(expected.total)} is due` : 'nothing is due'
  if (!made) {
    if (expected && expected.total > 0) throw new Fault(`${what}: ${due}, and it says “${error?.message}”`)
    return `${what}? “${error?.message}”`
  }
  const { amount, gst, pst, customer_id } = made
  const told = `${what} → invoice over ${dollars(amount)}`
  if (!expected || Math.abs(amount - expected.total) > expected.spare + 0.001) throw new Fault(`${told}, and ${due}`)
  // Taxes are reported as invoices name them: of what was asked for, once.
  if ([gst - expected.gst, pst - expected.pst].some((more) => Math.abs(more) > expected.spare + 0.001))
    throw new Fault(
      `${told} with taxes of ${dollars(gst)} and ${dollars(pst)}, not ${dollars(expected.gst)} and ${dollars(expected.pst)}`,
    )
  if (customer_id !== expected.customer) throw new Fault(`${told} for somebody else`)
  scene.books.write(Object.assign(expected, { id, received: 0 }), { total: amount, gst, pst })
  return told
}

/** Holds all invoices to the books: nobody else's changes by what is done with one. */
export async function faultInInvoices(scene: Scene): Promise<string | undefined> {
  const rows = await scene.business.backend.sql<{ id: string; amount: number; received: number; stands: boolean }>(
    `select id, amount::float, amount_paid::float as received, status not in ('void', 'cancelled') as stands
     from invoices where customer_id = any ($1)`,
    [scene.customers.map(({ id }) => id)],
  )
  const known = papers(scene)
  if (rows.length !== known.length) return `there are ${rows.length} invoices, and ${known.length} were written`
  for (const { id, amount, received, stands } of rows) {
    const own: Paper = known.find((one) => one.id === id)!
    if (Math.abs(amount - own.total) > 0.001) return `an invoice over ${own.total} is one over ${amount} by now`
    if (stands === !!own.isVoid) return `an invoice over ${amount} ${stands ? 'stands' : 'is void'}`
    const came = scene.payments.reduce((sum, one) => sum + (one.invoice === id ? one.amount - one.returned : 0), 0)
    if (Math.abs(received - came) > 0.005)
      return `${received} of ${amount} counts as paid, and ${dollars(came)} came in`
    own.received = received
  }
}
