import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { money } from '../core/format'

const MOST_NAMED = 5

/**
 * What whoever is about to bill reads before: which other invoices name the same job, the latest first. It changes nothing about what is
 * asked for, so it is empty where they can't be read. `own` is the invoice that somebody is writing.
 */
export async function otherInvoices(job: string | null | undefined, own?: string): Promise<string> {
  if (!job) return ''
  const stand = supa
    .from('invoices')
    .select('id, number, amount')
    .eq('job_id', job)
    .not('status', 'in', '(void,cancelled)')
  const { data } = await stand.order('created_at', { ascending: false })
  return named(
    'Other invoices for this job',
    (data ?? []).filter(({ id }) => id !== own),
  )
}

/** The same of those to a visit's customer since its day that name no job: somebody may have billed the visit by hand. */
export async function invoicesBeside(visit: string): Promise<string> {
  const { data } = await supa.rpc('invoices_beside', { p_job: visit })
  return named('Invoices to this customer since then that name no job', data ?? [])
}

function named(what: string, invoices: { number: string | null; amount: number | null }[]): string {
  if (!invoices.length) return ''
  const latest = invoices.slice(0, MOST_NAMED).map(({ number, amount }) => `${number || 'Draft'} (${money(amount)})`)
  const more = invoices.length > MOST_NAMED ? ` and ${invoices.length - MOST_NAMED} more` : ''
  return `${what}: ${latest.join(', ')}${more}.`
}

/** Tells of them in a question of its own, for a step that asks nothing else. Answers false when somebody thinks better of it. */
export async function isMeant(title: string, note: string): Promise<boolean> {
  return !note || Boolean(await openDialog({ title, note, okText: 'Create invoice' }))
}
