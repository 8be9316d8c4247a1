import { supa } from '../core/client'
import { fmtDate, fmtTime, money } from '../core/format'
import { html, type Markup } from '../core/html'
import { namesOf } from '../core/names'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printDocument } from './record'

type Expense = Database['public']['Tables']['expenses']['Row']

const PICTURE = /\.(png|jpe?g|gif|webp|heic)$/i

/** Prints what was spent, with its receipt and who answers for it. */
export async function printExpense(expense: Expense, business?: string, job?: string | null): Promise<void> {
  const { vendor, customer_name, created_by, edited_by } = expense
  const [{ name, header }, names, receipt] = await Promise.all([
    letterhead(business || expense.client_id),
    namesOf([created_by, edited_by]),
    receiptOf(expense.receipt_path),
  ])
  const recorder = created_by ? names.get(created_by) : window.__auditActorName
  const facts = [
    ['Vendor', html`<b>${vendor || '—'}</b>`],
    ['Category', expense.category || '—'],
    ['Amount', html`<span class="tot">${money(expense.amount)}</span>`],
    ['Tax', expense.tax_amount && money(expense.tax_amount)],
    ['Date', fmtDate(expense.spent_on)],
    ['Billable to', expense.billable && `${customer_name || '—'} (${expense.billed ? 'billed' : 'not yet billed'})`],
    ['Job', job],
    ['Note', expense.note],
    ['Receipt', receipt],
  ] as const
  printDocument(
    `${name} — Expense ${vendor ?? ''}`,
    html`<div class="hdr">
        <div>${header}<div class="muted">Expense record</div></div>
        <div class="muted r">${fmtDate(expense.spent_on)}<br>Printed ${fmtDate(new Date())}</div>
      </div>
      <table><tbody>${facts.map(([label, value]) => value && html`<tr><th>${label}</th><td>${value}</td></tr>`)}</tbody></table>
      <h2>Accountability</h2>
      <table><tbody>
        <tr><th>Recorded by</th><td><b>${recorder || '—'}</b>${moment(expense.created_at)}</td></tr>
        ${edited_by && html`<tr><th>Last edited by</th><td>${names.get(edited_by) ?? '—'}${moment(expense.edited_at)}</td></tr>`}
      </tbody></table>
      <div class="sign"><div>Recorded by</div><div>${name}</div></div>`,
  )
}

/** The receipt as a picture, or the way to one that is none. */
async function receiptOf(path: string | null): Promise<Markup | null> {
  const signed = path && (await supa.storage.from('documents').createSignedUrl(path, 3600)).data?.signedUrl
  if (!signed) return null
  if (PICTURE.test(path)) return html`<img src="${signed}" alt="Receipt">`
  return html`<a href="${signed}" target="_blank" rel="noopener">View receipt</a>`
}

const moment = (at: string | null) => at && html` <span class="muted">on ${fmtDate(at)}, ${fmtTime(at)}</span>`
