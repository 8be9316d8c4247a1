import { isInCanada, numberIn, type Place, type Rates, salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { invMoney } from '../../../core/format'
import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { priceLines, showProfit } from '../../form/pricing'
import { nameTaxes } from '../../form/taxes'
import { profitOf, type Totals, totalsOf } from '../../tax'
import { itemTable } from './fields'
import { writing } from './writing'

/** Works the money of the form out and shows it. */
export function recalc(): Totals {
  const settings = settingsOf(writing.business())
  const rates = salesTax(settings)
  const isShare = textIn('ib-disc-type') !== 'amt'
  $<HTMLInputElement>('ib-disc-pct')!.max = isShare ? '100' : ''
  const totals = totalsOf(priceLines(itemTable()), {
    discount: numberIn(textIn('ib-disc-pct')) ?? 0,
    discountType: isShare ? 'pct' : 'amt',
    rates: {
      gst: numberIn(textIn('ib-gst-rate'), 100) ?? rates.gst,
      pst: numberIn(textIn('ib-pst-rate'), 100) ?? rates.pst,
    },
    shipping: numberIn(textIn('ib-shipping')) ?? 0,
    adjustment: numberIn(textIn('ib-adjust')) ?? 0,
  })
  show('ib-subtotal', totals.sub)
  show('ib-gst-amt', totals.gst)
  show('ib-pst-amt', totals.pst)
  show('ib-disc-amt', totals.disc)
  show('ib-total', totals.total)
  nameTax(settings, { gst: totals.gstRate, pst: totals.pstRate })
  showProfit($('ib-margin-row')!, profitOf(totals), totals.cost)
  return totals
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
