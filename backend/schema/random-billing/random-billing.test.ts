import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import type { Demo } from '../../seed/world'
import type { Business } from './customer'
import { type Move, movesFrom, play, type Story, shrink } from './play'

// Random sequences of what people do with estimates, visits, projects, orders, hours, invoices and payments, beside what a careful
// person would say that the customer owes. Others than these, as many as you like:
//
//     TEST_SEED=500 TEST_PLAYS=2000 npx vitest run backend/schema/random-billing
const SEED = Number(process.env.TEST_SEED ?? 1)
const PLAYS = Number(process.env.TEST_PLAYS ?? 10)
const LONGEST = 14

/** Those that went wrong once. */
const FOUND = [
  'estimate 0, visit 3, visit 3, extra work 7',
  'visit 3, estimate 11, extra work 4',
  'estimate 11, work order 0, bill order 5',
  'estimate 10, work order 3, convert 11, delete estimate 7',
  'estimate 5, work order 6, bill order 3, void 5, deposit 0, restore 8',
  'estimate 8, convert 1, void 5, reprice 0, restore 11',
  'estimate 11, convert 6, void 0, sign 9, restore 2',
  'visit 0, estimate 11, hours 10, sign 6, convert 1, delete estimate 2',
  'order from the field 4, estimate 7, work order 11, deposit 9, bill order 7, delete estimate 6, delete invoice 10',
  'project 3, estimate 9, deposit 10, delete estimate 11',
  'estimate 1, deposit 7, void 6, convert 7, delete estimate 1, restore 3',
  'estimate 0, visit 1, extra work 6, approve 3, delete extra work 7',
  'visit 3, done 4, estimate 11, deposit 1, bill visit 11',
  'visit 10, estimate 10, done 5, bill visit 2, sign 0',
  'estimate 0, sign 0, visit 11, hours 1, convert 1, delete estimate 0',
  'plan 2, day of a plan 5, bill plans 5, void 0, day of a plan again 1, restore 2',
  'visit 4, write invoice 7, estimate 8',
  'project 4, extra work 8, approve 7, write invoice 3',
  'estimate 6, sign 7, project 3, visit 11, delete estimate 11',
  'estimate 4, visit 3, write invoice 1, write invoice 0',
  'estimate 4, visit 3, write invoice 1, correct invoice 0',
  'project 0, estimate 11, order on a contract 6, bill order 0, sign 0',
  'project 0, estimate 9, order on a contract 3',
]

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend?.close())

test.each<[province: string, who: Demo, worker: Demo, pst: number, usual: number[]]>([
  // Lines start with GST alone there, and an estimate may tick PST for some.
  ['British Columbia', 'owner', 'crew', 7, [5]],
  ['Quebec', 'other', 'other', 9.975, [5, 9.975]],
])(
  'what is agreed on in %s is asked for once, whatever happens to it',
  async (province, who, worker, pst, usual) => {
    const owner = idOf(who)
    const taxes = 'update client_settings set province = $2, gst_rate = null, pst_rate = null where client_id = $1'
    await backend.sql(taxes, [owner, province])
    await backend.sql(`insert into items (owner, name, rate) values ($1, 'Faucet', 1200)`, [owner])
    const people = { office: backend.client(who), visitor: backend.client(), owner, worker: idOf(worker) }
    const business: Business = { backend, ...people, province, rates: { gst: 5, pst }, usual }

    const given = process.env.TEST_MOVES
    const others = Array.from({ length: given ? 0 : PLAYS }, (_play, at) => movesFrom(SEED + at))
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
    const [, step, n] = /^(.+) (\d+)$/.exec(move)!
    return [step!, Number(n)]
  })
