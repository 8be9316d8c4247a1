/*
 * Lets other pages register a warranty for a job through one dialog, published on the app's
 * namespace. The dialog starts from what the job knows, adds the warranty, then writes start and
 * term back to the job. The caller's promise settles after the dialog has closed, whether or not a
 * warranty came of it.
 */
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { publish } from '../../core/namespace'
import { toast } from '../../core/toast'
import { addWarranty, coverageFields } from './warranties'
import { addMonths } from './warranty'

/**
 * A caller has to give the id alone. What else it leaves out starts empty or with a default in the
 * dialog.
 */
interface Work {
  id: string
  name?: string | null
  customer_id?: string | null
  customer_name?: string | null
  warranty_start?: string | null
  warranty_months?: number | string | null
}

declare module '../../core/namespace' {
  interface Namespace {
    warrantyForJob?: typeof warrantyForJob
  }
}

/** Months, where nobody says otherwise. */
const TERM = 12

/** Registers the warranty that a customer gets on a job. */
async function warrantyForJob(job: Work | null | undefined, business?: string | null): Promise<void> {
  // Where no business is given, the signed-in user's own id counts as the employer.
  const employer = business || (await supa.auth.getSession()).data.session?.user.id
  if (!job || !employer) return
  const { name, customer_name, warranty_months } = job
  const id = uuid()
  const made = await openDialog({
    title: '🛡️ Create warranty',
    note: `For ${name || 'this job'}${customer_name ? ` · ${customer_name}` : ''}`,
    okText: 'Create warranty',
    fields: [
      { name: 'item', label: 'Covered item / work', required: true, value: name },
      { name: 'customer', label: 'Customer', value: customer_name },
      {
        name: 'start',
        label: 'Coverage start',
        type: 'date',
        required: true,
        value: job.warranty_start || today10(),
      },
      {
        name: 'months',
        label: 'Term (months)',
        type: 'number',
        value: warranty_months == null || warranty_months === '' ? TERM : warranty_months,
        hint: 'expiry is calculated from this',
      },
      ...coverageFields('Parts & labour on the work performed…'),
    ],
    async save({ item, customer, start, months, coverage, terms }) {
      // An empty field parses to NaN and fails the comparison, so it gives 12 months, as does -3.
      // 0 is kept as entered, and 18.5 becomes 18.
      const entered = Number.parseInt(months, 10)
      const term = entered >= 0 ? entered : TERM
      // The job's customer is linked as long as the name stays untouched; a changed name goes in
      // without a link.
      const { error } = await addWarranty({
        id,
        employer,
        item: item.trim(),
        customer_id: customer === job.customer_name ? job.customer_id : null,
        customer_name: customer.trim() || null,
        job_id: job.id,
        start_date: start,
        expiry_date: addMonths(start, term),
        coverage: coverage.trim() || null,
        terms: terms.trim() || null,
      })
      if (error) return `Couldn't create the warranty: ${explain(error.message)}`
      // Comes after the warranty is in, so a failed one leaves the job as it was.
      await supa.from('jobs').update({ warranty_start: start, warranty_months: term }).eq('id', job.id)
    },
  })
  if (!made) return
  toast("Warranty created ✓ — find it under Warranties & callbacks, where you can print the customer's certificate.")
  // Set where the warranty list is loaded. It isn't waited for, so the caller goes on before the
  // list shows the warranty.
  void window.__reloadWarranty?.()
}

publish({ warrantyForJob })
