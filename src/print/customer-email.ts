import { customerNamed } from '../business/customers/customers'
import { supa } from '../core/client'

interface Job {
  customer_id?: string | null
  customer_name?: string | null
}

/** The address on file of a job's customer, who may be known by name alone. It throws when nobody could look. */
export async function customerEmail({ customer_id, customer_name }: Job, owner: string | null | undefined) {
  if (customer_id) {
    const { data, error } = await supa.from('customers').select('email').eq('id', customer_id).maybeSingle()
    if (error) throw new Error(error.message)
    if (data?.email) return data.email
  }
  const name = customer_name?.trim()
  if (!name || !owner) return ''
  return (await customerNamed(owner, name))?.email ?? ''
}
