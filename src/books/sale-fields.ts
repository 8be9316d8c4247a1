import { settingsOf } from '../business/settings'
import { isHalfTaxed, taxName } from '../business/tax-name'
import { put, textIn } from '../core/controls'
import { draw, html } from '../core/html'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { TREATMENTS, treatmentOf } from './treatment'

interface SaleFields {
  customer: string
  /** The text that names what is sold. */
  item: string
  amount: string
  treatment: string
  /** When the customer's name was written, if not now. */
  written?: (name: string) => string | null | undefined
}

/** Lets a form find the customer and what is sold to them, which brings its price and its taxes along. Once a page. */
export function mountSaleFields(fields: SaleFields, business: () => string): void {
  const place = settingsOf(business())
  draw(
    $(fields.treatment),
    html`${Object.entries(TREATMENTS).map(
      ([value, label]) =>
        html`<option value="${value}"${isHalfTaxed(value, place) && html` hidden`}>${taxName(label, place)}</option>`,
    )}`,
  )
  WF.mountCustomerPicker?.($<HTMLInputElement>(fields.customer), { owner: business, written: fields.written })
  WF.mountItemPicker?.($<HTMLInputElement>(fields.item), {
    owner: business,
    allowCreate: true,
    onSelect({ rate, is_gst_eligible: gst, is_pst_eligible: pst }) {
      if (!textIn(fields.amount) && rate != null) put(fields.amount, String(rate))
      if (gst != null || pst != null) put(fields.treatment, treatmentOf(gst === true, pst === true))
    },
  })
}
