import { customerIn } from '../../business/customers/whom'
import { $ } from '../../core/page'

/**
 * Whom the form of a warranty or a callback names; what they are called says their record. `paper`: what is corrected there, or what is
 * claimed. Undefined when the office was asked whom it means, and didn't say.
 */
export async function customerMeant(business: string, name: string, paper: Parameters<typeof customerIn>[2]) {
  const customer_id = await customerIn($('dlg-customer')!, business, paper, Boolean(paper))
  if (customer_id === undefined) return
  return customer_id ? { customer_id } : { customer_id, customer_name: name.trim() || null }
}
