import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { say } from '../../core/page'
import { portions } from '../../core/reading'
import type { Customer } from './account'

const MESSAGE = 'cust-link-msg'

/** The box over all others ticks them alike. */
export function followSelectAll({ target }: Event): void {
  const box = target as HTMLInputElement
  if (!box.matches('#cust-link thead input')) return
  for (const other of box.closest('table')!.querySelectorAll<HTMLInputElement>('tbody input'))
    other.checked = box.checked
}

/** Puts the ticked invoices on a customer's account. Answers whether any were. */
export async function linkStrays({ id, name }: Customer): Promise<boolean> {
  const ticked = [...document.querySelectorAll<HTMLElement>('#cust-link tbody tr:has(:checked)')]
  const ids = ticked.map(({ dataset }) => dataset.id!)
  if (!ids.length) {
    say(MESSAGE, 'Tick at least one invoice.', 'err')
    return false
  }
  const title = `Link ${ids.length} invoice(s) to ${name}?`
  const note = `This sets their customer on file and renames them to "${name}".`
  if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  say(MESSAGE, 'Linking…')
  for (const some of portions(ids)) {
    // Somebody else may have found out whose they are.
    const strays = supa.from('invoices').update({ customer_id: id, customer_name: name }).is('customer_id', null)
    const { error } = await strays.in('id', some)
    if (error) {
      say(MESSAGE, explain(error.message), 'err')
      return false
    }
  }
  logAdmin('link_customer', 'invoice', ids.join(','), name, { count: ids.length })
  return true
}
