import { whenWritten } from '../../business/customers/customers'
import { busy } from '../../core/busy'
import { renewDay } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { $, say } from '../../core/page'
import { lazyView } from '../../core/views'
import { mountCustomerPicker } from '../pickers/customers'
import { keepDraft, offerDraft, offerWritten, watchDraft } from './autosave'
import { offerCategories } from './categories'
import { business, desk, idOf } from './desk'
import { beginNew, cancelEdit, expenseForm, writing } from './form'
import { offerJobs } from './jobs'
import { expenses } from './list'
import { saveExpense } from './save'

declare global {
  interface Window {
    /** Offers the categories of expenses anew, for whoever changes them. */
    __reloadExpCats?: () => void
  }
}

/** Starts the expenses of a business on this page. The list is read when somebody comes to it. */
export function initExpensesClient(user: { id: string }): void {
  desk.owner = user.id
  window.__reloadExpCats = offerCategories
  start()
  // It may stand there by now, in the currency of before.
  expenses.redraw()
}

/** The same over all businesses, for the operator, whose page offers them in its form. */
export function initExpensesAdmin(businesses: Map<string, string>): void {
  desk.businesses = businesses
  start()
  expenses.open('every business')
}

function start(): void {
  const form = expenseForm()
  if (form && !form.dataset.wired) wire(form)
  offerCategories()
}

function wire(form: HTMLFormElement): void {
  form.dataset.wired = '1'
  beginNew()
  if (!desk.businesses) watchDraft(form)
  form.addEventListener('reset', () => {
    keepDraft()
    if (!writing.edited) keepClient()
    beginNew()
    // What was half written isn't overwritten by what comes next.
    if (!desk.businesses) offerDraft()
  })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    busy($(idOf('submit')), saveExpense)
  })
  $(idOf('cancel'))!.addEventListener('click', cancelEdit)
  mountCustomerPicker($<HTMLInputElement>(idOf('customer')), {
    owner: business,
    written: (name) => whenWritten(writing.edited, name),
  })
  lazyView(idOf('form'), offerJobs)
  const panel = $('exp-list')!.closest('.panel')!
  panel.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('.cat-add')) return
    // An edit that was given up must not turn the next new expense into a change of the old one.
    if (writing.edited) form.reset()
    // The last one may be stored, though its answer got lost: this one must not take its place.
    writing.newId = uuid()
    renewDay($<HTMLInputElement>(idOf('date'))!)
    say(idOf('msg'))
    offerJobs()
    if (!desk.businesses) offerWritten()
    $(idOf('vendor'))!.focus({ preventScroll: true })
  })
}

/** Who enters receipts for a business goes on with the next one, also after a look at an expense of another. */
function keepClient(): void {
  const clients = $<HTMLSelectElement>(idOf('client'))
  const chosen = clients?.selectedOptions[0]
  for (const option of clients?.options ?? []) option.defaultSelected = option === chosen
}
