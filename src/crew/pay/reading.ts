import { crewView } from '../../business/crew-views'
import { earnedToDate } from '../../business/earned'
import { paidToDate } from '../../business/pay'
import { money2 } from '../../core/money'
import type { Database } from '../../core/tables'
import { crew } from '../context'
import { _myTes, sinceLastPeriod } from '../hours'
import type { Shift } from '../shift'

export type Payment = Database['public']['Tables']['worker_payments']['Row']

/** Where a person stands with the employer. What can't be worked out for want of data is null, never 0. */
export interface Standing {
  payments: Payment[] | null
  shifts: Shift[] | null
  paid: number | null
  /** What was taken off before, and is settled with it. */
  deducted: number
  earned: number | null
  /** Below 0 when more was paid than earned. */
  owed: number | null
}

/** The shifts from before those that the clock keeps up to date. They are many, and hardly ever change. */
let older: { since: number; shifts: Promise<Shift[] | null> } | undefined

/** Reads it anew. */
export async function readStanding(): Promise<Standing> {
  const [payments, shifts] = await Promise.all([readPayments(), allShifts()])
  const { paid = null, deducted = 0 } = payments ? paidToDate(payments) : {}
  const { profile, lunchCfg, warehouse } = crew
  const paidFor = shifts && warehouse && [...shifts, ...warehouse]
  const earned = paidFor && earnedToDate(profile, paidFor, lunchCfg).earned
  const owed = earned === null || paid === null ? null : money2(earned - paid - deducted)
  return { payments, shifts, paid, deducted, earned, owed }
}

/** The newest first, from every record that the employer keeps of the person. */
function readPayments(): Promise<Payment[] | null> {
  return crewView<Payment[]>('payments').catch(() => null)
}

async function allShifts(): Promise<Shift[] | null> {
  if (crew.hoursFrom !== 'backend') return null
  const since = sinceLastPeriod()
  if (older?.since !== since.getTime()) older = { since: since.getTime(), shifts: _myTes(crew.user.id, null, since) }
  const shifts = await older.shifts
  if (!shifts) older = undefined
  const latest = new Set(crew.lastTes.map(({ id }) => id))
  return shifts && [...crew.lastTes, ...shifts.filter(({ id }) => !latest.has(id))]
}
