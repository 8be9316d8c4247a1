import { today10 } from '../core/format'
import { money2 } from '../core/money'

interface Invoice {
  status?: string | null
  amount?: unknown
  amount_paid?: unknown
  /** What went back to the customer's card and isn't asked for any more. */
  not_owed?: unknown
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
export function balanceOf({ amount, amount_paid, not_owed }: Invoice): number {
  return (Number(amount) || 0) - (Number(amount_paid) || 0) - (Number(not_owed) || 0)
}

/** Whether there is more left than rounding leaves over: nobody is asked for half a cent. */
export function isOwed(invoice: Invoice): boolean {
  return balanceOf(invoice) > 0.005
}

/** What the customer is asked for now, to the cent. */
export function leftToPay(invoice: Invoice): number {
  return isOpen(invoice) ? Math.max(0, money2(balanceOf(invoice))) : 0
}

/** Whether its customer has nothing to pay any more. */
export function isSettled(invoice: Invoice): boolean {
  return invoice.status === 'paid' || !isOwed(invoice)
}

/** What an invoice comes to without its taxes, as contracts and costs are counted; nothing when it was cancelled. */
export function netOf(invoice: Invoice & { gst_amount?: unknown; tax_2_amount?: unknown }): number {
  const { amount, gst_amount, tax_2_amount } = invoice
  if (isCancelled(invoice)) return 0
  return (Number(amount) || 0) - (Number(gst_amount) || 0) - (Number(tax_2_amount) || 0)
}

interface Receipt {
  sub_total?: unknown
  gst_amount?: unknown
  tax_2_amount?: unknown
  amount?: unknown
}

/** The discounts and charges of a receipt's invoice. It keeps none of them, and has to add up all the same. */
export function restOf({ sub_total, gst_amount, tax_2_amount, amount }: Receipt): number {
  if (sub_total == null) return 0
  return (Number(amount) || 0) - (Number(sub_total) || 0) - (Number(gst_amount) || 0) - (Number(tax_2_amount) || 0)
}

/** How much of what a receipt tells of was taken back since: the cheque bounced, or it was entered by mistake. */
export function takenBack({ amount, kept }: { amount?: number | null; kept?: number | null }): number {
  return kept == null ? 0 : Math.max(0, money2(Number(amount) - kept))
}

/** An invoice's status as people see it. Overdue is a matter of today's date and never stored. */
export function effStatus<Status extends string | null | undefined>(
  invoice: { status?: Status; due_on?: string | null },
  today = today10(),
): Status | 'overdue' {
  const late = invoice.status === 'unpaid' && invoice.due_on && invoice.due_on.slice(0, 10) < today
  return late ? 'overdue' : (invoice.status as Status)
}
