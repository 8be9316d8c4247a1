import { customerIn as whomIn } from '../../business/customers/whom'
import { $ } from '../../core/page'
import { forgetEmail, offerEmail, textIn } from '../fields'

interface Paper {
  id: string
  customer_id: string | null
  customer_name: string | null
  customer_email: string | null
  created_at: string | null
  status: string | null
  sent_at: string | null
}

const TABLES = { ib: 'invoices', eb: 'estimates' } as const

/** Who is billed or gets the offer, in the form whose ids begin with a prefix. Undefined when somebody was asked and didn't say. */
export async function customerIn(prefix: 'ib' | 'eb', business: string, paper: Paper | null, newId: string) {
  const field = $(`${prefix}-customer`)!
  const picked = field.dataset.custId ?? ''
  const isOut = Boolean(paper?.sent_at || (paper?.status ?? 'draft') !== 'draft')
  const id = await whomIn(field, business, paper, isOut && TABLES[prefix], paper?.id ?? newId)
  if (picked !== id && id && id === paper?.customer_id) offerEmail(`${prefix}-custemail`, paper.customer_email)
  return id
}

/** While another name is typed, the address goes that came with the one before. */
export function followName(prefix: 'ib' | 'eb', paper: Paper | null): void {
  const email = `${prefix}-custemail`
  if (paper?.customer_name?.trim() === textIn(`${prefix}-customer`).trim()) offerEmail(email, paper!.customer_email)
  else forgetEmail(email)
}
