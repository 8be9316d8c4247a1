import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { WF } from '../../core/namespace'
import { toast } from '../../core/toast'
import { fetchLaterAreas, run } from '../../shell/areas'
import { openInvoice } from '../../shell/drafts'
import { readJob } from './reading'

/** Each shows or prints the job as it is stored now. */
export async function openRecord(id: string): Promise<void> {
  const job = await readJob(id)
  await run('openVisitRecord', job, job.employer)
}

export async function printReport(id: string): Promise<void> {
  const job = await readJob(id)
  await run('printJobReport', job, job.employer)
}

export async function mailReport(id: string): Promise<void> {
  const job = await readJob(id)
  await run('emailJobReport', job, job.employer)
}

/** Answers whether the report was changed. */
export async function editReport(id: string): Promise<boolean> {
  const job = await readJob(id)
  return Boolean(await run('editJobReport', job, job.employer))
}

/** Makes the draft invoice of a visit and offers to go there. Answers true when there is something new to see. */
export async function invoiceVisit(id: string): Promise<boolean> {
  const job = await readJob(id)
  const { visit_no, work_done_at } = job
  const facts = ['customer', 'service', 'price', visit_no].filter(Boolean).join(', ')
  const early = `This visit isn't marked done yet — create the invoice anyway? Everything auto-fills from the visit (${facts}).`
  if (!work_done_at && !(await openDialog({ title: early, okText: 'Continue' }))) return false
  try {
    await fetchLaterAreas()
    const made = await WF.invoiceVisitJob!(job)
    if (!made) return false
    const { id: invoice, number } = made
    window.__reloadInvoices?.()
    const title = `Draft ${number} created and auto-filled from ${visit_no || 'the visit'}. Open Invoices now to review, adjust and send?`
    if (await openDialog({ title, okText: 'Continue' })) await openInvoice(invoice)
  } catch (error) {
    toast(`Couldn't invoice: ${explain((error as Error).message)}`)
  }
  return true
}
