import { uuid } from '../../core/device/ids'
import { today10 } from '../../core/format'
import { $, say } from '../../core/page'
import { put } from '../fields'
import { chooseCategory, offerCategories } from './categories'
import type { WholeExpense } from './expense'
import { offerJobs } from './jobs'

declare global {
  interface Window {
    /** Puts the expense form into the place of its list. */
    __expenseReveal?: (() => void) | null
  }
}

/** The expense that the form changes, or the id of the one that it adds: however often that is sent, it is one. */
export const writing = { business: '', edited: '', newId: '' }

export const expenseForm = () => $<HTMLFormElement>('c-exp-form')

/** Runs as the form is emptied, whoever empties it: the next expense is a new one, of today. */
export function beginNew(): void {
  Object.assign(writing, { edited: '', newId: uuid() })
  $<HTMLInputElement>('c-exp-date')!.defaultValue = today10()
  $('c-exp-customer')!.dataset.custId = ''
  $('c-exp-title')!.textContent = 'New expense'
  $('c-exp-submit')!.textContent = 'Add expense'
  $('c-exp-cancel')!.hidden = true
}

export function cancelEdit(): void {
  expenseForm()?.reset()
  say('c-exp-msg')
}

export function editExpense(expense: WholeExpense): void {
  fill(expense)
  writing.edited = expense.id
  $('c-exp-title')!.textContent = 'Edit expense'
  $('c-exp-submit')!.textContent = 'Update expense'
  $('c-exp-cancel')!.hidden = false
  openForm('Editing — change fields and click Update (leave receipt blank to keep the current one).')
}

/** A bill that comes again is entered from the one before. The receipt stays with that one. */
export function copyExpense(expense: WholeExpense): void {
  fill({ ...expense, spent_on: today10() })
  openForm('Copied — review the figures and click Add expense to save it as a new expense dated today.')
}

function fill(expense: WholeExpense): void {
  expenseForm()!.reset()
  offerCategories(writing.business)
  chooseCategory(expense.category)
  put('c-exp-vendor', expense.vendor)
  put('c-exp-amount', String(expense.amount))
  put('c-exp-tax', expense.tax_amount ? String(expense.tax_amount) : '')
  put('c-exp-date', expense.spent_on)
  put('c-exp-job', expense.job_id)
  put('c-exp-customer', expense.customer_name)
  put('c-exp-note', expense.note)
  $('c-exp-customer')!.dataset.custId = expense.customer_id ?? ''
  $<HTMLInputElement>('c-exp-billable')!.checked = expense.billable === true
}

function openForm(message: string): void {
  offerJobs(writing.business)
  say('c-exp-msg', message)
  if (window.__expenseReveal) window.__expenseReveal()
  else expenseForm()!.scrollIntoView({ block: 'start' })
  $('c-exp-title')!.focus({ preventScroll: true })
}
