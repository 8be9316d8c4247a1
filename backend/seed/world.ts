import { createHash } from 'node:crypto'
import { today10 } from '../../src/core/format'

/** The same word always gives the same id, so demo rows can name each other and tests can name them. */
export function idOf(name: string): string {
  const hex = createHash('sha256').update(`wrenfold demo ${name}`).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

/** A day counted from today, as the date that the people at this machine see: `day(-3)` is three days ago. */
export function day(offset: number): string {
  const now = new Date()
  return today10(new Date(now.getFullYear(), now.getMonth(), now.getDate() + offset))
}

/** The first day of the month that lies so many months from this one. */
export function firstOfMonth(offset: number): string {
  const now = new Date()
  return today10(new Date(now.getFullYear(), now.getMonth() + offset))
}

const CALGARY = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'America/Edmonton',
  dateStyle: 'short',
  timeStyle: 'medium',
})

/**
 * When it is so late in Calgary on a day counted from today: `at(-1, 7, 30)` is yesterday at 7:30, wherever this runs.
 * To the east of it yesterday may not be over there, so that what is past counts as having just happened.
 */
export function at(offset: number, hour: number, minute = 0): string {
  const wanted = Date.parse(`${day(offset)}T00:00Z`) + (hour * 60 + minute) * 60_000
  const shown = Date.parse(`${CALGARY.format(wanted).replace(' ', 'T')}Z`)
  const instant = 2 * wanted - shown
  return new Date(offset < 0 ? Math.min(instant, Date.now()) : instant).toISOString()
}

/** An instant so many hours before now, for what is going on. */
export const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()

const isWeekend = (offset: number) => [0, 6].includes(new Date(`${day(offset)}T12:00Z`).getUTCDay())

/** The last working days that are over in Calgary, as counts from today, the latest last. */
export function workdays(count: number): number[] {
  const days: number[] = []
  for (let offset = -1; days.length < count; offset--) {
    if (!isWeekend(offset) && at(offset, 18) < ago(0)) days.unshift(offset)
  }
  return days
}

/** The day itself, or the working day next to it on the side away from today. */
export function workday(offset: number): number {
  return offset !== 0 && isWeekend(offset) ? workday(offset + Math.sign(offset)) : offset
}

/** Numbers from 0 to 1 that look random and are the same every time. */
export function dice(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}

/** Dollars to the cent, halves up, as documents round. */
export const cents = (amount: number) => Math.round(amount * 100) / 100

export type Demo = keyof typeof logins

/** The demo sign-ins, each `<key>@demo.test`. */
export const logins = {
  owner: { full_name: 'Maren Holt', role: 'client' },
  office: { full_name: 'Priya Nair', role: 'staff' },
  bookkeeper: { full_name: 'Tom Achterberg', role: 'staff' },
  lead: { full_name: 'Joe Cardinal', role: 'worker' },
  crew: { full_name: 'Sam Okafor', role: 'worker' },
  agent: { full_name: 'Ines Calder', role: 'client' },
  affiliate: { full_name: 'Rhys Delaney', role: 'affiliate' },
  admin: { full_name: 'Ada Winslow', role: 'admin' },
  boss: { full_name: 'Nora Finch', role: 'super_admin' },
  other: { full_name: 'Bill Sorensen', role: 'client' },
} as const

/** The plumbing and heating firm in Calgary that the demo shows, and its owner's small second business. */
export const firm = idOf('owner')
export const secondFirm = idOf('tool rental')

/** A lawn-care firm in Red Deer that has nothing to do with the others. */
export const otherFirm = idOf('other')

/** Crew members whom the office keeps without a sign-in. */
export const crewWithoutLogin = {
  marc: { id: idOf('marc'), full_name: 'Marc Tremblay' },
  lena: { id: idOf('lena'), full_name: 'Lena Fuchs' },
  ravi: { id: idOf('ravi'), full_name: 'Ravi Sandhu' },
} as const

/** People by their short names here. */
export const nameOf = (person: string) => ({ ...logins, ...crewWithoutLogin })[person as Demo].full_name

/** Rows that journeys can lean on; `demo.test.ts` holds them to what is said here. */
export const known = {
  /** A customer in good standing, who agreed to text messages. */
  customer: { id: idOf('customer Dana Whitford'), name: 'Dana Whitford', email: 'dana.whitford@example.com' },
  /** Sent to her and not yet due. */
  unpaidInvoice: { id: idOf('invoice 468'), number: 'INV-000468', amount: 2196.7 },
  partPaidInvoice: { id: idOf('invoice 459'), number: 'INV-000459', amount: 24150, amount_paid: 12000 },
  /** Three months late. */
  overdueInvoice: { id: idOf('invoice 429'), number: 'INV-000429', amount: 4837.45 },
  draftInvoice: { id: idOf('invoice 470'), number: 'INV-000470', amount: 644.7 },
  /** Waits for an answer, with three options. */
  openEstimate: { id: idOf('estimate 203'), number: 'EST-000203', amount: 2196.7 },
  acceptedEstimate: { id: idOf('estimate 198'), number: 'EST-000198', amount: 1543.6 },
  /** Led by `lead`, with `crew` on it. */
  project: { id: idOf('job Kensington Row townhouses'), name: 'Kensington Row townhouses' },
  /** What `crew` has to do today at one o'clock. */
  visit: { id: idOf('job Kitchen faucet and disposer'), name: 'Kitchen faucet and disposer' },
  /** Marc's, on an emergency call; `lead` and `crew` are off the clock. */
  openShift: { id: idOf('open shift'), worker: idOf('marc'), job_id: idOf('job Hot water tank leaking') },
  /** Clocked in 1,460 m from the site. */
  offSiteShift: { id: idOf('shift ravi 8'), worker: idOf('ravi') },
  /** Ran until nine in the evening; `crew` asked for a correction. */
  longShift: { id: idOf('shift crew 7'), worker: idOf('crew') },
} as const
