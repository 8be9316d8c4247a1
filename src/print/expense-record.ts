/*
 * Puts one expense on paper with its facts, its receipt and the people who recorded and edited it.
 * Letterhead, names, job and receipt are fetched side by side, and only then is the table built.
 * The sums are written inside `inCurrencyOf` with the settings that came with the letterhead, so
 * they follow the business and not whoever prints.
 */
import { jobNamesOf } from '../business/jobs/names'
import { inCurrencyOf } from '../business/locale/countries'
import { namesOf } from '../business/people/names'
import { supa } from '../core/client'
import { photoUrl } from '../core/device/photos'
import { fmtDate, money } from '../core/format'
import { html, type Markup, theirs } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import { factTable, recordHead, signatureLines, signedOff } from './record-parts'

type Expense = Database['public']['Tables']['expenses']['Row']

/**
 * Tested on the stored path, since a signed address goes on after the file's name. "scan.JPG"
 * counts as a picture, "scan.pdf" doesn't.
 */
const PICTURE = /\.(png|jpe?g|gif|webp|heic)$/i

/** Prints what was spent, with its receipt and who answers for it. */
export async function printExpense(expense: Expense, business?: string): Promise<void> {
  const { vendor, customer_name, created_by, edited_by, job_id } = expense
  // None of the four needs another's result. If one of them rejects, the whole print does.
  const [{ name, header, settings }, names, jobs, receipt] = await Promise.all([
    letterhead(business || expense.client_id),
    namesOf([created_by, edited_by]),
    jobNamesOf([job_id]),
    receiptOf(expense),
  ])
  // Operators list those of many businesses.
  const [amount, tax] = inCurrencyOf(settings, () => [money(expense.amount), money(expense.tax_amount)])
  const facts = factTable([
    ['Vendor', html`<b data-no-tr>${vendor || '—'}</b>`],
    ['Category', html`${expense.category || '—'}`],
    ['Amount', html`<span class="tot">${amount}</span>`],
    ['Tax', expense.tax_amount && tax],
    ['Date', fmtDate(expense.spent_on)],
    [
      'Billable to',
      expense.billable && html`${theirs(customer_name || '—')} (${expense.billed ? 'billed' : 'not yet billed'})`,
    ],
    ['Job', jobs.get(job_id ?? '')],
    ['Note', expense.note],
    ['Receipt', receipt],
  ])
  // The row for the editor is filled only when somebody edited; a name that isn't found becomes a
  // dash.
  const people = factTable([
    ['Recorded by', signedOff(html`<b data-no-tr>${names.get(created_by ?? '') ?? '—'}</b>`, expense.created_at)],
    ['Last edited by', edited_by && signedOff(names.get(edited_by) ?? '—', expense.edited_at)],
  ])
  printDocument(
    [name, 'Expense', vendor],
    html`${recordHead(header, 'Expense record', fmtDate(expense.spent_on))}${facts}
      <h2>Accountability</h2>${people}
      ${signatureLines('Recorded by', name)}`,
  )
}

/** The receipt as a picture, or the way to one that is none: the file from the office, else the photo from the field. */
async function receiptOf({ receipt_path: path, receipt_data }: Expense): Promise<Markup | null> {
  // The address holds for 3600 seconds, an hour, and so does the link on the paper. A failed
  // signing comes back without data instead of throwing, and the photo from the field is tried
  // next.
  const file = path && (await supa.storage.from('documents').createSignedUrl(path, 3600)).data?.signedUrl
  if (file && !PICTURE.test(path)) return html`<a href="${file}" target="_blank" rel="noopener">View receipt</a>`
  // The photo is asked for only when there is no file.
  const picture = file || (await photoUrl(receipt_data))
  return picture ? html`<img src="${picture}" alt="Receipt">` : null
}
