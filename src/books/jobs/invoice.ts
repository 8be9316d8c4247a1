import { logAudit } from '../../business/audit'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import type { Database } from '../../core/tables'

export type Job = Database['public']['Tables']['jobs']['Row']

/** Invoices of visits that aren't known to be stored, by the job: tried again, each keeps its id. */
const begun = new Map<string, string>()

/** Has the draft invoice of a visit written, once: the database knows its price, the drives and what was paid ahead. */
export async function invoiceVisitJob({ id: job, name }: Pick<Job, 'id' | 'name'>) {
  const id = begun.get(job) ?? uuid()
  begun.set(job, id)
  const { data, error } = await supa.rpc('bill_job', { p_job: job, p_invoice: id })
  if (error) throw error
  begun.delete(job)
  const { number, amount } = data
  logAudit('invoice', 'created', id, `Invoice ${number} from visit ${name}`)
  return { id, number, amount }
}
