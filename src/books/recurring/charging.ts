import { customers } from '../../business/customers/customers'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { type Template, taxesIn } from './template'

/** Templates as they would be billed today: by the rates that the business charges their customers now, and by those' own terms. */
export async function chargedToday(templates: Template[]): Promise<Template[]> {
  const ids = templates.map(({ customer_id }) => customer_id)
  const known = new Map((await customers.byId(ids, ['tax_exempt', 'payment_terms'])).map((one) => [one.id, one]))
  return templates.map((template) => {
    const customer = known.get(template.customer_id ?? '')
    const rates = salesTax(settingsOf(template.owner), customer)
    const { gst, pst } = taxesIn(template)
    return {
      ...template,
      gst_pct: gst ? rates.gst : 0,
      pst_pct: pst ? rates.pst : 0,
      customer_terms: customer?.payment_terms,
    }
  })
}
