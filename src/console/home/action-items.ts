/*
 * Turns rows of open work into the items of the "Action needed" list. The builders get rows that
 * were read elsewhere, take ages in days from `ageOf` and keep what has reached a limit. Some
 * return an item for each record, others go through `summary` for a single item on the whole kind,
 * and an empty array means there is nothing to tell. The caller joins the results and sorts them
 * by `sev`, then `age`, so these two numbers decide the place in the list.
 */
import { salesTax, taxName } from '../../business/sales-tax'
import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { ageOf } from './days'

/** Something that has been open too long. The list shows the severest first, and of those the oldest. */
export interface Item {
  /**
   * 3 is the severest, and the panel gives it a red dot.
   */
  sev: 1 | 2 | 3
  /** In days, or far above any real age for what comes before everything else. */
  age: number
  text: Markup
  /**
   * The label of the button. The panel writes "Open" instead for somebody who can only look.
   */
  cta: string
  /**
   * The view that the button opens. `__push` is no view: it makes the button turn on alerts.
   */
  view: string
  /** A field of that view to lead to. */
  focus?: string
  /** The estimate that it is about. */
  estimate?: string
  /** The project whose extra work it is about. */
  project?: string | null
  /** How many others are like it that nobody has read, because they are less old. */
  others?: number
}

type When = string | null
/**
 * Gives false for exactly one, which the template leaves out, so 0 and 2 take the ending and 1
 * doesn't.
 */
const s = (count: number) => count !== 1 && 's'

/**
 * Gives one item at most: outside Canada it asks for a rate, in Canada for the province.
 */
export function taxSetup(
  settings: {
    country?: string | null
    province?: string | null
    gst_number?: string | null
    gst_rate?: number | null
    pst_rate?: number | null
  },
  normalize: (country: string) => string = String,
): Item[] {
  const stored = settings.country || 'Canada'
  // `normalize` may answer with an empty string for a name it doesn't know; the stored name then
  // stands.
  const country = normalize(stored) || stored
  // Zero is a rate that somebody chose, so the type is tested and not whether the value is truthy.
  const set = (rate: unknown) => typeof rate === 'number'
  // `as const` keeps `sev` the literal 3, which `Item` requires, instead of widening it to a
  // number.
  const item = { sev: 3, view: 'view-settings' } as const
  if (country !== 'Canada') {
    if (set(settings.gst_rate)) return []
    const text = html`${sign('🧾')}Your tax rate isn't set, so invoices are charging <b>no sales tax</b>. Set the rate for ${country}.`
    return [{ ...item, age: 9998, text, cta: 'Set tax rate', focus: 'cset-tax1' }]
  }
  // A PST rate settles the matter even without a province. A province of nothing but spaces
  // doesn't.
  if (settings.province?.trim() || set(settings.pst_rate)) return []
  const rate = settings.gst_rate ?? 5
  const only = html`<b>no PST</b> — ${rate}% ${taxName('GST', settings, rate)} only`
  const text = html`${sign('🧾')}Your province isn't set, so invoices are charging ${salesTax(settings).charged ? only : html`<b>no sales tax</b>`}. Set it and your sales tax is right from the next invoice.`
  // No real age, only a rank: among items of severity 3 this follows missed check-ins (99,999) and
  // the offer of alerts (99,998), and precedes real ages.
  return [{ ...item, age: 9999, text, cta: 'Set province', focus: 'cset-province' }]
}

/** Of all that are late the database knows the sum. `oldest`: the day on which the first was due. */
export function overdueInvoices({ count, total, oldest }: { count: number; total: number; oldest: When }): Item[] {
  // `oldest` may be null when nothing is late, so this comes before any age is worked out.
  if (!count) return []
  const age = ageOf(oldest)
  const text = html`${sign('💰')}<b>${count} overdue invoice${s(count)}</b> — ${money(total)} owed (oldest ${age}d past due)`
  return [{ sev: 3, age, text, cta: 'Chase', view: 'view-invoices' }]
}

/**
 * Each order gets its own item, because the button leads to the extra work of its project.
 */
export function unbilledChangeOrders(
  rows: {
    job_id: string | null
    title: string
    status: string
    /** What of it is on no invoice. */
    due: number
    signer_name: string | null
    decided_at: When
    created_at: When
  }[],
): Item[] {
  // A signer's name counts as approval whatever the status says. The age runs from the decision
  // or, where none is recorded, from the creation: an order signed but undecided and created 9
  // days ago reads "approved 9d ago".
  return rows
    .filter(({ status, signer_name, due }) => (status === 'approved' || signer_name) && due > 0)
    .map((row) => ({ ...row, age: ageOf(row.decided_at ?? row.created_at) }))
    .filter(({ age }) => age >= 3)
    .map(({ job_id, title, due, age }) => ({
      sev: 3,
      age,
      text: html`${sign('💵')}<b>Change order “${title || 'extra work'}”</b> approved ${age}d ago, not billed (${money(due)})`,
      cta: 'Bill it',
      view: 'view-team-jobs',
      project: job_id,
    }))
}

export function openIncidents(rows: { status: string; occurred_at: When }[]): Item[] {
  // Lower case makes "Resolved" count as resolved. An incident without a status stays in the list
  // as open.
  return rows
    .filter(({ status }) => !['closed', 'resolved'].includes(status?.toLowerCase()))
    .map(({ occurred_at }) => ageOf(occurred_at))
    .filter((age) => age >= 7)
    .map((age) => ({
      sev: 3,
      age,
      text: html`${sign('⚠️')}<b>Safety incident open ${age}d</b> — needs review / close`,
      cta: 'Review',
      view: 'view-team-safety',
    }))
}

export function unansweredEstimates(
  rows: { id: string; number: string | null; issued_on: When; expired?: boolean; waiting?: number }[],
): Item[] {
  // `waiting` is the number of all such quotes, `rows` only those that were read. The first item
  // kept carries the difference, so the badge counts the unread ones once: 1500 waiting and 2 read
  // gives 1498.
  return rows
    .map((estimate) => ({ ...estimate, age: ageOf(estimate.issued_on) }))
    .filter(({ age }) => age >= 7)
    .map(({ id, number, expired, waiting, age }, place) => ({
      sev: 2,
      age,
      others: place === 0 && waiting ? waiting - rows.length : 0,
      text: html`${sign('🧾')}<b>Quote ${number}</b> — sent ${age}d ago, still no answer`,
      // Its customer can't accept it any more.
      cta: expired ? 'Open' : 'Follow up',
      view: 'view-estimates',
      estimate: id,
    }))
}

export function unapprovedTime(rows: { clock_out: When }[]): Item[] {
  return summary(
    agesFrom(
      3,
      rows.map(({ clock_out }) => clock_out),
    ),
    { sev: 2, cta: 'Approve', view: 'view-team-time' },
    (count, oldest) =>
      html`${sign('⏱️')}<b>${count} time ${count === 1 ? 'entry' : 'entries'} awaiting approval</b> (oldest ${oldest}d)`,
  )
}

export function unpricedRequests(rows: { created_at: When }[]): Item[] {
  return summary(
    agesFrom(
      2,
      rows.map(({ created_at }) => created_at),
    ),
    { sev: 2, cta: 'Price', view: 'view-team-materials' },
    (count, oldest) =>
      html`${sign('📦')}<b>${count} material ${count === 1 ? 'request' : 'requests'} awaiting pricing</b> (oldest ${oldest}d)`,
  )
}

/**
 * Tasks in triage haven't been sent out, so they can't be late. One due today has age 0 and is
 * left out too.
 */
export function lateTasks(rows: { status: string; due_date: When }[]): Item[] {
  return summary(
    agesFrom(
      1,
      rows.filter(({ status }) => status !== 'triage').map(({ due_date }) => due_date),
    ),
    { sev: 2, cta: 'Review', view: 'view-team-tasks' },
    (count, oldest) =>
      html`${sign('📋')}<b>${count} crew task${s(count)} past due</b> (oldest ${oldest}d) — chase or reschedule`,
  )
}

/**
 * `done_at` is preferred, and `completed_at` serves where it is missing. With neither, the task
 * isn't counted.
 */
export function unverifiedTasks(rows: { done_at: When; completed_at: When }[]): Item[] {
  return summary(
    agesFrom(
      3,
      rows.map(({ done_at, completed_at }) => done_at ?? completed_at),
    ),
    { sev: 1, cta: 'Verify', view: 'view-team-tasks' },
    (count, oldest) =>
      html`${sign('✅')}<b>${count} completed task${s(count)} awaiting sign-off</b> (oldest ${oldest}d) — verify the work`,
  )
}

export function openCallbacks(rows: { status: string; reported_on: When }[]): Item[] {
  return summary(
    agesFrom(
      14,
      rows.filter(({ status }) => !['resolved', 'closed'].includes(status)).map(({ reported_on }) => reported_on),
    ),
    { sev: 3, cta: 'Handle', view: 'view-warranty' },
    (count, oldest) =>
      html`${sign('🔧')}<b>${count} callback${s(count)} still open</b> (oldest ${oldest}d) — a customer is waiting`,
  )
}

/**
 * A tool counts from the day after its service date, when its age reaches 1.
 */
export function toolsToService(rows: { next_service: When }[]): Item[] {
  return summary(
    agesFrom(
      1,
      rows.map(({ next_service }) => next_service),
    ),
    { sev: 2, cta: 'Review', view: 'view-equipment' },
    (count, oldest) =>
      html`${sign('🛠')}<b>${count} tool${s(count)} past due for service</b> (oldest ${oldest}d) — book it before it fails on site`,
  )
}

/** Given the checkouts of what is in use, of each tool the latest first. */
export function toolsLongOut(checkouts: { equipment_id: string; at: When }[]): Item[] {
  const latest = new Map<string, When>()
  // Keeps the first checkout met for each tool, so the rows must come latest first. A drill taken
  // 2 days ago and once 90 days ago counts as 2 and stays off the list; in the reverse order it
  // would be reported.
  for (const { equipment_id, at } of checkouts) if (!latest.has(equipment_id)) latest.set(equipment_id, at)
  return summary(
    agesFrom(30, [...latest.values()]),
    { sev: 1, cta: 'Check', view: 'view-equipment' },
    (count, oldest) =>
      html`${sign('🧰')}<b>${count} tool${s(count)} checked out over 30 days</b> (oldest ${oldest}d) — confirm it's still on site, not lost`,
  )
}

export function endingWarranties(rows: { expiry_date: When }[]): Item[] {
  // A date ahead has a negative age, so the minus sign gives the days left. Today (0) and 60 both
  // count, while a warranty that has ended drops out.
  const left = rows.map(({ expiry_date }) => -ageOf(expiry_date)).filter((days) => days >= 0 && days <= 60)
  // Turns the days left round, so that the nearest end ranks highest: one ending today gets 60,
  // one ending in 60 days gets 0.
  return summary(
    left.map((days) => 60 - days),
    { sev: 1, cta: 'Review', view: 'view-warranty' },
    (count) =>
      html`${sign('🛡️')}<b>${count} warrant${count === 1 ? 'y' : 'ies'} expiring within 60 days</b> — offer a renewal or service check`,
  )
}

export function unapprovedReceipts(rows: { created_at: When }[]): Item[] {
  // There is no least age, so a receipt of today counts. `|| 0` keeps one whose age is not a
  // number from spoiling the maximum, and an age of 0 isn't mentioned.
  return summary(
    rows.map(({ created_at }) => ageOf(created_at) || 0),
    { sev: 2, cta: 'Approve', view: 'view-expenses' },
    (count, oldest) =>
      html`${sign('🧾')}<b>${count} receipt${s(count)} from the field awaiting approval</b>${oldest >= 1 && ` (oldest ${oldest}d)`}`,
  )
}

/**
 * Only the number of rows matters. The age of 99,999 is a rank that puts this above the other
 * items here.
 */
export function missedCheckins(rows: unknown[]): Item[] {
  return summary(
    rows.map(() => 99_999),
    { sev: 3, cta: 'See who', view: 'view-team-safety' },
    (count) => html`${sign('🚨')}<b>${count} lone-worker check-in${s(count)} OVERDUE</b> — call them now`,
  )
}

export function endingCertificates(rows: { expires_on: When }[]): Item[] {
  // Ages are negative before the last day, so −30 means 30 days left. There is no upper limit: a
  // certificate that expired 400 days ago still counts.
  const ages = rows.map(({ expires_on }) => ageOf(expires_on)).filter((age) => age >= -30)
  // On its last day a certificate has age 0 and is still only expiring; from the next day it
  // raises the severity to 2.
  const expired = ages.some((age) => age >= 1)
  // The same age for all, so the place in the list depends on the severity and not on how long ago
  // one expired.
  return summary(
    ages.map(() => 30),
    { sev: expired ? 2 : 1, cta: 'Review', view: 'view-team-safety' },
    (count) =>
      html`${sign('🎓')}<b>${count} crew certificate${s(count)}${expired && ' expired or'} expiring within 30 days</b> — book the renewal`,
  )
}

/**
 * Gives the item without asking whether alerts are off; the caller must have found that out.
 */
export function alertsOffer(): Item {
  const text = html`${sign('🔔')}<b>Alerts are off</b> on this device — overdue lone-worker check-ins and field incidents won't reach your phone`
  return { sev: 3, age: 99_998, text, cta: 'Turn on', view: '__push' }
}

function agesFrom(least: number, dates: When[]): number[] {
  // A record without a date doesn't pass the comparison, so it is neither counted nor taken for
  // the oldest.
  return dates.map((date) => ageOf(date)).filter((age) => age >= least)
}

/** One item for all records of a kind, with the age of the oldest; none without any. */
function summary(
  ages: number[],
  item: Omit<Item, 'age' | 'text'>,
  text: (count: number, oldest: number) => Markup,
): Item[] {
  // `reduce` has no starting value and would throw on an empty array, so this check must come
  // first.
  if (!ages.length) return []
  const oldest = ages.reduce((one, other) => Math.max(one, other))
  return [{ ...item, age: oldest, text: text(ages.length, oldest) }]
}

/** The state has a mark of its own; the pictograph is part of the text. */
function sign(pictograph: string): Markup {
  // The space stands inside the span, so that it goes wherever the pictograph is hidden or
  // removed.
  return html`<span class="pic">${pictograph} </span>`
}
