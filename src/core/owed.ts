interface Invoice {
  status?: string | null
  amount?: unknown
  amount_paid?: unknown
}

const CANCELLED = ['void', 'cancelled']
/** States in which nobody is asked for money any more, or not yet. */
export const SETTLED = ['draft', 'paid', ...CANCELLED]

export function isOpen({ status }: Invoice): boolean {
  return !SETTLED.includes(status ?? '')
}

export function isCancelled({ status }: Invoice): boolean {
  return CANCELLED.includes(status ?? '')
}

/** What is still owed; below zero when more came in than was asked for. */
export function balanceOf({ amount, amount_paid }: Invoice): number {
  return (Number(amount) || 0) - (Number(amount_paid) || 0)
}

/** Whether there is more left than rounding leaves over: nobody is asked for half a cent. */
export function isOwed(invoice: Invoice): boolean {
  return balanceOf(invoice) > 0.005
}
