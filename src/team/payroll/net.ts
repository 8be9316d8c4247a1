import { whyVoid } from '../../business/pay'
import { money2 } from '../../core/money'
import type { Payment } from '../team'

/** Something that goes on or off what a person earned. */
export interface Adjustment {
  label: string
  /** In percent of the gross pay, or an amount. */
  kind: 'pct' | 'flat'
  sign: 1 | -1
  value: number
}

/** A line as it is stored, whatever it lacks. */
export function adjustmentOf({ label, kind, sign, value }: Partial<Adjustment>): Adjustment {
  return {
    label: label ?? '',
    kind: kind === 'pct' ? 'pct' : 'flat',
    sign: Number(sign) === -1 ? -1 : 1,
    value: Number(value) || 0,
  }
}

/**
 * What is left of the gross pay. Each line is an amount of whole cents, as it would stand on paper. Of the fixed ones only so
 * much counts as earlier payments `left`.
 */
export function netPay(gross: number, lines: Adjustment[], left = 1): number {
  return money2(gross + percentages(gross, lines) + money2(fixed(lines) * left))
}

const percentages = (gross: number, lines: Adjustment[]) => sumOf(lines, 'pct', (value) => (gross * value) / 100)
const fixed = (lines: Adjustment[]) => sumOf(lines, 'flat', (value) => value)

function sumOf(lines: Adjustment[], kind: Adjustment['kind'], amountOf: (value: number) => number): number {
  const own = lines.filter((line) => line.kind === kind)
  return own.reduce((sum, { sign, value }) => sum + money2(sign * amountOf(value)), 0)
}

/**
 * How much of the fixed lines is left for the next payment: 1 is all of them. A part payment takes its share, the next one the rest,
 * and the one after that begins anew.
 */
export function fixedLeft(payments: Payment[]): number {
  const kept = payments.filter((payment) => !whyVoid(payment))
  const taken = kept.reduce((sum, { fixed_share }) => sum + Number(fixed_share), 0)
  return 1 - (Number(taken.toFixed(9)) % 1)
}

/** How much of them a payment takes of what is owed. What it deducts may have been entered by hand; the percentages go first. */
export function fixedShare(
  { amount, deducted }: { amount: number; deducted: number },
  { owed, lines, left }: { owed: number; lines: Adjustment[]; left: number },
): number {
  const whole = fixed(lines)
  // Where nothing fixed is deducted any more, nothing is left of it either.
  if (!whole) return left % 1
  const gross = Math.min(amount + deducted, owed)
  const taken = (-deducted - percentages(gross, lines)) / whole
  return Math.min(left, Math.max(0, taken))
}
