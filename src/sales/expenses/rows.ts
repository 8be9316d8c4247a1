/*
 * Turns an expense into the table row that the list draws, and into the plain text by which a
 * search finds one that isn't drawn. Both look at `desk.businesses`: when that map is set, the
 * client's name joins the row and the text. The buttons carry only a `data-do`, and the row's
 * `data-id` says which expense they are about.
 */
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { desk } from './desk'
import { type Expense, isPending } from './expense'

/** The most rows that the list draws; every expense counts in its total. */
export const EXP_CAP = 300

/**
 * Names by the id of whoever entered an expense; an id that is missing here shows as a dash.
 */
type Names = Map<string, string>

/** `data-older` marks a row that is there only while a search asks for it. */
export function expenseRow(expense: Expense, names: Names, older = false): Markup {
  const { id, vendor, category, amount, spent_on, has_receipt } = expense
  const pending = isPending(expense)
  // With this map a row has seven cells, without it six. The `colspan` of the notes in the table
  // counts on that, and the category chips read the third cell, which is the category only while
  // there is no client column.
  const { businesses } = desk
  return html`<tr data-id="${id}"${pending && html` class="flagged"`}${older && html` data-older`}>
    <td class="date">${fmtDate(spent_on)}</td>
    ${businesses && html`<td data-no-tr>${businesses.get(expense.client_id) ?? '—'}</td>`}
    <td class="ac-title" data-csv="${vendor}"><b data-no-tr>${vendor || '—'}</b> ${state(expense)}${recorded(expense, names)}</td>
    <td class="for ac-off">${category || '—'}</td>
    <td class="num">${money(amount)}</td>
    <td class="voucher">${has_receipt ? html`<button type="button" class="mini" data-do="receipt" title="Receipt"><i data-ic=receipt></i>View</button>` : '—'}</td>
    <td>
      ${
        pending &&
        !businesses &&
        html`<div class="acts">
          <button type="button" class="mini" data-do="approve">✓ Approve</button>
          <button type="button" class="mini" data-do="reject">✕ Reject</button>
        </div>`
      }
      <div class="acts">
        <button type="button" class="mini" data-do="open">${pictured('📄 Open')}</button>
        ${!businesses && html`<button type="button" class="mini" data-do="copy" title="Re-enter this as a new expense dated today (e.g. a monthly bill)">${pictured('⧉ Copy')}</button>`}
        <button type="button" class="mini" data-do="edit">Edit</button>
        <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
      </div>
    </td>
  </tr>`
}

/**
 * Pending and billable are told apart, so both pills can show at once. `billed` counts only on a
 * billable expense: billed but not billable shows neither.
 */
function state(expense: Expense): Markup {
  return html`<span>${
    isPending(expense) &&
    html`<span class="pill draft" title="submitted from the field — approve to count it">pending approval</span>`
  }
    ${expense.billable && (expense.billed ? html`<span class="pill paid">billed</span>` : html`<span class="pill unpaid">billable</span>`)}</span>`
}

function recorded({ created_by, created_at }: Expense, names: Names): Markup | null {
  // Without an id there is nobody to name, and the date is left out as well.
  if (!created_by) return null
  const day = created_at && ` · ${fmtDate(created_at)}`
  return html`<small data-no-tr>${pictured(`👤 ${names.get(created_by) ?? '—'}`)}${day}</small>`
}

/** What a row shows of an expense that isn't drawn, in one text. */
export function textOf({ client_id, vendor, category, amount, spent_on }: Expense): string {
  // Without the map the client is undefined, which `join` turns into an empty piece: two spaces
  // then stand between date and vendor.
  return [fmtDate(spent_on), desk.businesses?.get(client_id), vendor, category, money(amount)].join(' ')
}
