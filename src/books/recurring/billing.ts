import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { draftFor, numberFor, type Template } from './template'

type Recipient = Partial<Record<'customer_id' | 'customer_address' | 'customer_phone', string | null>>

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
export async function writeInvoice(
  template: Template,
  period: string,
  issuedOn: string,
  recipient: Recipient,
): Promise<Written | null> {
  const p_invoice = {
    ...draftFor(template, numberFor(template, issuedOn), issuedOn),
    ...recipient,
    recurring_id: template.id,
    recurring_period: period,
  }
  const { data, error } = await supa.rpc('make_invoice', { p_invoice })
  if (error) throw new Error(error.message)
  return data
}

/** Lets a template wait for its next date, unless somebody has given it another one since it was read. */
export async function moveOn({ id, next_run }: Template, next: string): Promise<void> {
  const change = { next_run: next, last_created: today10() }
  await supa
    .from('recurring_invoices')
    .update(change)
    .eq('id', id)
    .filter('next_run', next_run ? 'eq' : 'is', next_run)
}
