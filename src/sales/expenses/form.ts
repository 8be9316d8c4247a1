import { uuid } from '../../core/device/ids'
import { today10 } from '../../core/format'
import { $, say } from '../../core/page'
import { put } from '../fields'
import { chooseCategory, offerCategories } from './categories'
import { idOf } from './desk'
import type { WholeExpense } from './expense'
import { offerJobs } from './jobs'

declare global {
  interface Window {
    /** Puts the expense form into the place of its list. */
    __expenseReveal?: (() => void) | null
  }
}

/** The expense that the form changes, or the id of the one that it adds: however often that is sent, it is one. */
export const writing = { edited: null as WholeExpense | null, newId: '' }

export const expenseForm = () => $<HTMLFormElement>(idOf('form'))

/** Runs as the form is emptied, whoever empties it: the next expense is a new one, of today. */
export function beginNew(): void {
  Object.assign(writing, { edited: null, newId: uuid() })
  $<HTMLInputElement>(idOf('date'))!.defaultValue = today10()
  nameCustomer('')
  $(idOf('title'))!.textContent = 'New expense'
  $(idOf('submit'))!.textContent = 'Add expense'
  $(idOf('cancel'))!.hidden = true
}

export function cancelEdit(): void {
  expenseForm()?.reset()
  say(idOf('msg'))
}

export function editExpense(expense: WholeExpense): void {
  fill(expense)
  writing.edited = expense
  const unfinished = $(idOf('draftbar'))
  if (unfinished) unfinished.hidden = true
  $(idOf('title'))!.textContent = 'Edit expense'
  $(idOf('submit'))!.textContent = 'Update expense'
  $(idOf('cancel'))!.hidden = false
  openForm('Editing — change fields and click Update (leave receipt blank to keep the current one).')
}

/** A bill that comes again is entered from the one before. The receipt stays with that one. */
export function copyExpense(expense: WholeExpense): void {
  fill({ ...expense, spent_on: today10() })
  openForm('Copied — review the figures and click Add expense to save it as a new expense dated today.')
}

function fill(expense: WholeExpense): void {
  expenseForm()!.reset()
  put(idOf('client'), expense.client_id)
  offerCategories()
  chooseCategory(expense.category)
  put(idOf('vendor'), expense.vendor)
  put(idOf('amount'), String(expense.amount))
  put(idOf('tax'), expense.tax_amount ? String(expense.tax_amount) : '')
  put(idOf('date'), expense.spent_on)
  put(idOf('job'), expense.job_id)
  put(idOf('customer'), expense.customer_name)
  put(idOf('note'), expense.note)
  nameCustomer(expense.customer_id ?? '')
  const billable = $<HTMLInputElement>(idOf('billable'))
  if (billable) billable.checked = expense.billable === true
}

function openForm(message: string): void {
  offerJobs()
  say(idOf('msg'), message)
  if (window.__expenseReveal) window.__expenseReveal()
  else expenseForm()!.scrollIntoView({ block: 'start' })
  $(idOf('title'))!.focus({ preventScroll: true })
}

/** The record of the customer to bill again. The operator's form names none. */
export function nameCustomer(record: string): void {
  const field = $(idOf('customer'))
  if (field) field.dataset.custId = record
}
