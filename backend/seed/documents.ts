import { ITEMS } from './catalogue'
import { cents, firm, idOf } from './world'

export interface Line {
  name: string
  detail: string
  qty: number
  rate: number
  gst: boolean
}

/** Reads lines as "CALL; HR×2.5; Progress draw 1=18400": goods by their code, or words and an amount. */
export function linesOf(text: string): Line[] {
  return text.split('; ').map((part) => {
    const [words, amount] = part.split('=')
    if (amount) return { name: words!, detail: '', qty: 1, rate: Number(amount), gst: true }
    const [sku, qty = '1'] = part.split('×')
    const item = ITEMS.find((one) => one.sku === sku)
    if (!item) throw new Error(`The demo sells no "${part}".`)
    return {
      name: item.name,
      detail: item.description ?? '',
      qty: Number(qty),
      rate: item.rate,
      gst: item.is_gst_eligible,
    }
  })
}

/** The lines as an invoice keeps them. */
export function invoiceLines(lines: Line[]) {
  return lines.map(({ name, detail, qty, rate, gst }) => ({
    desc: name,
    description: detail,
    qty,
    rate,
    gst,
    pst: false,
    amount: qty * rate,
  }))
}

/** The sums of a document in Alberta: 5 % on the lines that take it. */
export function totalsOf(lines: Line[]) {
  const sum = (some: Line[]) => some.reduce((total, { qty, rate }) => total + qty * rate, 0)
  const sub_total = cents(sum(lines))
  const gst_amount = cents((sum(lines.filter(({ gst }) => gst)) * 5) / 100)
  return {
    sub_total,
    discount_pct: 0,
    discount_amount: 0,
    gst_pct: 5,
    gst_amount,
    tax_name: gst_amount > 0 ? 'GST (5%)' : null,
    tax_2_pct: 0,
    tax_2_amount: 0,
    tax_2_name: null,
    tax_total: gst_amount,
    shipping: 0,
    adjustment: 0,
    amount: cents(sub_total + gst_amount),
  }
}

interface Sent {
  id: string
  number: string
  customer_name: string
  customer_email: string
  share_token?: string
  sent_at?: string
}

/** The link by which the office sent a document to its customer. */
export function shareOf(doc_type: 'estimate' | 'invoice', document: Sent) {
  return {
    owner: firm,
    doc_type,
    doc_id: document.id,
    doc_number: document.number,
    recipient_name: document.customer_name,
    recipient_email: document.customer_email,
    share_token: document.share_token,
    created_by: idOf('office'),
    shared_at: document.sent_at,
  }
}
