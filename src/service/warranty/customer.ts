import { customerOf } from '../../business/customers/whom'
import { $ } from '../../core/page'

type Paper = Parameters<typeof customerOf>[0]['paper']

/**
 * Whom the form of a warranty or a callback names; what they are called says their record. `paper`: what is corrected there, or what is
 * claimed. Undefined when the office was asked whom it means, and didn't say.
 */
export async function customerMeant(business: string, name: string, paper: Paper) {
  const picked = $('dlg-customer')!.dataset.custId ?? ''
  const customer_id = await customerOf({ business, name, picked, paper, isOut: Boolean(paper) })
  if (customer_id === undefined) return
  return customer_id ? { customer_id } : { customer_id, customer_name: name.trim() || null }
}
