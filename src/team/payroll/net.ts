import { money2 } from '../../core/money'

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

/** What is left of the gross pay. Each line is an amount of whole cents, as it would stand on paper. */
export function netPay(gross: number, lines: Adjustment[]): number {
  const amounts = lines.map(({ kind, sign, value }) => money2(sign * (kind === 'pct' ? (gross * value) / 100 : value)))
  return money2(amounts.reduce((sum, amount) => sum + amount, gross))
}
