/*
 * Plays out sequences of billing steps against `Books` and checks what one customer is asked for
 * in all, taxes included. The small helpers add estimates and jobs to the `books` at hand and
 * write the invoices that its methods answer, so a later step sees whatever the earlier ones have
 * billed. Each case lists one or more ways to go, and all of them must come to the same amount.
 * Every way starts with empty books, at 5 % gst and no pst.
 */
import { expect, test } from 'vitest'
import { Books, type Estimate, type Job, type Plan, type Sum } from './judge'

const ANN = 'Ann'
let books: Books

const times = ({ net, gst, pst }: Sum, share: number) => ({ net: net * share, gst: gst * share, pst: pst * share })

/**
 * `net` is the price before a discount and `kept` the share that remains. Lines keep their full
 * `worth`, while their `sum` is a share of the reduced price: 1000 with `kept` 0.9 and lines of
 * 600 and 400 gives a price of 900 plus 45 gst, and line sums of 540 and 360.
 */
function estimate(
  net: number,
  { project, lines = [net], tax = 5, kept = 1 }: { project?: Job; lines?: number[]; tax?: number; kept?: number } = {},
) {
  const price = { net: net * kept, gst: (net * kept * tax) / 100, pst: 0 }
  const offer: Estimate = {
    customer: ANN,
    price,
    lines: lines.map((worth) => ({ worth, gst: tax, pst: 0, sum: times(price, worth / net) })),
    project,
  }
  // A draw finds the estimates that name its project in this list, so a deposit on one that isn't
  // in it would never come off.
  books.estimates.push(offer)
  return offer
}
/**
 * Without a price the job follows its estimate, or has no price at all if it has none. `fields`
 * comes last and so wins over the defaults.
 */
function job(price?: number, fields: Partial<Job> = {}) {
  const made: Job = { customer: ANN, price, progress: 0, extras: [], ...fields }
  books.jobs.push(made)
  return made
}

const convert = (offer: Estimate) => books.write(books.forEstimate(offer))
const deposit = (offer: Estimate, percent: number) => books.write(books.forDeposit(offer, percent))
const bill = (visit: Job) => books.write(books.forVisit(visit))
const draw = (project: Job, progress = 100) => {
  // Has to be set before `forDraw`, which asks for the price up to this percentage less what is
  // billed: at 50 and then 100, a contract of 10,000 is drawn in two halves of 5,000.
  project.progress = progress
  return books.write(books.forDraw(project))
}
/**
 * Each line points at the estimate's line in the same position. One beyond the estimate's last
 * line finds none there and is billed as added work, with the taxes of the business.
 */
const order = (offer: Estimate, ...lines: number[]) =>
  books.write(
    books.forOrder(
      ANN,
      lines.map((worth, from) => ({ worth, from })),
      offer,
    ),
  )
const days = (count: number, plan: Plan) => {
  // One invoice for each day, so that each takes off only what the days before it have left of the
  // money asked ahead.
  for (let day = 0; day < count; day++) books.write(books.forDays(ANN, [{ plan }]))
}
const onTop = (price: number) => books.write(books.onTop(ANN, [{ price }]))
const inAnyOrder = (one: () => unknown, other: () => unknown) => [() => [one(), other()], () => [other(), one()]]

/** What happens, each way that it may, and what all invoices ask for together. */
const CASES: [what: string, asked: number, ...ways: (() => unknown)[]][] = [
  [
    'a visit, and an estimate for other work there',
    525,
    ...inAnyOrder(
      () => bill(job(300)),
      () => convert(estimate(200)),
    ),
  ],
  [
    'a contract that is half drawn, then an estimate that names its project, then the rest',
    11_025,
    () => {
      const project = job(10_000)
      draw(project, 50)
      // Counts to the estimate and not to the project, so the last draw still asks for its full
      // 5,000: 5,250 + 525 + 5,250.
      convert(estimate(500, { project }))
      draw(project)
    },
  ],
  [
    'an invoice that somebody writes for a project',
    11_235,
    () => {
      onTop(700)
      draw(job(10_000))
    },
  ],
  [
    'a deposit that comes off a draw of the project that its estimate names',
    10_500,
    () => {
      const project = job(10_000)
      deposit(estimate(10_000, { project }), 30)
      draw(project)
    },
  ],
  [
    'the same, and the estimate is converted afterwards',
    12_600,
    () => {
      const project = job(10_000)
      const offer = estimate(2000, { project })
      deposit(offer, 50)
      // Takes off the deposit of 1,050 and asks for 9,450. With the deposit used up, the estimate
      // then asks for its whole 2,100.
      draw(project)
      convert(offer)
    },
  ],
  [
    'an estimate less 10 %',
    945,
    () => convert(estimate(1000, { kept: 0.9 })),
    () => bill(job(undefined, { estimate: estimate(1000, { kept: 0.9 }) })),
    () => order(estimate(1000, { kept: 0.9, lines: [600, 400] }), 600, 400),
    () => {
      const offer = estimate(1000, { kept: 0.9 })
      deposit(offer, 30)
      convert(offer)
    },
  ],
  ['one line of its work order', 567, () => order(estimate(1000, { kept: 0.9, lines: [600, 400] }), 600)],
  [
    'a higher rate on a work order, or another line',
    1260,
    () => order(estimate(1000), 1200),
    () => order(estimate(1000), 1000, 200),
  ],
  [
    'a tax of 0',
    1000,
    () => convert(estimate(1000, { tax: 0 })),
    () => bill(job(undefined, { estimate: estimate(1000, { tax: 0 }) })),
    () => order(estimate(1000, { tax: 0 }), 1000),
  ],
  [
    'three days of a plan after a deposit',
    630,
    () => {
      const offer = estimate(200)
      deposit(offer, 50)
      // The deposit of 105 comes off the first day only: 105 + 105 + 210 + 210.
      days(3, { estimate: offer })
    },
  ],
  [
    'twelve days at 200 of an estimate for the season, which is billed before, in between or afterwards',
    2520,
    ...[0, 5, 12].map((before) => () => {
      const offer = estimate(2400)
      const plan = { price: 200, estimate: offer }
      days(before, plan)
      // After five days 1,400 are left, so this asks for 1,470. The seven days that follow take
      // 200 each off that and come to 0.
      convert(offer)
      days(12 - before, plan)
    }),
  ],
  [
    'a visit of an estimate that is billed',
    1050,
    () => {
      const offer = estimate(1000)
      convert(offer)
      expect(bill(job(undefined, { estimate: offer }))).toBeUndefined()
    },
  ],
  [
    'a price that somebody typed over that of the estimate',
    3076.5,
    ...[convert, deposit].map((first) => () => {
      const offer = estimate(1465)
      const visit = job(2930, { estimate: offer })
      // `convert` ignores the 50, which is the percentage for `deposit`.
      first(offer, 50)
      bill(visit)
      expect(convert(offer)).toBeUndefined()
    }),
  ],
  [
    'a lower one',
    735,
    () => {
      const offer = estimate(1000)
      bill(job(700, { estimate: offer }))
      expect(books.forEstimate(offer)?.total).toBe(315)
    },
  ],
  [
    'two visits of one estimate',
    1050,
    ...[undefined, 500].flatMap((price) =>
      [
        [0, 1],
        [1, 0],
      ].map((sequence) => () => {
        const offer = estimate(1000)
        // The second visit follows the estimate's price, but gets no more than the first has left:
        // after 525 for a visit at 500, another 525.
        const visits = [job(price, { estimate: offer }), job(undefined, { estimate: offer })]
        for (const at of sequence) bill(visits[at]!)
        expect(convert(offer)).toBeUndefined()
      }),
    ),
  ],
  ['a visit that costs nothing', 0, () => bill(job(0))],
  [
    'a deposit by hand that names a visit',
    2100,
    () => {
      const visit = job(2000)
      books.write(books.byHand(visit, 500))
      bill(visit)
    },
  ],
  [
    'extra work on a visit',
    1470,
    ...[bill, draw, (visit: Job) => [bill(visit), books.write(books.forExtra(visit, visit.extras[0]!))]].map(
      (first) => () => {
        const visit = job(1000, { extras: [{ price: 400, isAgreed: true }] })
        first(visit)
        bill(visit)
        draw(visit)
      },
    ),
  ],
  [
    'a visit that got its price on its draft, and extra work, once somebody types the contract',
    840,
    () => {
      const visit = job()
      // Must come before the price is typed below: an empty row takes the price from the draft
      // only while its visit has none. Then 500 count as billed, and the next invoice asks for
      // just the 300 of extra work.
      books.correct(bill(visit)!, { priced: 500, net: 500, total: 525 })
      Object.assign(visit, { price: 500, extras: [{ price: 300, isAgreed: true }] })
      bill(visit)
    },
  ],
  ...(
    [
      ['a discount of 500 on the first of two draws', 9975, 1, 4725],
      ['the line of the first draw lowered to 4,000', 10_500, 0.8, 4200],
      ['a line over 500 that was added to the first draw', 11_025, 1, 5775],
    ] as const
  ).map(([what, asked, kept, total]): (typeof CASES)[0] => [
    what,
    asked,
    () => {
      const project = job(10_000)
      // Only `kept` changes what counts as drawn. At 0.8 the first draw counts 4,000 and the next
      // asks for 6,000; a discount or an added line changes the total alone, and the next draw
      // stays at 5,000.
      books.correct(draw(project, 50)!, { kept, total, net: 0 })
      draw(project)
    },
  ]),
  [
    'an invoice that is void, and restored only while nobody has billed any of it',
    1050,
    () => {
      const offer = estimate(1000)
      const first = convert(offer)!
      books.free(first)
      expect(books.mayRestore(first)).toBe(true)
      deposit(offer, 30)
      // Restored, the invoice would bill the whole estimate while the deposit of 315 still stands.
      expect(books.mayRestore(first)).toBe(false)
      convert(offer)
    },
  ],
  [
    'two deposits that leave nothing open',
    1050,
    () => {
      const offer = estimate(1000)
      deposit(offer, 50)
      // The second half leaves nothing open, so the estimate's own invoice is written instead: it
      // names the full gst of 50 and takes off the first 525.
      expect(deposit(offer, 50)?.rows).toMatchObject([{ sum: { gst: 50 } }])
    },
  ],
]

test.each(CASES)('%s: %d', (_what, asked, ...ways) => {
  for (const way of ways) {
    books = new Books({ gst: 5, pst: 0 })
    way()
    expect(books.askedOf(ANN)).toBe(asked)
  }
})
