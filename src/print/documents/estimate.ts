import type { StoredLine } from '../../business/lines'
import { taxName } from '../../business/sales-tax'
import { cityLine, gstLine, stacked } from '../../business/sender'
import { fmtDate, invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'
import { brandHeader, categoryLine, itemTable, printButton, type Settings, senderOf } from './parts'

export type Estimate = Partial<Database['public']['Tables']['estimates']['Row']>

interface Option {
  label?: string | null
  line_items?: StoredLine[] | null
  sub_total?: number | null
  gst_amount?: number | null
  tax_name?: string | null
  tax_2_amount?: number | null
  tax_2_name?: string | null
  amount?: number | null
}

/** An estimate as the office sees and prints it, with all it offers to choose from. */
export function estimateHTML(estimate: Estimate): string {
  const { owner, valid_until, customer_name, subject, customer_notes, terms_conditions } = estimate
  const settings = senderOf(owner)
  const category = categoryLine(estimate)
  const options = optionsOf(estimate)
  const customer = stacked([estimate.customer_address, estimate.customer_phone, estimate.customer_email])
  return html`<article class="inv-doc fold">
    <header>
      ${brandHeader(settings, stacked([settings.address, cityLine(settings), gstLine(settings)])) || html`<div></div>`}
      <div><h1>ESTIMATE</h1><p>#${estimate.number}</p>${valid_until && html`<p class="muted">Valid until ${fmtDate(valid_until)}</p>`}</div>
    </header>
    ${customer_name && html`<div class="who"><div><span class="cap">To</span><br><b>${customer_name}</b>${customer && html`<br>${customer}`}</div></div>`}
    ${subject && html`<p class="muted">${subject}</p>`}
    ${category && html`<p>${category}</p>`}
    ${options.length > 1 && html`<p class="muted choose">Each option is a complete quote. Choose the one that suits you.</p>`}
    ${options.map((option, at) => optionCard(option, at, estimate.chosen_option === at, settings))}
    <div class="end">
      ${customer_notes && html`<p><b>Notes:</b> ${customer_notes}</p>`}
      ${terms_conditions && html`<p class="muted"><b>Terms:</b> ${terms_conditions}</p>`}
    </div>
    <p class="no-print">${printButton}</p>
  </article>`.text
}

/** Older estimates offer one thing only, written on the record itself. */
function optionsOf({ options, line_items, sub_total, gst_amount, amount, tax_name }: Estimate): Option[] {
  if (Array.isArray(options) && options.length > 0) return options
  return [{ label: 'Quote', line_items, sub_total, gst_amount, amount, tax_name }]
}

function optionCard(option: Option, at: number, chosen: boolean, settings: Settings): Markup {
  const first = taxName(option.tax_name || 'GST', settings)
  const tax = (name: string, amount: unknown) => Number(amount) > 0.005 && html` · ${name} ${invMoney(amount)}`
  return html`<section class="option ${chosen && 'chosen'}">
    <header><h2>${option.label || `Option ${String.fromCharCode(65 + at)}`}</h2>${chosen && html`<span class="pill paid">Chosen ✓</span>`}</header>
    ${itemTable(['Item', 'No items'], option.line_items, first.split(' ')[0]!)}
    <p class="option-total">Sub total ${invMoney(option.sub_total)}${tax(first, option.gst_amount)}${tax(option.tax_2_name || 'PST', option.tax_2_amount)} · <b>Total ${invMoney(option.amount)}</b></p>
  </section>`
}
