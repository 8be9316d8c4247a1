import { custIdFor } from '../../business/customers'
import { supa } from '../../core/client'
import { explain, isConnectionLost } from '../../core/failure'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { saveNew } from '../../core/save-new'
import { textIn } from '../fields'
import { expenseForm, writing } from './form'
import { reloadExpenses } from './list'

const MESSAGE = 'c-exp-msg'

/** Where a file lies once it has been sent: whoever has to save again doesn't send it again. */
const stored = new WeakMap<File, string>()

/** Saves what the form says. When nothing was saved it says why, and the form stays as it is. */
export async function saveExpense(): Promise<void> {
  say(MESSAGE, 'Saving…')
  const fault = faultInForm()
  if (fault) return showFault(fault)
  const { edited, newId } = writing
  try {
    await write(edited, newId)
    // Sending a receipt takes a while: by now the form may be about another expense.
    if (writing.newId === newId) {
      expenseForm()!.reset()
      say(MESSAGE, edited ? 'Expense updated ✓' : 'Expense added ✓', 'ok')
    }
    await reloadExpenses()
  } catch (error) {
    say(MESSAGE, reason(error as Error), 'err')
  }
}

function faultInForm(): [text: string, field: string] | undefined {
  if (!textIn('c-exp-vendor').trim()) return ['Vendor is required.', 'c-exp-vendor']
  if (!textIn('c-exp-cat')) return ['Add a category (what the expense is for) before saving.', 'c-exp-cat']
  if (!textIn('c-exp-date')) return ['Date is required.', 'c-exp-date']
}

function showFault([text, field]: [text: string, field: string]): void {
  say(MESSAGE, text, 'err')
  $(field)!.focus()
}

async function write(edited: string, newId: string): Promise<void> {
  const entered = rowInForm()
  const customer = $('c-exp-customer')!.dataset.custId
  const file = $<HTMLInputElement>('c-exp-file')!.files?.[0]
  const receipt = file && { receipt_path: await store(file) }
  const customer_id = (entered.customer_name && customer) || (await custIdFor(writing.business, entered.customer_name))
  const row = { ...entered, customer_id, ...receipt }
  const person = personOnDevice()?.id ?? null
  if (!edited) {
    const { error } = await saveNew('expenses', { ...row, id: newId, created_by: person ?? writing.business })
    if (error) throw error
    return
  }
  const change = { ...row, edited_by: person, edited_at: new Date().toISOString() }
  const { data, error } = await supa.from('expenses').update(change).eq('id', edited).select('id')
  if (error) throw error
  if (!data.length) throw new Error('Nothing was saved: this expense has been deleted, or you may not change it.')
}

function rowInForm() {
  return {
    client_id: writing.business,
    vendor: textIn('c-exp-vendor').trim(),
    category: textIn('c-exp-cat').trim(),
    amount: Number(textIn('c-exp-amount')),
    tax_amount: Number(textIn('c-exp-tax')),
    billable: $<HTMLInputElement>('c-exp-billable')!.checked,
    customer_name: textIn('c-exp-customer').trim() || null,
    job_id: textIn('c-exp-job') || null,
    spent_on: textIn('c-exp-date'),
    note: textIn('c-exp-note').trim() || null,
  }
}

async function store(file: File): Promise<string> {
  const known = stored.get(file)
  if (known) return known
  const path = `${writing.business}/exp_${Date.now()}_${file.name.replace(/[^\w.-]/g, '_')}`
  const { error } = await supa.storage.from('documents').upload(path, file)
  if (error) throw new Error(`Receipt upload failed: ${explain(error.message)}`)
  stored.set(file, path)
  return path
}

function reason({ message, code }: Error & { code?: string }): string {
  if (code === '42501') return 'You may look at these expenses, but not change them.'
  return isConnectionLost(message)
    ? "The expense wasn't saved because the connection dropped. Nothing is lost — press the button again."
    : message
}
