/*
 * Opens the menu of actions for one invoice of the list. Loading the module registers that menu,
 * which turns the invoice's offers into entries of a sheet and passes the chosen one to the
 * preview, the editor or the general action handler.
 */
import { effStatus } from '../../business/owed'
import { html } from '../../core/html'
import { openSheet } from '../../core/sheet'
import { invRowAction } from './actions'
import type { Invoice } from './invoice'
import { actions } from './list'
import { offersFor } from './offers'
import { editInvoice, showPreview } from './preview'

// The id must be among the rows handed over.
actions.menu = (id, { rows }) => openInvoiceSheet(rows.find((invoice) => invoice.id === id)!)

function openInvoiceSheet(invoice: Invoice): void {
  const status = effStatus(invoice)
  // The groups become one flat list, in which the first entry of each later group is set apart.
  const sheet = openSheet(
    html`Invoice ${invoice.number} · <span class="pill ${status}">${status}</span>`,
    offersFor(invoice).flatMap((group, place) =>
      group.map(([action, label], first) => ({
        label,
        apart: place > 0 && first === 0,
        danger: action === 'del',
        run: () => run(action, invoice),
      })),
    ),
  )
  sheet.id = '__ilistsheet'
}

function run(action: string, invoice: Invoice): unknown {
  if (action === 'view') return showPreview(invoice.id)
  return action === 'edit' ? editInvoice(invoice.id) : invRowAction(action, invoice)
}
