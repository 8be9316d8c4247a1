import { isInCanada, lacksProvince, numberIn, type Place, type Rates, salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { invMoney } from '../../../core/format'
import { cents } from '../../../core/money'
import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { priceLines, showProfit } from '../../form/pricing'
import { nameTaxes } from '../../form/taxes'
import { profitOf, type Totals, totalsOf } from '../../tax'
import { type Draft, draftOf } from './draft'
import { itemTable, readForm } from './fields'
import { writing } from './writing'

/** Works the money of the form out and shows it. */
export function recalc(): Totals {
  const settings = settingsOf(writing.business())
  const rates = salesTax(settings)
  const isShare = textIn('ib-disc-type') !== 'amt'
  $<HTMLInputElement>('ib-disc-pct')!.max = isShare ? '100' : ''
  const worked = totalsOf(priceLines(itemTable()), {
    discount: numberIn(textIn('ib-disc-pct')) ?? 0,
    discountType: isShare ? 'pct' : 'amt',
    limits: Number(writing.invoice?.discount_amount) < 0 ? 'surcharged' : undefined,
    rates: {
      gst: numberIn(textIn('ib-gst-rate'), 100) ?? rates.gst,
      pst: numberIn(textIn('ib-pst-rate'), 100) ?? rates.pst,
    },
    shipping: numberIn(textIn('ib-shipping')) ?? 0,
    adjustment: numberIn(textIn('ib-adjust')) ?? 0,
  })
  const totals = { ...worked, ...storedSums(rates) }
  show('ib-subtotal', totals.sub)
  show('ib-gst-amt', totals.gst)
  show('ib-pst-amt', totals.pst)
  show('ib-disc-amt', totals.disc)
  show('ib-total', totals.total)
  // A stored invoice keeps its rate.
  $('ib-taxnote')!.hidden = Boolean(writing.invoice) || !lacksProvince(settings)
  nameTax(settings, { gst: totals.gstRate, pst: totals.pstRate })
  showProfit($('ib-margin-row')!, profitOf(totals), totals.cost)
  return totals
}

/**
 * The sums of the stored invoice, as long as the form asks for the same. Hours, visits and estimates are rounded in ways of their
 * own, and whoever mends a subject changes nothing that the customer owes. Those of older documents may not add up.
 */
function storedSums(rates: Rates): Partial<Totals> | null {
  const { invoice } = writing
  if (!invoice || priceIn(readForm()) !== priceIn(draftOf(invoice, rates))) return null
  const sums = {
    sub: Number(invoice.sub_total),
    gst: Number(invoice.gst_amount),
    pst: Number(invoice.tax_2_amount),
    disc: Number(invoice.discount_amount),
    ship: Number(invoice.shipping),
    adj: Number(invoice.adjustment),
    total: Number(invoice.amount),
  }
  const added = sums.sub + sums.gst + sums.pst - sums.disc + sums.ship + sums.adj
  return cents(added) === sums.total ? sums : null
}

/** All that the sums follow from. */
function priceIn({ discPct, discType, gstRate, pstRate, shipping, adjust, items }: Draft): string {
  const lines = items.map(({ qty, rate, gst, pst }) => [qty, rate, gst, pst])
  return JSON.stringify([discPct, discType, gstRate, pstRate, shipping, adjust, lines])
}

/** On every line and at the foot. The harmonised tax isn't the federal one alone. */
function nameTax(place: Place, rates: Rates): void {
  const name = nameTaxes(itemTable().closest('.panel')!, place, rates)
  const isCanadian = isInCanada(place)
  $('ib-federal')!.hidden = name !== 'GST' || !isCanadian
  $('ib-provincial')!.hidden = !isCanadian
  $('ib-gst-rate')!.title =
    `${name === 'GST' && isCanadian ? 'Federal GST' : name} rate — applied to ${name}-eligible lines`
}

function show(id: string, amount: number): void {
  $(id)!.textContent = invMoney(amount)
}
