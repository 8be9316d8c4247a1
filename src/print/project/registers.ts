/*
 * Four printers for single project records: permits, purchase orders, submittals and punch items.
 * They share one course: await the letterhead, lay the record out as a table of facts, then hand a
 * title and the finished markup to printDocument. The record and the names of the project and
 * people come from the caller; only the letterhead is read here.
 */
import { money } from '../../core/format'
import { html, ownWord } from '../../core/html'
import { letterhead } from '../letterhead'
import { printDocument } from '../record'
import {
  dated,
  factTable,
  pictures,
  type RecordOf,
  recordHead,
  signatureLines,
  stateText,
  written,
} from '../record-parts'

// What the office keeps of a project, one record a paper.

export async function printPermit(
  permit: RecordOf<'permits'>,
  business: string,
  project?: string | null,
  holder?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  // Text fields print a dash when they are empty, so the paper shows that nothing was entered. The
  // dates are left to dated.
  const facts = factTable([
    ['Permit type', html`<b>${permit.permit_type}</b>`],
    ['Permit #', permit.permit_number || '—'],
    ['Project', project || '—'],
    ['Issuing authority', permit.authority || '—'],
    ['Permit holder', holder || '—'],
    ['Status', stateText(permit.status)],
    ['Issued', dated(permit.issued_date)],
    ['Expires', dated(permit.expiry_date)],
  ])
  printDocument(
    [name, 'Permit', permit.permit_type],
    html`${recordHead(header, 'Permit record')}${facts}${signatureLines('Permit holder', name)}`,
  )
}

export async function printProjectOrder(
  order: RecordOf<'purchase_orders'>,
  business: string,
  project?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  // Only a missing amount becomes a dash. The test is against null, so an order of 0 prints as a
  // sum of money.
  const facts = factTable([
    ['Vendor', html`<b data-no-tr>${order.vendor}</b>`],
    ['Project', project || '—'],
    ['Description', order.description || '—'],
    ['Amount', order.amount == null ? '—' : money(order.amount)],
    ['Status', stateText(order.status)],
    ['Raised', dated(order.created_at)],
  ])
  // The second signature belongs to whoever receives the goods, so it has a label where the other
  // papers here put the business name.
  printDocument(
    [name, 'PO', order.vendor],
    html`${recordHead(header, 'Purchase order')}${facts}${signatureLines('Approved by', ownWord('Received by'))}`,
  )
}

/**
 * Submittals have wordings of their own, keyed by the stored status; permits and purchase orders
 * call stateText without such a list.
 */
const SUBMITTAL_STATES = new Map([
  ['submitted', '⏳ Submitted — awaiting review'],
  ['approved', '✅ Approved'],
  ['rejected', '✕ Rejected'],
])

export async function printSubmittal(
  submittal: RecordOf<'submittals'>,
  business: string,
  project?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  // The spec section is passed on as it is, without the dash that a missing project gets.
  const facts = factTable([
    ['Submittal', html`<b data-no-tr>${submittal.title}</b>`],
    ['Project', project || '—'],
    ['Status', stateText(submittal.status, SUBMITTAL_STATES)],
    ['Submitted', dated(submittal.created_at)],
    ['Spec section', submittal.spec_section],
  ])
  printDocument(
    `${name} — Submittal`,
    html`${recordHead(header, 'Submittal record')}${facts}${signatureLines('Reviewed by', name)}`,
  )
}

export async function printPunchItem(
  item: RecordOf<'punch_items'>,
  business: string,
  project?: string | null,
  assignee?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  // Two states are told apart: done, and anything else, which prints as open. A new status would
  // therefore read as open until it is handled here.
  const facts = factTable([
    ['Punch item', html`<b data-no-tr>${item.title}</b>`],
    ['Project', project || '—'],
    ['Details', written(item.description)],
    ['Assigned to', assignee || ownWord('Unassigned')],
    ['Status', stateText(item.status === 'done' ? '✅ Done' : '⏳ Open')],
    ['Completed', dated(item.done_at)],
    ['Raised', dated(item.created_at)],
  ])
  // pictures takes a list, so the one completion photo is wrapped in a pair with an empty caption.
  printDocument(
    `${name} — Punch item`,
    html`${recordHead(header, 'Punch-list item')}${facts}${pictures('Completion photo', [[item.done_photo, '']])}
      ${signatureLines('Signed off by', name)}`,
  )
}
