import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { invRowAction } from './actions'
import { invoiceBuilder } from './builder'
import { actions, followReturns, invoices } from './list'
import { invoiceForm, panes } from './pane'
import './preview'
import { tally } from './receivables'
import { remindAllOverdue } from './reminders'
import './sheet'
import { mountTools, setFilter } from './table'
import { autoTextNewInvoice } from './texts'

declare module '../../core/namespace' {
  interface Namespace {
    invRowAction?: typeof invRowAction
  }
}

declare global {
  interface Window {
    /** Draws the invoice list again, for whoever writes invoices elsewhere. */
    __reloadInvoices?: () => unknown
  }
}

actions.remindAll = async (_id, all, button) => {
  if (await remindAllOverdue(all, button)) await invoices.load()
}

/** Starts the invoices of a business on this page. Answers what came in for them, which is no number when they can't be read. */
export async function clientInvoices(user: { id: string }): Promise<number> {
  window.__invSetFilter = setFilter
  window.__reloadInvoices = invoices.load
  publish({ invRowAction })
  mountTools()
  const body = $('invoices-body')
  if (body && !body.dataset.wired) wire(body)
  mountForm(user.id)
  await invoices.open(user.id)
  return invoices.data ? tally(invoices.data).collected : Number.NaN
}

function wire(body: HTMLElement): void {
  body.dataset.wired = '1'
  panes.answerAdd()
  answerTiles()
  followReturns()
}

/** Each figure over the list narrows it to the invoices that it counts. */
function answerTiles(): void {
  const tiles = $('inv-tiles')
  const choose = (event: Event) => {
    const chosen = (event.target as Element).closest<HTMLElement>('[data-invf]')?.dataset.invf
    if (chosen) setFilter(chosen)
  }
  tiles?.addEventListener('click', choose)
  tiles?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    choose(event)
  })
}

function mountForm(ownerId: string): void {
  invoiceBuilder({
    mount: 'inv-builder',
    ownerId,
    onSaved: async () => {
      // Showing the list empties the form, with what it said.
      const written = invoiceForm()?._newId
      const said = $('ib-msg')?.textContent
      invoices.load()
      panes.showList()
      toast(said)
      if (written && (await autoTextNewInvoice(written))) invoices.load()
    },
  })
}
