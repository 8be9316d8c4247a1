import { money2 } from '../../core/money'

export interface BillLine {
  description?: string | null
  qty?: number | null
  unit_price?: number | null
  amount?: number | null
}

/** What was read from a photographed bill or receipt; anything may be missing. */
export interface Bill {
  vendor?: string | null
  invoice_no?: string | null
  /** YYYY-MM-DD */
  date?: string | null
  total?: number | null
  subtotal?: number | null
  tax?: number | null
  line_items?: BillLine[] | null
}

/** The bill's lines as those of an invoice. */
export function invoiceLines(bill: Bill) {
  return (bill.line_items ?? []).map(({ description, qty, unit_price, amount }) => {
    const quantity = Number(qty ?? 1) || 0
    const rate = Number(unit_price ?? (amount != null && quantity !== 0 ? amount / quantity : 0)) || 0
    const name = description || 'Item'
    return {
      desc: name,
      description: name,
      qty: quantity,
      rate,
      amount: amount == null ? money2(quantity * rate) : Number(amount) || 0,
    }
  })
}

/** What the expense form is filled with, by the ids of its fields. */
export function expenseFields(bill: Bill): Record<string, string> {
  const sold = (bill.line_items ?? []).map((line) => line.description).filter(Boolean)
  const note = sold.join('; ') + (bill.invoice_no ? ` (inv ${bill.invoice_no})` : '')
  const fields = {
    'c-exp-vendor': bill.vendor,
    'c-exp-amount': bill.total ?? bill.subtotal,
    'c-exp-tax': bill.tax,
    'c-exp-date': bill.date,
    'c-exp-note': note.trim().slice(0, 300),
  }
  return Object.fromEntries(
    Object.entries(fields).flatMap(([id, value]) => (value == null || value === '' ? [] : [[id, String(value)]])),
  )
}
