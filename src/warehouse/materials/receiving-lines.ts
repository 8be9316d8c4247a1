/*
 * Reads the lines of an order and draws them as the table rows in which a delivery is entered.
 * Each line goes either into stock or directly to the job, and this decides which columns say how
 * much has come and whether it is complete. The rows carry the line's id and fields named now, per
 * and cost, by which the entries can be found again.
 */
import { supa } from '../../core/client'
import { figure, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'
import { less } from '../quantity'
import type { Order } from './order'
import type { Way } from './request'

/** A line of an order as receiving shows it. */
export type Line = Database['public']['Tables']['purchase_order_lines']['Row'] & {
  /** The unit that the shelf counts such goods in, where it is another one than they were ordered in. */
  kept_in: string | null
}

/**
 * The keys are the values stored in fulfilment and also those of the options in lineRow.
 */
const WAYS = { stock: 'Into stock', direct: 'Direct to job' }

export async function readLines({ id }: Order): Promise<Line[]> {
  const { data, error } = await supa.rpc('order_lines', { p_po: id })
  if (error) throw new Error(error.message)
  return data
}

/** How much of a line has come, and whether that is all. */
export const comeOf = ({ fulfilment, qty_received, confirmed_qty }: Line): number =>
  fulfilment === 'direct' ? (confirmed_qty ?? 0) : qty_received
/**
 * A direct line is complete by its confirmation date, not by comparing quantities. One for stock
 * is complete once the full quantity is in; with a quantity of 0 it never is.
 */
const isIn = (line: Line) =>
  line.fulfilment === 'direct' ? line.confirmed_at !== null : line.qty > 0 && line.qty_received >= line.qty

/** How far what was paid lies from what was ordered, where that is worth a word. */
export function variance(ordered: number, paid: number): string | undefined {
  // Differences of up to half a cent are passed over, and without both prices there is nothing to
  // compare or divide by. From 4 to 5 gives "+$1.00 (+25%)", from 4 to 3 "-$1.00 (-25%)", where
  // the percentage brings its own minus.
  const more = paid - ordered
  if (!(ordered > 0 && paid > 0) || Math.abs(more) <= 0.005) return
  const percent = Math.round((more / ordered) * 100)
  return more > 0 ? `▲ +${money(more)} vs ordered (+${percent}%)` : `▼ -${money(-more)} vs ordered (${percent}%)`
}

export function lineRow(line: Line, { job_id }: Order): Markup {
  const { id, name, unit, qty, fulfilment } = line
  const goes = fulfilment
    ? html`<span class="pill plain">${WAYS[fulfilment as Way]}</span>`
    : html`<select aria-label="Where ${name} goes"><option value="">— choose —</option><option value="stock">Into stock</option>${job_id && html`<option value="direct">Direct to job</option>`}</select>`
  // A line whose way is not chosen yet gets no fields for quantity and cost, since it is not
  // settled where its goods would be booked.
  const isOpen = fulfilment && !isIn(line)
  return html`<tr data-id="${id}"><td><b data-no-tr>${name}</b></td>
    <td class="m" data-label="Goes">${goes}</td>
    <td data-label="Ordered">${[figure(qty || ''), unit].filter(Boolean).join(' ')}</td>
    <td data-label="Done">${doneOf(line)}</td>
    <td class="q num" data-label="Now">${isOpen ? quantityField(line) : '—'}</td>
    <td class="r num" data-label="Unit cost">${isOpen ? costField(line) : line.confirmed_at && money(line.confirmed_unit_cost)}</td></tr>`
}

function quantityField(line: Line): Markup {
  const { name, unit, qty, kept_in, fulfilment } = line
  // Proposes what is still to come, 10.3 − 4.1 = 6.2, and 0 rather than a negative number if more
  // came than was ordered.
  const left = Math.max(0, less(qty, comeOf(line)))
  // Goods ordered in one unit and counted on the shelf in another need a factor. The field for it
  // starts empty, and a direct line has none because it never reaches the shelf.
  const isKeptElse = fulfilment === 'stock' && kept_in
  return html`<input name="now" min="0" inputmode="decimal" value="${left}" aria-label="Quantity of ${name} now">${
    isKeptElse &&
    html`<label class="per">× <input name="per" min="0" inputmode="decimal" aria-label="${kept_in} in one ${unit} of ${name}"> ${kept_in} each</label>`
  }`
}

/**
 * A cost of 0 counts as unknown and leaves the field empty. The small element starts empty as a
 * place for a hint, which its role lets screen readers announce.
 */
const costField = ({ name, unit_cost }: Line): Markup =>
  html`<input name="cost" min="0" inputmode="decimal" value="${unit_cost || ''}" aria-label="Unit cost of ${name}"><small role="status"></small>`

function doneOf(line: Line): Markup {
  if (!line.fulfilment) return html`—`
  const all = line.fulfilment === 'direct' ? '✓ confirmed' : '✓'
  return html`${comeOf(line)}${isIn(line) && html` <span class="pill paid">${all}</span>`}`
}
