import { dice } from '../../seed/world'
import { CHARGES } from './charges'
import { ESTIMATES } from './estimates'
import { INVOICES } from './invoices'
import { JOBS } from './jobs'
import { Books } from './judge'
import { faultInOffers } from './offers'
import { ORDERS } from './orders'
import type { Business, Scene } from './scene'
import { type Choose, faultInInvoices, type Step, uuid } from './step'

const STEPS: Record<string, Step> = { ...ESTIMATES, ...JOBS, ...ORDERS, ...CHARGES, ...INVOICES }

/** A step and the numbers that make its choices, one after another. Those that are missing are 0. */
export type Move = [step: string, ...choices: number[]]

/** What happened, and what was wrong in the end. */
export interface Story {
  moves: Move[]
  told: string[]
  fault?: string
  isEnding?: boolean
}

const BEGINNINGS = ['estimate', 'visit', 'project', 'plan']

/** Plays moves until something is wrong, and at most so many that do something. Then everything is finished. */
export async function play(business: Business, moves: Iterable<Move>, most = Infinity): Promise<Story> {
  const scene = await newScene(business)
  const story: Story = { moves: [], told: [] }
  for (const [step, ...choices] of moves) {
    // With more going on little would come of each.
    if (BEGINNINGS.includes(step) && [...scene.offers, ...scene.jobs, ...scene.plans].length === 4) continue
    const made = await take(scene, story, step, choices)
    if (made) story.moves.push([step, ...trimmed(made)])
    if (story.fault || story.moves.length === most) break
  }
  if (!story.fault) story.told.push('— and in the end:')
  story.isEnding = true
  await finish(scene, story)
  return story
}

async function newScene(business: Business): Promise<Scene> {
  const customers = ['Ann', 'Bob'].map((name) => ({ id: uuid(), name }))
  const rows = customers.map((one) => ({ ...one, owner: business.owner }))
  await business.office.from('customers').insert(rows).throwOnError()
  const books = new Books(business.isDoubled ? business.rates : { ...business.rates, pst: 0 })
  const work = { offers: [], jobs: [], extras: [], plans: [], orders: [], shifts: [], charges: [], payments: [] }
  return { business, books, customers, ...work }
}

/** Takes one step. Answers its choices if anything came of it. */
async function take(scene: Scene, story: Story, step: string, choices: number[]): Promise<number[] | undefined> {
  if (story.fault) return
  const made: number[] = []
  const choose: Choose = (options) => {
    const choice = (choices[made.length] ?? 0) % options
    made.push(choice)
    return choice
  }
  try {
    const told = await STEPS[step]!(scene, choose)
    if (!told) return
    const isRefused = told.endsWith('”')
    // In the end most buttons have nothing more to ask for.
    if (!story.isEnding || !isRefused) story.told.push(told)
    if (!isRefused) story.fault = (await faultInInvoices(scene)) ?? (await faultInOffers(scene))
  } catch (error) {
    // What the database can't even answer is a fault, too.
    story.fault = (error as Error).message
  }
  return made
}

/** Everything is agreed on and done, and each button that bills something is pressed until nothing comes of it. */
async function finish(scene: Scene, story: Story): Promise<void> {
  const { offers, extras, jobs, orders, charges, customers, books } = scene
  const all = async (step: string, some: unknown[]) => {
    for (const at of some.keys()) await take(scene, story, step, [at])
  }
  await all(
    'sign',
    offers.map(() => 0),
  )
  for (const _extra of extras) await take(scene, story, 'approve', [])
  for (const _job of jobs) await take(scene, story, 'progress', [])
  for (let before = -1; before !== books.invoices.length && !story.fault; ) {
    before = books.invoices.length
    await all('bill visit', jobs)
    await all('bill plans', [0, 2])
    await all('draw', jobs)
    await all('bill extra', extras)
    await all('bill order', orders)
    await all('bill hours', customers)
    await all('bill material', customers)
    await all('bill callback', charges)
    await all('convert', offers)
  }
}

/** The fewest moves that still go wrong, each as plain as can be. */
export async function shrink(business: Business, story: Story): Promise<Story> {
  for (const at of story.moves.keys()) {
    const fewer = await play(business, story.moves.toSpliced(at, 1))
    if (fewer.fault) return shrink(business, fewer)
  }
  for (const [at, [step, ...choices]] of story.moves.entries()) {
    for (const [place, choice] of choices.entries()) {
      if (!choice) continue
      const plainer = story.moves.with(at, [step, ...trimmed(choices.with(place, 0))])
      const simpler = await play(business, plainer)
      if (simpler.fault) return shrink(business, simpler)
    }
  }
  return story
}

const trimmed = (choices: number[]) => choices.slice(0, choices.findLastIndex((one) => one) + 1)

/** Moves without end, always the same from one seed. */
export function* movesFrom(seed: number): Generator<Move> {
  const [steps, random] = [Object.keys(STEPS), dice(seed * 7919)]
  const upTo = (most: number) => Math.floor(random() * most)
  for (;;) yield [steps[upTo(steps.length)]!, ...Array.from({ length: 9 }, () => (upTo(4) ? upTo(60) : 0))]
}
