import { logAudit } from '../../business/audit'
import { likeLiterally, withName } from '../../business/name-match'
import { readSettingsOf } from '../../business/read-settings'
import { defaultRates, taxName } from '../../business/sales-tax'
import type { SettingsRow } from '../../business/settings'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { fmtDate, today10 } from '../../core/format'
import { money2 } from '../../core/money'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Job = Tables['jobs']['Row']
type Item = Pick<Tables['items']['Row'], 'name' | 'rate' | 'is_gst_eligible'>

interface Drive {
  km: number | null
  amount: number | null
}

/** Invoices of visits that aren't known to be stored, by the job: tried again, each keeps its id. */
const begun = new Map<string, string>()

/**
 * Writes the draft invoice of a visit, once: its price from the catalogue or the contract, and the drives to it. It throws when
 * one of these can't be read, as the customer would be asked for too little.
 */
export async function invoiceVisitJob(job: Job, owner = job.employer) {
  const [settings, item, drives] = await Promise.all([
    readSettingsOf(owner),
    itemNamed(owner, job.name),
    supa.rpc('job_mileage', { p_job: job.id }),
  ])
  if (drives.error) throw drives.error
  const draft = draftOf(job, settings, item, drives.data)
  const id = begun.get(job.id) ?? uuid()
  begun.set(job.id, id)
  const { data: number, error } = await supa.rpc('bill_job', { p_invoice: { ...draft, id, owner } })
  if (error) throw error
  begun.delete(job.id)
  logAudit('invoice', 'created', id, `Invoice ${number} from visit ${job.name}`)
  return { id, number, amount: draft.amount }
}

async function itemNamed(owner: string, name: string): Promise<Item | null> {
  if (!name) return null
  const { data, error } = await supa
    .from('items')
    .select('name, rate, is_gst_eligible')
    .eq('owner', owner)
    .ilike('name', likeLiterally(name))
    .order('id')
  if (error) throw error
  return withName(data, name)
}

/** A visit carries the first tax only, and the drives none. */
export function draftOf(job: Job, settings: Partial<SettingsRow>, item: Item | null, drives: Drive[]) {
  const name = job.name || 'Service visit'
  const { visit_no: visit } = job
  const date = dateOf(job)
  const service = money2(item ? item.rate : job.contract_value)
  const gst_pct = service === 0 || item?.is_gst_eligible === false ? 0 : defaultRates(settings).gst
  const gst_amount = money2((service * gst_pct) / 100)
  const km = drives.reduce((sum, drive) => sum + Number(drive.km), 0)
  const travel = money2(drives.reduce((sum, drive) => sum + Number(drive.amount), 0))
  const lines = [
    { desc: `${name}${visit ? ` (${visit})` : ''} — ${date}`, qty: 1, rate: service, tax: gst_pct, amount: service },
    km > 0 &&
      travel > 0 && { desc: `Travel — ${Math.round(km * 10) / 10} km`, qty: 1, rate: travel, tax: 0, amount: travel },
  ].filter((line) => line !== false)
  const sub_total = money2(lines.reduce((sum, { amount }) => sum + amount, 0))
  return {
    customer_name: job.customer_name || null,
    customer_id: job.customer_id || null,
    job_id: job.id,
    issued_on: today10(),
    subject: [name, visit, date].filter(Boolean).join(' — '),
    line_items: lines,
    sub_total,
    tax_total: gst_amount,
    gst_pct,
    gst_amount,
    tax_name: gst_pct ? taxName('GST', settings, gst_pct) : null,
    amount: money2(sub_total + gst_amount),
    customer_notes: `Visit completed ${date}.`,
  }
}

/** A visit that isn't done yet goes by its plan. */
function dateOf({ work_done_at, scheduled_date }: Job): string {
  return fmtDate(work_done_at ? today10(new Date(work_done_at)) : scheduled_date || today10())
}
