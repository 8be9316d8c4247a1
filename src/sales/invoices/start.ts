import { readWhole } from '../../core/lists/portions'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { invoiceStep, invRowAction } from './actions'
import { invoiceBuilder } from './builder'
import { actions, invoices, listed, reloadInvoices } from './list'
import { invoiceForm, panes } from './pane'
import './preview'
import { remindAllOverdue } from './reminders'
import './sheet'
import { sums } from './sums'
import { autoTextNewInvoice } from './texts'

declare module '../../core/namespace' {
  interface Namespace {
    invRowAction?: typeof invRowAction
    invoiceStep?: typeof invoiceStep
  }
}

declare global {
  interface Window {
    /** Reads the invoices again, for whoever writes some elsewhere. */
    __reloadInvoices?: () => unknown
    /** Narrows the invoice list: all, open, overdue, paid or draft. */
    __invSetFilter?: (filter: string) => void
  }
}

actions.remind = (id) => invRowAction('remind', { id })
actions.remindAll = async (_id, _all, button) => {
  const overdue = await readWhole(listed, invoices.business, { states: ['overdue'] })
  if (await remindAllOverdue(overdue, button)) await reloadInvoices()
}

/**
 * Starts the invoices of a business on this page: what they add up to is read now, and the list when somebody comes to it.
 * Answers what came in for them, which is no number when it can't be read.
 */
export async function clientInvoices({ id }: { id: string }): Promise<number> {
  window.__invSetFilter = invoices.choose
  window.__reloadInvoices = reloadInvoices
  const body = $('invoices-body')
  if (body && !body.dataset.wired) wire(body)
  mountForm(id)
  // Amounts may be shown in another currency than before.
  invoices.redraw()
  lazyView('invoices-body', () => invoices.business === id || invoices.open(id))
  await sums.open(id)
  return sums.data?.collected ?? Number.NaN
}

publish({ invRowAction, invoiceStep })

const PAUSE = 30_000

/** Whoever comes back to the page sees what customers have paid meanwhile. */
function followReturns(): void {
  let left = 0
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') left = Date.now()
    else if (Date.now() - left > PAUSE) reloadInvoices()
  })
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
    if (chosen) invoices.choose(chosen)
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
      reloadInvoices()
      panes.showList()
      toast(said)
      if (written && (await autoTextNewInvoice(written))) invoices.renew(written)
    },
  })
}
