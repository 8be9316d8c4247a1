/*
 * Prints the record of one delivery: where it went, what was on it, and the proof that it arrived.
 * The letterhead and the proof are fetched side by side before anything is printed. The facts and
 * the items are then built by functions that run inside the callback given to the printing, and
 * their wording depends on how far the run has come.
 */
import { supa } from '../core/client'
import { figure } from '../core/format'
import { html, theirs } from '../core/html'
import { letterhead } from './letterhead'
import { printForOthers } from './record'
import { dated, factTable, pictures, recordHead, recordTable, signatureLines, stateText } from './record-parts'

/** A run as the list of deliveries answers it. */
export interface Delivery {
  id: string
  ref?: string | null
  dest_type?: string | null
  customer?: string | null
  job?: string | null
  address?: string | null
  source?: string | null
  driver?: string | null
  status?: string | null
  dispatched_at?: string | null
  /**
   * Also printed as the time of failure when the status isn't delivered.
   */
  delivered_at?: string | null
  failed_reason?: string | null
  notes?: string | null
  proof_note?: string | null
  items?: Item[] | null
  /**
   * These two only tell that a proof exists; the pictures are fetched when the record is printed.
   */
  has_photo?: boolean | null
  has_signature?: boolean | null
}

interface Item {
  material?: string | null
  qty?: number | null
  picked_qty?: number | null
  /**
   * When set, this is printed as the ordered amount in place of qty.
   */
  short_from_qty?: number | null
}

/** Prints what was driven where, and the proof that it arrived. */
export async function printDelivery(delivery: Delivery, business: string): Promise<void> {
  const { id, ref, dest_type, customer, job, address, status, items } = delivery
  // Without a photo or a signature the backend isn't asked, and the pictures below get undefined.
  const isProven = delivery.has_photo || delivery.has_signature
  const [{ name, header }, proof] = await Promise.all([
    letterhead(business),
    isProven ? supa.rpc('delivery_proof', { p_id: id }) : null,
  ])
  // Any type other than 'customer' is printed as a job site.
  const place = dest_type === 'customer' ? html`Customer: ${theirs(customer)}` : html`Job site: ${theirs(job)}`
  const facts = () =>
    factTable([
      ['Reference', html`<b data-no-tr>${ref}</b>`],
      ['Destination', html`${place}${address && html` · ${theirs(address)}`}`],
      ['From (warehouse)', delivery.source || '—'],
      ['Driver', delivery.driver || '—'],
      ['Status', stateText(status)],
      ['Dispatched', dated(delivery.dispatched_at)],
      // What was delivered can't be cancelled any more: such a run had failed before.
      [status === 'delivered' ? 'Delivered' : 'Failed', dated(delivery.delivered_at)],
      ['Failure reason', delivery.failed_reason],
      ['Notes', delivery.notes],
      ['Driver’s note', delivery.proof_note],
    ])
  // Whoever signs for it signs for what was on the truck.
  const hasLeft = Boolean(delivery.dispatched_at)
  // A run that left but is neither on its way nor delivered, such as a failed one, shows its
  // amounts as sent.
  const arrives = status === 'delivered' || status === 'out_for_delivery'
  // Before dispatch there is one column, the quantity. Afterwards a line with qty 6,
  // short_from_qty 10 and picked_qty 6 prints 10 ordered and 6 delivered; without short_from_qty
  // it prints 6 and 6. A picked amount that is missing counts as 0.
  const load = () =>
    recordTable({
      heads: hasLeft ? ['Material', '#Ordered', arrives ? '#Delivered' : '#Sent'] : ['Material', '#Qty'],
      rows: (items ?? []).map(({ material, qty, picked_qty, short_from_qty }) =>
        hasLeft ? [material, figure(short_from_qty ?? qty), figure(picked_qty ?? 0)] : [material, figure(qty)],
      ),
      none: 'No items',
    })
  await printForOthers(
    `${name} — Delivery ${ref ?? ''}`,
    () => html`${recordHead(header, 'Delivery record')}${facts()}<h2>Items</h2>${load()}
      ${pictures('Proof of delivery', [
        [proof?.data?.photo, 'Delivery photo'],
        [proof?.data?.signature, 'Signature'],
      ])}${signatureLines('Received by', name)}`,
  )
}
