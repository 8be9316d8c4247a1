/*
 * Plays sequences of moves against a real backend, once for each of two provinces, and fails with
 * the shortest story that still goes wrong. The sequences that failed once come first, then random
 * ones from a seed. `play` does the moves and compares with the books, `shrink` cuts a failure
 * down, and `tellOf` prints it as a command that `movesIn` can read again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import type { Demo } from '../../seed/world'
import { KNOWN } from './jobs'
import { type Move, movesFrom, play, type Story, shrink } from './play'
import type { Business } from './scene'

// Random sequences of what people do with estimates, visits, projects, orders, hours, invoices and payments, every day others. Each invoice is
// held to what a careful person would ask for, as many as you like:
//
//     TEST_SEED=500 TEST_PLAYS=2000 npx vitest run backend/schema/random-billing
const SEED = Number(process.env.TEST_SEED ?? Math.floor(Date.now() / 86_400_000))
/**
 * It sets the time limit of each test, too: ten plays get 300 seconds.
 */
const PLAYS = Number(process.env.TEST_PLAYS ?? 10)
/**
 * Counts only moves that something came of. What `finish` does afterwards comes on top.
 */
const LONGEST = 14

/** Those that went wrong once. */
const FOUND = [
  'estimate, deposit, correct invoice',
  'project, progress, draw, correct invoice',
  'callback, bill callback, void, restore',
  'estimate, convert, reprice',
  'estimate 0 0 0 0 0 0 0 3, convert 0 1, reprice, convert',
  'estimate, visit 1, hours, convert, delete estimate',
  'estimate 0 0 0 0 1, work order, bill order 0 1',
  'estimate, plan 1 0 1, day of a plan, plan, day of a plan 1',
  'visit, bill visit, extra work, drive',
  'visit 0 0 0 1, hours, bill visit, correct invoice 0 4',
  'visit 0 0 0 1 3, write invoice, bill visit, delete invoice',
  'project 3, bill day of project, correct invoice 0 4, bill day of project, void 1, change contract',
  'estimate, convert, plan 1, day of a plan',
  'estimate, plan 1 0 2, day of a plan, deposit',
  'visit 0 0 0 1, bill visit, correct invoice 0 4, extra work, approve, change contract',
  'visit 0 0 0 1, bill visit, correct invoice 0 4, void, bill visit, correct invoice 0 4, restore',
  'visit 0 0 0 1, bill visit, correct invoice 0 4, write invoice, void, restore',
  'project 3, extra work, approve, bill day of project',
  'visit 0 0 0 1, extra work, approve, progress, draw',
  'visit, extra work, progress 0 1, draw, crew bills visit',
]

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
// If the start failed there is nothing to close, hence the question mark.
afterAll(() => backend?.close())

// The two rows use different owners on one backend, so their invoices don't mix. In Quebec the
// owner is also the worker.
test.each<[province: string, who: Demo, worker: Demo, pst: number, isDoubled: boolean]>([
  // Lines start with GST alone there, and an estimate may tick PST for some.
  ['British Columbia', 'owner', 'crew', 7, false],
  ['Quebec', 'other', 'other', 9.975, true],
])(
  'every invoice in %s asks for what was agreed, whatever happens before',
  async (province, who, worker, pst, isDoubled) => {
    const owner = idOf(who)
    const settings = `update client_settings set province = $2, gst_rate = null, pst_rate = null, mileage_rate = 0.7, worker_can_invoice = true where client_id = $1`
    await backend.sql(settings, [owner, province])
    await backend.sql('insert into items (owner, name, rate) values ($1, $2, $3)', [owner, KNOWN.name, KNOWN.rate])
    const people = {
      office: backend.client(who),
      crew: backend.client(worker),
      visitor: backend.client(),
      owner,
      worker: idOf(worker),
    }
    const business: Business = { backend, ...people, province, rates: { gst: 5, pst }, isDoubled }

    // Given moves replace both the found and the random ones, so that a single story can be played
    // again.
    const given = process.env.TEST_MOVES
    // Multiplying keeps the seeds of neighbouring days apart: with ten plays, seed 500 covers 5000
    // to 5009, and 501 starts at 5010.
    const others = Array.from({ length: given ? 0 : PLAYS }, (_play, at) => movesFrom(SEED * PLAYS + at))
    for (const moves of [...(given ? [given] : FOUND).map(movesIn), ...others]) {
      const story = await play(business, moves, LONGEST)
      if (story.fault) expect.fail(tellOf(await shrink(business, story), province))
    }
  },
  PLAYS * 30_000,
)

function tellOf({ fault, told, moves }: Story, province: string): string {
  const again = moves.map((move) => move.join(' ')).join(', ')
  return `${fault}\n\n${told.join('\n')}\n\nOnce more: TEST_MOVES='${again}' npx vitest run backend/schema/random-billing -t '${province}'\n`
}

const movesIn = (text: string) =>
  text.split(', ').map((move): Move => {
    // The name is all up to the first number and may have spaces: "bill order 0 1" gives "bill
    // order" with 0 and 1. Without numbers the empty rest becomes a single 0, which is the same as
    // a missing choice.
    const [, step, numbers] = /^(\D+?)((?: \d+)*)$/.exec(move)!
    return [step!, ...numbers!.trim().split(' ').map(Number)]
  })
