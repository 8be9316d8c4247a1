import { customerIn, NOBODY_MEANT } from '../../business/customers/whom'
import { changesTo, isSame } from '../../core/changes'
import { supa } from '../../core/client'
import { explain, whyUnsaved } from '../../core/failure'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { saveNew } from '../../core/save-new'
import { textIn } from '../fields'
import { clearDraft } from './autosave'
import { business, desk, idOf } from './desk'
import type { WholeExpense } from './expense'
import { expenseForm, writing } from './form'
import { expenses } from './list'
import { wholeExpense } from './reading'

/** Where a file lies once it has been sent: whoever has to save again doesn't send it again. */
const stored = new WeakMap<File, string>()

/** Saves what the form says. When nothing was saved it says why, and the form stays as it is. */
export async function saveExpense(): Promise<void> {
  say(idOf('msg'), 'Saving…')
  const fault = faultInForm()
  if (fault) return showFault(fault)
  const { edited, newId } = writing
  const typed = rowInForm()
  const photo = $<HTMLInputElement>(idOf('file'))!
  const file = photo.files?.[0]
  // Sending a receipt takes a while: by then the form may be about another expense.
  const hasPhoto = () => photo.files?.[0] === file
  const isAbout = () => writing.newId === newId || (!writing.edited && hasPhoto() && isSame(rowInForm(), typed))
  // That one doesn't get the photo of this one.
  const clearPhoto = () => {
    if (!isAbout() && hasPhoto()) photo.value = ''
  }
  try {
    await write(typed, file, edited, newId).finally(clearPhoto)
    if (isAbout()) {
      if (!edited && !desk.businesses) clearDraft()
      expenseForm()!.reset()
      say(idOf('msg'), edited ? 'Expense updated ✓' : 'Expense added ✓', 'ok')
    }
    await expenses.load()
  } catch (error) {
    say(idOf('msg'), whyUnsaved('expense', error as Error), 'err')
  }
}

function faultInForm(): [text: string, field: string] | undefined {
  if (!business()) return ['Choose a client.', idOf('client')]
  if (!textIn(idOf('vendor')).trim()) return ['Vendor is required.', idOf('vendor')]
  if (!textIn(idOf('cat')).trim()) return ['Add a category (what the expense is for) before saving.', idOf('cat')]
  if (!textIn(idOf('date'))) return ['Date is required.', idOf('date')]
}

function showFault([text, field]: [text: string, field: string]): void {
  say(idOf('msg'), text, 'err')
  $(field)!.focus()
}

async function write(
  typed: ReturnType<typeof rowInForm>,
  file: File | undefined,
  edited: WholeExpense | null,
  newId: string,
): Promise<void> {
  const owner = typed.client_id
  const [billed, receipt_path] = await Promise.all([
    desk.businesses ? null : billedTo(edited),
    file ? store(file, owner) : movedReceipt(edited, owner),
  ])
  const row = { ...typed, ...billed, ...(receipt_path && { receipt_path }) }
  const person = personOnDevice()?.id ?? null
  if (!edited) {
    const { error } = await saveNew('expenses', { ...row, id: newId, created_by: person ?? owner })
    if (error) throw error
    return
  }
  // Somebody else may have changed the rest since the form was opened.
  const change = { ...changesTo(edited, row), edited_by: person, edited_at: new Date().toISOString() }
  const { data, error } = await supa.from('expenses').update(change).eq('id', edited.id).select('id')
  if (error) throw error
  if (!data.length) throw new Error('Nothing was saved: this expense has been deleted, or you may not change it.')
}

function rowInForm() {
  return {
    client_id: business(),
    vendor: textIn(idOf('vendor')).trim(),
    category: textIn(idOf('cat')).trim(),
    amount: Number(textIn(idOf('amount'))),
    spent_on: textIn(idOf('date')),
    note: textIn(idOf('note')).trim() || null,
    // The operator's form asks for less. What the business entered besides stays.
    ...(!desk.businesses && {
      tax_amount: Number(textIn(idOf('tax'))),
      billable: $<HTMLInputElement>(idOf('billable'))!.checked,
      customer_name: textIn(idOf('customer')).trim() || null,
      job_id: textIn(idOf('job')) || null,
    }),
  }
}

/** The record of the customer whom it is billed to again. */
async function billedTo(edited: WholeExpense | null) {
  const customer_id = await customerIn($(idOf('customer'))!, business(), edited)
  if (customer_id === undefined) throw new Error(NOBODY_MEANT)
  return { customer_id }
}

/** A receipt lies in the folder of its business, where no other can read it: it moves along with its expense. */
async function movedReceipt(edited: WholeExpense | null, owner: string): Promise<string | undefined> {
  const before = desk.businesses && edited ? await wholeExpense(edited.id) : null
  const path = before?.receipt_path
  if (!path || before.client_id === owner) return
  const { data, error } = await supa.storage.from('documents').download(path)
  if (error) throw new Error(`The receipt could not be moved: ${explain(error.message)}`)
  return store(new File([data], path.slice(path.lastIndexOf('/') + 1), { type: data.type }), owner)
}

async function store(file: File, owner: string): Promise<string> {
  const known = stored.get(file)
  if (known) return known
  const path = `${owner}/exp_${Date.now()}_${file.name.replace(/[^\w.-]/g, '_')}`
  const { error } = await supa.storage.from('documents').upload(path, file)
  if (error) throw new Error(`Receipt upload failed: ${explain(error.message)}`)
  stored.set(file, path)
  return path
}
