import { customers } from '../../../business/customers/customers'
import { dueDate, termsOf } from '../../../business/due-date'
import { readSettingsOf } from '../../../business/read-settings'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { $ } from '../../../core/page'
import { offer, put, textIn } from '../../fields'
import { renewItems } from '../../form/catalogue'
import { itemsIn, readLines, typedLines } from '../../form/lines'
import type { Draft, Typed } from './draft'
import { fillLines, followCatalogue, followTaxes } from './lines'
import { writing } from './writing'

const FIELDS: Record<Exclude<keyof Draft, 'custId' | 'items'>, string> = {
  customer: 'ib-customer',
  custEmail: 'ib-custemail',
  number: 'ib-number',
  order: 'ib-order',
  date: 'ib-date',
  terms: 'ib-terms',
  due: 'ib-due',
  salesperson: 'ib-salesperson',
  job: 'ib-job',
  subject: 'ib-subject',
  notes: 'ib-notes',
  tc: 'ib-tc',
  payurl: 'ib-payurl',
  discPct: 'ib-disc-pct',
  discType: 'ib-disc-type',
  gstRate: 'ib-gst-rate',
  pstRate: 'ib-pst-rate',
  shipping: 'ib-shipping',
  adjust: 'ib-adjust',
}

/** What a new invoice takes from the business, until somebody types something else. */
const USUAL = ['notes', 'tc', 'terms', 'payurl', 'gstRate', 'pstRate'] as const

const usualField = (name: (typeof USUAL)[number]) => $<HTMLInputElement>(FIELDS[name])!

export const itemTable = () => $<HTMLTableSectionElement>('ib-items')!

export function readForm(): Draft {
  const texts = Object.entries(FIELDS).map(([name, id]) => [name, textIn(id)])
  return { ...Object.fromEntries(texts), custId: $('ib-customer')?.dataset.custId ?? '', items: readLines(itemTable()) }
}

/** The same without what nobody has typed: whoever goes on tomorrow goes by what the business charges then. */
export function typedInForm(): Typed {
  const untouched = USUAL.filter((name) => usualField(name).value === usualField(name).dataset.offered)
  const { value, dataset } = $<HTMLInputElement>('ib-due')!
  return {
    ...readForm(),
    ...(value === dataset.auto && { due: undefined }),
    items: typedLines(itemTable()),
    ...Object.fromEntries(untouched.map((name) => [name, undefined])),
  }
}

/** Shows a draft. What it lacks leaves an empty field, and files that were chosen belong to the invoice before. */
export function fillForm(draft: Typed): void {
  for (const [name, id] of Object.entries(FIELDS)) put(id, draft[name as 'customer'])
  for (const name of USUAL) {
    if (draft[name] === undefined) usualField(name).dataset.offered = ''
    else delete usualField(name).dataset.offered
  }
  put('ib-disc-type', draft.discType || 'pct')
  $('ib-customer')!.dataset.custId = draft.custId ?? ''
  // On a stored invoice it is the address of whom that names, also when they are on file no more.
  $('ib-custemail')!.dataset.cpAuto = ((draft.custId || writing.invoice) && draft.custEmail) || ''
  $<HTMLInputElement>('ib-files')!.value = ''
  const due = $<HTMLInputElement>('ib-due')!
  if (draft.due === undefined) due.value = termsDue()
  // On a stored invoice it was set by its terms, unless it is another day.
  if (draft.due === undefined || writing.invoice) due.dataset.auto = termsDue()
  else delete due.dataset.auto
  fillLines(itemTable(), draft.items ?? [])
  delete $('ib-terms')!.dataset.auto
}

/** Whoever takes the place of an exempt customer is charged tax again, and by the terms of their own. */
export async function learnCustomer(): Promise<void> {
  const id = $('ib-customer')!.dataset.custId!
  const [customer] = await customers.byId([id], ['tax_exempt', 'payment_terms']).catch(() => [])
  // Another name may be on its way into the field by now.
  if (![id, ''].includes($('ib-customer')!.dataset.custId!)) return
  writing.exempt = customer?.tax_exempt === true
  if (customer?.payment_terms && textIn('ib-terms') === customer.payment_terms) takeTerms(customer.payment_terms)
}

export function offerUsual(): void {
  const settings = settingsOf(writing.business())
  const { gst, pst } = salesTax(settings, { tax_exempt: writing.exempt })
  const usual = {
    notes: settings.default_notes,
    tc: settings.default_tc,
    terms: settings.default_terms,
    payurl: settings.default_pay_url,
    gstRate: String(gst),
    pstRate: String(pst),
  }
  for (const name of USUAL) offer(usualField(name), usual[name] ?? usualField(name).defaultValue)
  followTaxes(itemTable())
  followTerms()
}

/** The same for another business or customer, whose rates and words take the place of what was typed for the one before. */
export function takeUsual(names: readonly (typeof USUAL)[number][] = USUAL): void {
  for (const name of names) usualField(name).dataset.offered = usualField(name).value
  offerUsual()
}

/** Reads anew what the business charges the customer: the form may have been open since this morning. */
export async function renewUsual(): Promise<void> {
  const business = writing.business()
  const prices = renewItems(business, itemsIn(itemTable()))
  await Promise.all([readSettingsOf(business, { anew: true }), learnCustomer(), prices])
  followCatalogue(itemTable())
  offerUsual()
}

/** A new invoice has the customer's own terms, else the business's, until somebody writes others. */
export function offerTerms(customer?: { payment_terms: string | null }): void {
  const terms = usualField('terms')
  const { value, dataset } = terms
  if (writing.invoice || ![dataset.offered, dataset.auto].includes(value)) return
  if (customer?.payment_terms) takeTerms(customer.payment_terms)
  else terms.value = dataset.offered = settingsOf(writing.business()).default_terms ?? terms.defaultValue
  if (terms.value !== value) chooseTerms()
}

/** The customer's own stay when the business's change, also where they are the same. */
function takeTerms(own: string): void {
  const terms = usualField('terms')
  terms.value = terms.dataset.auto = own
  delete terms.dataset.offered
}

/** Terms that were chosen set their day again where somebody has emptied it. */
export function chooseTerms(): void {
  const { value, dataset } = $<HTMLInputElement>('ib-due')!
  if (!value) dataset.auto = ''
  followTerms()
}

/** The due date follows date and terms until somebody sets another. */
export function followTerms(): void {
  const due = $<HTMLInputElement>('ib-due')!
  if (due.value !== due.dataset.auto) return
  due.value = due.dataset.auto = termsDue()
}

const termsDue = () => dueDate(textIn('ib-terms'), textIn('ib-date'), termsOf(writing.business()))
