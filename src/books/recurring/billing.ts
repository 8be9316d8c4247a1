import { custIdFor } from '../../business/customers/customers'
import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { draftFor, numberFor, periodAfter, rhythmOf, type Template } from './template'

interface Written {
  id: string
  number: string
  amount: number
  due_on: string | null
}

/**
 * Writes the invoice of the period that begins on a day. Its template and period keep it the only one, however many pages
 * try: the answer is null when somebody else has written it.
 */
export async function writeInvoice(template: Template, period: string, issuedOn: string): Promise<Written | null> {
  const p_invoice = {
    ...draftFor(template, numberFor(template, issuedOn), issuedOn),
    recurring_id: template.id,
    recurring_period: period,
  }
  const { data, error } = await supa.rpc('make_invoice', { p_invoice })
  if (error) throw new Error(error.message)
  return data
}

/** Lets a template wait for the date after a period, unless somebody has given it another one since it was read. */
export async function moveOn(template: Template, period: string): Promise<void> {
  const { id, next_run } = template
  const rhythm = rhythmOf({ ...template, next_run: next_run ?? period })
  const change = { next_run: periodAfter(period, rhythm), run_day: rhythm.run_day, last_created: today10() }
  await supa
    .from('recurring_invoices')
    .update(change)
    .eq('id', id)
    .filter('next_run', next_run ? 'eq' : 'is', next_run)
}

/** The record of its customer. A template that only says a name finds it by that, once. */
export async function withCustomer(template: Template): Promise<Template> {
  if (template.customer_id) return template
  const customer_id = await custIdFor(template.owner, template.customer_name, null, template.created_at)
  if (customer_id) await supa.from('recurring_invoices').update({ customer_id }).eq('id', template.id)
  return { ...template, customer_id }
}
