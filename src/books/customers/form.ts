/*
 * Moves a customer between the stored record and the fields of the form. The directory empties the
 * form and calls begin, then fill if there is a record to show, and reads entered both to save and
 * to tell what was typed. The proposed name is state shared between these steps: it decides
 * whether the name field may still be overwritten.
 */
import { ccyMeta, currencyOf, normalizeCountry } from '../../business/locale/countries'
import { settingsOf } from '../../business/settings'
import { put, textIn } from '../../core/controls'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'
import type { RecordForm } from '../directory'
import { displayNameFor } from './display-name'

type Customer = Database['public']['Tables']['customers']['Row']
/**
 * Keeps only the columns that hold text or null, so a numeric column such as credit_limit can't be
 * put in the tables below.
 */
type TextColumn = {
  [Column in keyof Customer]: Customer[Column] extends string | null ? Column : never
}[keyof Customer]

/** The texts of a customer, by the fields that hold them. */
const TEXTS: Record<string, TextColumn> = {
  salutation: 'salutation',
  first: 'first_name',
  last: 'last_name',
  company: 'company',
  jobtitle: 'job_title',
  name: 'name',
  email: 'email',
  phone: 'phone',
  mobile: 'mobile',
  website: 'website',
  address: 'address',
  city: 'city',
  province: 'province',
  postal: 'postal_code',
  country: 'country',
  currency: 'currency',
  terms: 'payment_terms',
  gst: 'gst_number',
  ref: 'customer_ref',
  industry: 'industry',
  source: 'source',
  notes: 'notes',
}

/** The place where the work happens, by the billing address that it may be the same as. */
const PLACE: Record<string, TextColumn> = {
  address: 'ship_address',
  city: 'ship_city',
  province: 'ship_province',
  postal: 'ship_postal',
  country: 'ship_country',
}

/** The operator's page has the same form under ids of its own. */
export const prefix = $('acu-list') ? 'acu' : 'cu'
export const idOf = (part: string) => `${prefix}-${part}`

/** The name that the form proposed last. One that somebody typed stays. */
let proposed = ''

/**
 * Blank fields become null, so an untouched empty field equals a stored null and isn't sent as a
 * change.
 */
const text = (field: string) => textIn(idOf(field)).trim() || null
const input = (field: string) => $<HTMLInputElement>(idOf(field))!
const typeInput = (type: string) =>
  $(idOf('form'))!.querySelector<HTMLInputElement>(`[name="${prefix}-type"][value="${type}"]`)!
const isIndividual = () => typeInput('individual').checked

export const customerForm: RecordForm<'customers'> = {
  wire() {
    for (const field of ['first', 'last', 'company']) input(field).addEventListener('input', proposeName)
    for (const type of ['business', 'individual']) typeInput(type).addEventListener('change', followType)
    input('ship-same').addEventListener('change', followPlace)
  },

  // Expects a form that was just reset. The directory reads the fields right afterwards as the
  // blank state, so the defaults set here don't count as typed.
  begin(business) {
    proposed = ''
    const settings = settingsOf(business)
    const { default_terms: usual } = settings
    // Most customers live where the business is.
    for (const field of ['country', 'ship-country']) input(field).value = normalizeCountry(settings.country) || 'Canada'
    const currency = currencyOf(settings)
    put(idOf('currency'), currency, `${currency} — ${ccyMeta(currency).name}`)
    $<HTMLSelectElement>(idOf('terms'))!.options[0]!.text = `Your usual terms${usual ? ` (${usual})` : ''}`
    // A reset fires no change events, so what depends on the type and the tick has to be brought
    // in line by hand.
    followType()
    followPlace()
  },

  fill(customer) {
    typeInput(customer.customer_type === 'individual' ? 'individual' : 'business').checked = true
    for (const [field, column] of Object.entries(TEXTS)) putAsStored(field, customer[column])
    // Ticked, it writes the billing address over whatever else is known of the place.
    const isAsBilled = ([field, column]: [string, TextColumn]) =>
      !customer[column] || customer[column] === customer[TEXTS[field]!]
    // An empty shipping column counts as the same. One that differs, say only the postal code,
    // unticks the box and so keeps the stored place from being overwritten.
    input('ship-same').checked = Object.entries(PLACE).every(isAsBilled)
    // Filled even when the box is ticked, so unticking it shows what is stored.
    for (const [field, column] of Object.entries(PLACE)) putAsStored(`ship-${field}`, customer[column])
    input('taxexempt').checked = customer.tax_exempt === true
    input('openbal').value = String(customer.opening_balance ?? '')
    input('credit').value = String(customer.credit_limit ?? '')
    // The name is taken for one that was typed.
    proposed = ''
    // Has to follow the reset of the proposal, since it ends in proposeName, which then leaves any
    // name that isn't blank alone.
    followType()
    followPlace()
  },

  entered() {
    const isSame = input('ship-same').checked
    const texts = Object.entries(TEXTS).map(([field, column]) => [column, text(field)])
    // With the box ticked, ship_city is read from the billing city field, and whatever the hidden
    // shipping fields hold is ignored.
    const place = Object.entries(PLACE).map(([field, column]) => [column, text(isSame ? field : `ship-${field}`)])
    return {
      ...Object.fromEntries([...texts, ...place]),
      customer_type: isIndividual() ? 'individual' : 'business',
      tax_exempt: input('taxexempt').checked,
      opening_balance: amount('openbal'),
      credit_limit: amount('credit'),
    }
  },
}

/** A stored choice that the form doesn't offer is offered for this customer. */
function putAsStored(field: string, value: string | null): void {
  put(idOf(field), value, value ?? '')
}

function amount(field: string): number | null {
  const typed = text(field)
  // "0" stays 0 and isn't taken for empty; a blank field or "abc" gives null.
  return typed !== null && Number.isFinite(Number(typed)) ? Number(typed) : null
}

function followType(): void {
  for (const field of ['first', 'last']) {
    // First and last name are required of an individual only, and their marks show and hide along
    // with that.
    input(field).required = isIndividual()
    $(idOf(`${field}-req`))!.hidden = !isIndividual()
  }
  proposeName()
}

function proposeName(): void {
  const name = input('name')
  // Goes on only if the name is blank or still the last proposal. "June Whitlock", proposed for a
  // person, turns into "Whitlock Dental" when the type changes to business; "Whitlock &
  // Daughters", typed by hand, stays.
  if (name.value.trim() && name.value !== proposed) return
  const contact = { first: text('first'), last: text('last'), company: text('company') }
  proposed = displayNameFor(contact, isIndividual())
  name.value = proposed
}

function followPlace(): void {
  // Hides the shipping fields without emptying them, so their values return when the box is
  // unticked.
  $(idOf('ship-fields'))!.hidden = input('ship-same').checked
}
