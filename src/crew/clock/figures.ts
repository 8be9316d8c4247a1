import { fmtHrs, hoursSoFar } from '../../business/hours'
import { grossPay, isAccepted, type PayRules, paidHours, splitDay } from '../../business/pay'
import type { Shift } from '../shift'

export function dayStart(now: Date): Date {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate())
}

/** Hours of the shifts that began since then: paid ones, and those of a running shift so far. */
export function hoursSince(start: Date, shifts: Shift[], rules: PayRules, now: Date): number {
  return begunSince(start, shifts)
    .filter(isAccepted)
    .reduce((sum, shift) => sum + hoursSoFar(shift, rules, now), 0)
}

export function earnedSince(start: Date, shifts: Shift[], rules: PayRules, rate?: number | null): number {
  return grossPay(paidHours(begunSince(start, shifts), rules), rate)
}

/** 3.7 hours as "3h 42m". */
export function elapsedText(hours: number): string {
  const minutes = Math.floor(hours * 60 + 1e-6)
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** Today's hours and which part of them is overtime, in pieces that the page may colour. */
export function todayText(hours: number, rules: PayRules): { text: string; kind?: 'overtime' | 'double' }[] {
  if (hours <= 0) return []
  const today = { text: `Today: ${fmtHrs(hours)} h` }
  if (!rules.ot_enabled) return [today]
  const { regular, overtime, double } = splitDay(hours, rules)
  return [
    today,
    { text: ` · Reg ${fmtHrs(regular)}` },
    ...(overtime > 0 ? [{ text: ` · OT 1.5× ${fmtHrs(overtime)}`, kind: 'overtime' as const }] : []),
    ...(double > 0 ? [{ text: ` · 2× ${fmtHrs(double)}`, kind: 'double' as const }] : []),
    ...(overtime > 0 || double > 0 ? [] : [{ text: ' (no OT yet)' }]),
  ]
}

function begunSince(start: Date, shifts: Shift[]): Shift[] {
  return shifts.filter(({ clock_in }) => Date.parse(clock_in) >= start.getTime())
}
