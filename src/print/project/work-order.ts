/*
 * Puts a work order on paper in two versions: one for the client without prices, one for the
 * office with each line's rate and billing state. Both first wait for the letterhead and the
 * photos, then build their tables from the same line items. The client's content is handed over as
 * a function, so that it is written in the language chosen for outside readers, while the office's
 * is built at once. The proof of work, photos and signature, is shared and therefore comes as a
 * function too.
 */
import { changedSinceSigned } from '../../business/changed-since'
import { figure, fmtDate, money } from '../../core/format'
import { html, type Markup, ownWord } from '../../core/html'
import { letterhead } from '../letterhead'
import { printDocument, printForOthers, signedPhotos } from '../record'
import {
  byAndWhen,
  factTable,
  pictures,
  recordHead,
  recordTable,
  type SeenOf,
  signatureLines,
  stateText,
  written,
} from '../record-parts'

/**
 * Columns may be missing or null here, hence the dashes and dropped rows further down.
 */
type WorkOrder = SeenOf<'work_orders'>

interface Line {
  description?: string
  qty?: number | string
  unit?: string
  kind?: string
  rate?: number | string | null
  billed?: boolean
}

/**
 * Passed for the office's paper only. A state without an entry is printed as stored, with spaces
 * for underscores.
 */
const STATES = new Map([
  ['pending_review', '⏳ Awaiting office review'],
  ['partially_invoiced', '◐ Partly invoiced'],
  ['fully_invoiced', '✓ Invoiced'],
  ['rejected', '✕ Declined'],
])

/**
 * Null or anything else that isn't an array counts as no lines, and the table then says so.
 */
const linesOf = ({ line_items }: WorkOrder): Line[] => (Array.isArray(line_items) ? line_items : [])
/**
 * Parts are compared with null and empty text, not tested for truth, so a numeric 0 would stay.
 * Without a unit there is no trailing space.
 */
const quantity = ({ qty, unit }: Line) => [figure(qty), unit].filter((part) => part != null && part !== '').join(' ')

/** Prints extra work for the client, who authorises it. No price leaves the office on it. */
export async function printWorkOrderForClient(
  order: WorkOrder,
  business: string,
  project?: string | null,
  raisedBy?: string | null,
): Promise<void> {
  // All waiting happens here, because the function given to printForOthers must return its markup
  // synchronously.
  const [{ name, header }, proof] = await Promise.all([letterhead(business), proofOf(order)])
  const facts = () =>
    factTable([
      ['Project', project || '—'],
      ['Customer', order.customer_name || '—'],
      ['Status', stateText(order.status)],
      ['Raised by', byAndWhen(raisedBy || ownWord('field'), order.created_at)],
      ['Note', order.note],
    ])
  // Only 'material' is told apart; another kind, or none, is printed as Labor.
  const lines = () =>
    recordTable({
      heads: ['Description', '#Qty', 'Type'],
      rows: linesOf(order).map((line) => [
        line.description,
        quantity(line),
        ownWord(line.kind === 'material' ? 'Material' : 'Labor'),
      ]),
      none: 'No lines',
    })
  await printForOthers(
    `${name} — Work order`,
    () => html`${recordHead(header, 'Work order — authorization of extra work')}<h2 data-no-tr>${order.title || 'Work order'}</h2>${facts()}<h2>Work performed</h2>${lines()}
      ${proof()}${signatureLines('Client / authorized by', ownWord('Contractor'))}`,
  )
}

/** The photos of the work, and the signature with which the customer agreed to it. */
async function proofOf(order: WorkOrder): Promise<() => Markup> {
  const { photo, photo_path, photo_after, photos, client_signature, client_name, client_signed_at } = order
  // Single photos and lists end up on one level: 'a.jpg', null and ['b.jpg', 'c.jpg'] give three
  // entries.
  const held = [photo, photo_path, photo_after, photos].flat(2).filter((one): one is string => Boolean(one))
  const isPicture = (one: string) => one.startsWith('data:')
  // Signing happens within the bucket, so 'project-docs:jobs/7.jpg' must become 'jobs/7.jpg'.
  const paths = held.filter((one) => !isPicture(one)).map((path) => path.replace(/^project-docs:/, ''))
  // Embedded pictures need no signing and follow the signed ones, whatever their order in the
  // record.
  const shown = [...(await signedPhotos(paths)), ...held.filter(isPicture)]
  return () =>
    html`${pictures(
      'Photos',
      shown.map((one) => [one, '']),
    )}${
      client_signature &&
      html`<h2>Client approval</h2>
      <p class="muted">Approved on site by ${client_name || 'client'}${client_signed_at && ` · ${fmtDate(client_signed_at)}`}</p>
      <img src="${client_signature}" alt="Signature">${changedSinceSigned(order)}`
    }`
}

/** Prints the same for the office, with what each line is charged at and whether it was. */
export async function printWorkOrder(
  order: WorkOrder,
  business: string,
  project?: string | null,
  raisedBy?: string | null,
): Promise<void> {
  const [{ name, header }, proof] = await Promise.all([letterhead(business), proofOf(order)])
  const facts = factTable([
    ['Work order', html`<b data-no-tr>${order.title || 'Work order'}</b>`],
    ['Project', project || '—'],
    ['Customer', order.customer_name || '—'],
    ['Status', stateText(order.status, STATES)],
    ['Raised by', byAndWhen(raisedBy || ownWord('Field'), order.created_at)],
    ['Actioned by', order.decided_by_name && byAndWhen(order.decided_by_name, order.decided_at)],
    ['Note', written(order.note)],
  ])
  // A rate that is missing, zero or not a number leaves its cell empty.
  const lines = recordTable({
    heads: ['Description', '#Qty', 'Type', '#Rate', 'Billing'],
    rows: linesOf(order).map((line) => [
      line.description,
      quantity(line),
      stateText(line.kind || 'labor'),
      Number(line.rate) ? money(line.rate) : '',
      stateText(line.billed ? '✓ billed' : 'open'),
    ]),
    none: 'No lines',
  })
  printDocument(
    `${name} — Work order`,
    html`${recordHead(header, 'Work order')}${facts}<h2>Work performed / materials used</h2>${lines}${proof()}${signatureLines('Reviewed by', name)}`,
  )
}
