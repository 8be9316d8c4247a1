import { balanceOf, effStatus, isCancelled, isOpen, isOwed } from '../../business/owed'
import { readDate, today10 } from '../../core/format'
import type { Invoice } from './invoice'

type Owed = Pick<Invoice, 'status' | 'due_on' | 'paid_on' | 'amount' | 'amount_paid' | 'customer_email'>

const DAY = 86_400_000

export interface Sum {
  count: number
  total: number
}

/** What the tiles tell of all invoices: drafts count nowhere. */
export interface Tally {
  collected: number
  unpaid: Sum
  overdue: Sum
  /** Settled since the month began. */
  paidThisMonth: Sum
}

export function tally(invoices: Owed[], today = today10()): Tally {
  const sums = { unpaid: none(), overdue: none(), paidThisMonth: none() }
  let collected = 0
  for (const invoice of invoices) {
    if (invoice.status === 'draft') continue
    collected += Number(invoice.amount_paid) || 0
    if (isCancelled(invoice)) continue
    const late = effStatus(invoice, today) === 'overdue'
    if (isOwed(invoice)) add(late ? sums.overdue : sums.unpaid, balanceOf(invoice))
    else if (invoice.paid_on?.slice(0, 7) === today.slice(0, 7)) add(sums.paidThisMonth, Number(invoice.amount) || 0)
  }
  return { collected, ...sums }
}

export interface Ageing {
  total: number
  current: number
  /** 1 to 15, 16 to 30, 31 to 45 and more days past due. */
  late: [number, number, number, number]
  /** Whole percent of the total. */
  lateShare: number
}

/** How old the receivables are. Unlike the tiles this counts the smallest balance, and takes "paid" at its word. */
export function age(invoices: Owed[], today = today10()): Ageing {
  const ageing: Ageing = { total: 0, current: 0, late: [0, 0, 0, 0], lateShare: 0 }
  const midnight = Number(readDate(today))
  for (const invoice of invoices) {
    const balance = balanceOf(invoice)
    if (!isOpen(invoice) || balance <= 0) continue
    ageing.total += balance
    const due = readDate(invoice.due_on)
    // Rounded, because a day on which the clocks change is an hour short or long.
    const days = due ? Math.round((midnight - Number(due)) / DAY) : 0
    if (days < 1) ageing.current += balance
    else ageing.late[days > 45 ? 3 : days > 30 ? 2 : days > 15 ? 1 : 0] += balance
  }
  const late = ageing.late.reduce((sum, bucket) => sum + bucket)
  if (ageing.total > 0) ageing.lateShare = Math.round((late / ageing.total) * 100)
  return ageing
}

/** The overdue invoices: those whose customer can be written to, and how many can't. */
export function remindable<Row extends Owed>(invoices: Row[], today = today10()): { rows: Row[]; unreachable: number } {
  const late = invoices.filter((invoice) => effStatus(invoice, today) === 'overdue' && isOwed(invoice))
  const rows = late.filter(({ customer_email }) => customer_email?.trim())
  return { rows, unreachable: late.length - rows.length }
}

function none(): Sum {
  return { count: 0, total: 0 }
}

function add(sum: Sum, amount: number): void {
  sum.count++
  sum.total += amount
}
