import { logAudit } from '../../business/audit'
import { invoicesBeside, isMeant, otherInvoices } from '../../business/billed-before'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { isConnectionLost } from '../../core/failure'
import type { Database } from '../../core/tables'

export type Job = Database['public']['Tables']['jobs']['Row']

/** Invoices of visits that aren't known to be stored, by the job: tried again, each keeps its id. */
const begun = new Map<string, string>()

/**
 * Has the draft invoice of a visit written, once: the database knows its price, the drives and what was paid ahead. Answers nothing
 * when somebody thinks better of it.
 */
export async function invoiceVisitJob({ id: job, name }: Pick<Job, 'id' | 'name'>) {
  const id = begun.get(job) ?? uuid()
  if (!begun.has(job)) {
    const told = await Promise.all([otherInvoices(job), invoicesBeside(job)])
    if (!(await isMeant('Create an invoice for this visit?', told.filter(Boolean).join('\n')))) return null
  }
  begun.set(job, id)
  const { data, error } = await supa.rpc('bill_job', { p_job: job, p_invoice: id })
  if (error) {
    // What was refused may have been billed elsewhere: the next try asks anew.
    if (!isConnectionLost(error.message)) begun.delete(job)
    throw error
  }
  begun.delete(job)
  const { number, amount } = data
  logAudit('invoice', 'created', id, `Invoice ${number} from visit ${name}`)
  return { id, number, amount }
}
