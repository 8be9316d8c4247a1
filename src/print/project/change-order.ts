/*
 * Prints a change order with its price, state, photos and a place for the client's signature. The
 * letterhead and the signed photo addresses are read side by side before printing, since the
 * callbacks that build the paper can't wait for them.
 */
import { figure, fmtDate, paperMoney } from '../../core/format'
import { html, ownWord } from '../../core/html'
import { letterhead } from '../letterhead'
import { printForOthers, signedPhotos } from '../record'
import {
  byAndWhen,
  factTable,
  pictures,
  type RecordOf,
  recordHead,
  signatureLines,
  stateText,
  written,
} from '../record-parts'

/**
 * Keyed by the status as it is stored in the order; a new status needs an entry here to get a
 * wording of its own.
 */
const STATES = new Map([
  ['pending_client', '📩 Awaiting client sign-off'],
  ['pending_field', '⏳ Needs pricing'],
  ['approved', '✅ Approved (added to contract)'],
  ['rejected', '✕ Rejected'],
])

/** Prints extra work for a customer to approve. */
export async function printChangeOrder(
  order: RecordOf<'change_orders'>,
  business: string,
  project?: string | null,
): Promise<void> {
  const [{ name, header }, photos] = await Promise.all([letterhead(business), signedPhotos(order.photos)])
  const { title, description, amount, est_hours, signer_name, decided_at, created_at } = order
  // What nobody has priced yet isn't free.
  const isPriced = Number(amount) !== 0 || order.status !== 'pending_field'
  // An amount of 0 prints as a dash while the order is pending_field, but as a price of zero once
  // it is approved. A null amount is a dash in either case. The description is left out where it
  // only repeats the title.
  const facts = () =>
    factTable([
      ['Change order', html`<b data-no-tr>${title}</b>`],
      ['Project', project || '—'],
      ['Description', description !== title && written(description)],
      ['Price', isPriced && amount != null ? paperMoney(amount) : '—'],
      ['Status', stateText(order.status, STATES)],
      ['Requested by', order.requested_by],
      ['Estimated hours', est_hours != null && `${figure(est_hours)}h`],
      ['Estimated materials', order.est_materials],
      ['Field status', order.work_stalled && ownWord('⚠ Work stalled until approved')],
      ['Signed by', signer_name && byAndWhen(signer_name, order.signed_at)],
      ['Decision date', decided_at && fmtDate(decided_at)],
      ['Raised', created_at && fmtDate(created_at)],
    ])
  // The photos go without captions, hence the empty second half of each pair.
  await printForOthers(
    `${name} — Change order`,
    () => html`${recordHead(header, 'Change order')}${facts()}${pictures(
      'Photos',
      photos.map((photo) => [photo, '']),
    )}
      ${signatureLines('Client approval / signature', name)}`,
  )
}
