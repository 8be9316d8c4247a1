/*
 * Lets the office put old invoices without a customer on file onto this customer's account. The
 * box is drawn closed and empty; opening it reads the invoices and fills the table. The ticks in
 * the page are the only record of what is selected, and linking collects the ids from the ticked
 * rows. Progress and errors go to one message line inside the box.
 */
import { logAdmin } from '../../business/audit'
import { effStatus } from '../../business/owed'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { $, say } from '../../core/page'
import type { Customer, Invoice } from './account'
import { readStrays } from './reading'

/**
 * Must match the id of the last paragraph in strayBox, where it is written out again.
 */
const MESSAGE = 'cust-link-msg'
const LOST =
  'The connection dropped, and the invoices may be linked already. Press the button again: it finishes what is left.'

/** Invoices from before there were customers on file. They are read when somebody looks: there may be thousands. */
export function strayBox({ name }: Customer, count: number): Markup {
  return html`<details id="cust-link"><summary>Link ${count} unmatched legacy invoice(s) to ${name}</summary>
    <p class="note">Legacy invoices with no customer on file — tick the ones that belong to ${name}.</p>
    <table class="ticks">
      <thead><tr><td><label class="tick"><input type="checkbox" title="Select all" aria-label="Select all"></label></td><th>Invoice</th><th>Typed name</th><th>Issued</th><th class="num">Amount</th><th>Status</th></tr></thead>
      <tbody id="cust-strays"></tbody>
    </table>
    <div class="acts"><button type="button" class="btn" data-do="link">Link selected to ${name}</button></div>
    <p class="note">Sets the customer on file and renames the invoice to match.</p>
    <p class="msg" id="cust-link-msg" role="status"></p></details>`
}

export async function showStrays(customer: Customer): Promise<void> {
  const body = $('cust-strays')
  // Any child means that rows are there or on their way, so opening the box again does not read
  // twice. The placeholder drawn next also serves as that mark.
  if (!body || body.childElementCount > 0) return
  draw(body, html`<tr data-nohit><td colspan="6"><b class="sk"></b></td></tr>`)
  try {
    draw(body, html`${(await readStrays(customer)).map(strayRow)}`)
    // Needs the rows in place, so it comes after drawing.
    showPortion(body)
  } catch (error) {
    // Opened again, it tries again.
    body.replaceChildren()
    say(MESSAGE, `These invoices could not be loaded: ${explain((error as Error).message)}`, 'err')
  }
}

function strayRow(invoice: Invoice): Markup {
  const { id, number, customer_name, issued_on, amount } = invoice
  const status = effStatus(invoice)
  // linkStrays reads the invoice's id back from data-id, so a row without it could not be linked.
  return html`<tr data-id="${id}">
    <td><label class="tick"><input type="checkbox" aria-label="Invoice ${number}"></label></td>
    <td class="ac-title"><b>${number || '—'}</b></td><td data-no-tr>${customer_name || '—'}</td>
    <td class="date">${fmtDate(issued_on)}</td><td class="num">${money(amount)}</td>
    <td><span class="pill ${status}">${status}</span></td>
  </tr>`
}

/** The box over all others ticks them alike. */
export function followSelectAll({ target }: Event): void {
  const box = target as HTMLInputElement
  // Changes from the whole panel arrive here; only the box in the table's head is acted on.
  if (!box.matches('#cust-link thead input')) return
  // Boxes that differ are clicked instead of set, so that each sends its own change event. Those
  // events come back here and end at the test above, as their boxes are in the body.
  for (const other of box.closest('table')!.querySelectorAll<HTMLInputElement>('tbody input'))
    if (other.checked !== box.checked) other.click()
}

/** Puts the ticked invoices on a customer's account. Answers whether any were. */
export async function linkStrays({ id, name, owner }: Customer): Promise<boolean> {
  // Looks only in the table's body, so the box that selects all is not taken for an invoice.
  const ticked = [...document.querySelectorAll<HTMLElement>('#cust-link tbody tr:has(:checked)')]
  const ids = ticked.map(({ dataset }) => dataset.id!)
  if (!ids.length) {
    say(MESSAGE, 'Tick at least one invoice.', 'err')
    return false
  }
  const title = `Link ${ids.length} invoice(s) to ${name}?`
  const note = `This sets their customer on file and renames them to "${name}".`
  // Anything but a confirmation ends here, with the ticks left as they were.
  if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  say(MESSAGE, 'Linking…')
  const { data: linked, error } = await supa.rpc('link_invoices', { p_customer: id, p_invoices: ids })
  if (error) {
    // A lost connection says nothing about whether the server finished, so the message asks for
    // another try instead of reporting a failure.
    say(MESSAGE, isConnectionLost(error.message) ? LOST : explain(error.message), 'err')
    return false
  }
  say(MESSAGE)
  // The log takes its ids and count from the server's answer, not from the ticks: 5 ticked and 4
  // linked are logged as 4. It is written only if hasChanged agrees.
  if (await hasChanged({ data: linked!.map((invoice) => ({ id: invoice })) }))
    logAdmin('link_customer', 'invoice', linked!.join(','), name, { count: linked!.length }, owner)
  return true
}
