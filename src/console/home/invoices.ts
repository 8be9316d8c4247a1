/** States in which nobody is asked for money any more, or not yet. */
export const SETTLED = ['draft', 'paid', 'void', 'cancelled']

interface Invoice {
  status?: string | null
  amount?: number | null
  amount_paid?: number | null
}

export function isOpen({ status }: Invoice): boolean {
  return !SETTLED.includes(status ?? '')
}

export function balanceOf({ amount, amount_paid }: Invoice): number {
  return (Number(amount) || 0) - (Number(amount_paid) || 0)
}
