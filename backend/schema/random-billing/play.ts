import { dice } from '../../seed/world'
import { CHARGES } from './charges'
import {
  askedOf,
  type Business,
  type Customer,
  faultInLeft,
  faultInPayments,
  faultInState,
  owedBy,
  projects,
  readInvoices,
  sparedBy,
} from './customer'
import { ESTIMATES, openOffers } from './estimates'
import { INVOICES } from './invoices'
import { JOBS } from './jobs'
import { ORDERS } from './orders'
import { dollars, type Step, uuid } from './step'

const STEPS: Record<string, Step> = { ...ESTIMATES, ...JOBS, ...ORDERS, ...CHARGES, ...INVOICES }

/** A step and the number that makes its choices. */
export type Move = [step: string, n: number]

/** What happened to a customer, and what was wrong in the end. */
export interface Story {
  moves: Move[]
  told: string[]
  fault?: string
}

const BEGINNINGS = ['estimate', 'visit', 'project', 'plan']

/** Plays moves with a new customer until something is wrong, and at most so many that do something. Then everything is finished. */
export async function play(business: Business, moves: Iterable<Move>, most = Infinity): Promise<Story> {
  const customer = await newCustomer(business)
  const story: Story = { moves: [], told: [] }
  for (const [step, n] of moves) {
    // With more going on little would come of each.
    if (BEGINNINGS.includes(step) && [...customer.offers, ...customer.jobs, ...customer.plans].length === 3) continue
    if (await take(customer, story, step, n)) story.moves.push([step, n])
    if (story.fault || story.moves.length === most) break
  }
  story.fault ??= await faultInLeft(customer)
  if (story.fault) return story
  story.told.push('— and in the end:')
  await finish(customer, story)
  const [asked, { least }] = [askedOf(customer), owedBy(customer)]
  if (asked < least - sparedBy(customer)) story.fault ??= `asked for ${dollars(asked)}, and ${dollars(least)} is owed`
  return story
}

async function newCustomer(business: Business): Promise<Customer> {
  const [id, name] = [uuid(), 'Ann']
  await business.office.from('customers').insert({ id, owner: business.owner, name }).throwOnError()
  const work = { offers: [], jobs: [], plans: [], extras: [], orders: [], shifts: [], charges: [] }
  return { business, id, name, ...work, invoices: [], payments: [] }
}

/** Takes one step. Answers whether anything came of it. */
async function take(customer: Customer, story: Story, step: string, n: number): Promise<boolean> {
  if (story.fault) return false
  const before = askedOf(customer)
  const told = await STEPS[step]!(customer, n)
  if (!told) return false
  await readInvoices(customer)
  const [asked, { most }] = [askedOf(customer), owedBy(customer)]
  const more = dollars(asked - before)
  story.told.push(asked === before ? told : `${told} (${asked > before ? '+' : ''}${more})`)
  story.fault = faultInPayments(customer) ?? (await faultInState(customer))
  if (asked > most + sparedBy(customer)) story.fault = `asked for ${dollars(asked)}, and ${dollars(most)} is owed`
  return true
}

/** Everything is agreed on and done, and each button that bills something is pressed until nothing comes of it. */
async function finish(customer: Customer, story: Story): Promise<void> {
  const all = async (step: string, some: unknown[], n = 0) => {
    for (const at of some.keys()) await take(customer, story, step, n || at)
  }
  await all('sign', customer.offers)
  await all('approve', customer.extras)
  await all('done', customer.jobs)
  await all('approve hours', [customer])
  // 3 is for 100 %.
  await all('progress', projects(customer), 3)
  for (let before = -1; before !== askedOf(customer); ) {
    before = askedOf(customer)
    await all('bill visit', customer.jobs)
    await all('bill plans', [customer])
    await all('draw', projects(customer))
    await all('bill extra', customer.extras)
    await all('bill order', customer.orders)
    await all('bill hours', [customer])
    await all('bill material', [customer])
    await all('bill callback', customer.charges)
    await all('convert', await openOffers(customer))
  }
}

/** The fewest moves that still go wrong. */
export async function shrink(business: Business, story: Story): Promise<Story> {
  for (const at of story.moves.keys()) {
    const fewer = await play(business, story.moves.toSpliced(at, 1))
    if (fewer.fault) return shrink(business, fewer)
  }
  return story
}

/** Moves without end, always the same from one seed. */
export function* movesFrom(seed: number): Generator<Move> {
  const [steps, random] = [Object.keys(STEPS), dice(seed * 7919)]
  for (;;) yield [steps[Math.floor(random() * steps.length)]!, Math.floor(random() * 12)]
}
