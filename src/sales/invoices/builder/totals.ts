import { defaultRates, numberIn, taxName } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { invMoney } from '../../../core/format'
import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { profitOf, type Totals, totalsOf } from '../../tax'
import { lineRows, readLines } from './lines'
import { writing } from './writing'

/** Works the money of the form out and shows it. */
export function recalc(): Totals {
  const lines = readLines().map(({ qty, rate, cost, gst, pst }) => ({
    qty: Number(qty) || 0,
    rate: Number(rate) || 0,
    cost: Number(cost) || 0,
    gst,
    pst,
  }))
  const settings = settingsOf(writing.business())
  const rates = defaultRates(settings)
  const totals = totalsOf(lines, {
    discount: numberIn(textIn('ib-disc-pct')) ?? 0,
    discountType: textIn('ib-disc-type') === 'amt' ? 'amt' : 'pct',
    rates: {
      gst: numberIn(textIn('ib-gst-rate')) ?? rates.gst,
      pst: numberIn(textIn('ib-pst-rate')) ?? rates.pst,
    },
    shipping: numberIn(textIn('ib-shipping')) ?? 0,
    adjustment: numberIn(textIn('ib-adjust')) ?? 0,
  })
  for (const [place, row] of lineRows().entries()) {
    row.querySelector('.ib-amt')!.textContent = invMoney(lines[place]!.qty * lines[place]!.rate)
  }
  show('ib-subtotal', totals.sub)
  show('ib-gst-amt', totals.gst)
  show('ib-pst-amt', totals.pst)
  show('ib-disc-amt', totals.disc)
  show('ib-total', totals.total)
  nameTax(taxName('GST', settings, totals.gstRate))
  showProfit(totals)
  return totals
}

/** On every line and at the foot. The harmonised tax isn't the federal one alone. */
function nameTax(name: string): void {
  for (const label of document.querySelectorAll('.ib-tax')) label.textContent = name
  $('ib-federal')!.hidden = name !== 'GST'
  $('ib-gst-rate')!.title = `${name === 'GST' ? 'Federal GST' : name} rate — applied to ${name}-eligible lines`
}

function show(id: string, amount: number): void {
  $(id)!.textContent = invMoney(amount)
}

function showProfit(totals: Totals): void {
  const earned = profitOf(totals)
  $('ib-margin-row')!.hidden = !earned
  if (!earned) return
  const { profit, percent } = earned
  const figure = $('ib-margin')!
  figure.textContent = `${invMoney(profit)} (${percent}%) · cost ${invMoney(totals.cost)}`
  figure.className = profit < 0 ? 'loss' : 'gain'
}
