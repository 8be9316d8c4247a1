import { ITEMS } from './catalogue'
import { cents } from './world'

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

/** The sums of a document in Alberta: 5 % on the lines that take it, after a discount spread over all of them. */
export function totalsOf(lines: Line[], discount_pct = 0) {
  const sum = (some: Line[]) => some.reduce((total, { qty, rate }) => total + qty * rate, 0)
  const sub_total = cents(sum(lines))
  const discount_amount = cents((sum(lines) * discount_pct) / 100)
  const gst_amount = cents((sum(lines.filter(({ gst }) => gst)) * (1 - discount_pct / 100) * 5) / 100)
  return {
    sub_total,
    discount_pct,
    discount_amount,
    gst_pct: 5,
    gst_amount,
    tax_name: gst_amount > 0 ? 'GST (5%)' : null,
    tax_2_pct: 0,
    tax_2_amount: 0,
    tax_2_name: null,
    tax_total: gst_amount,
    shipping: 0,
    adjustment: 0,
    amount: cents(sub_total + gst_amount - discount_amount),
  }
}
