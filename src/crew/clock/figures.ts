import { fmtHrs } from '../../business/hours'
import { type PayRules, splitDay } from '../../business/pay'

/** 3.7 hours as "3h 42m". */
export function elapsedText(hours: number): string {
  const minutes = Math.floor(hours * 60 + 1e-6)
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** Today's hours and which part of them is overtime, in pieces that the page may colour. */
export function todayText(hours: number, rules?: PayRules | null): { text: string; kind?: 'overtime' | 'double' }[] {
  if (hours <= 0) return []
  const today = { text: `Today: ${fmtHrs(hours)} h` }
  if (!rules?.ot_enabled) return [today]
  const { regular, overtime, double } = splitDay(hours, rules)
  return [
    today,
    { text: ` · Reg ${fmtHrs(regular)}` },
    ...(overtime > 0 ? [{ text: ` · OT 1.5× ${fmtHrs(overtime)}`, kind: 'overtime' as const }] : []),
    ...(double > 0 ? [{ text: ` · 2× ${fmtHrs(double)}`, kind: 'double' as const }] : []),
    ...(overtime > 0 || double > 0 ? [] : [{ text: ' (no OT yet)' }]),
  ]
}
