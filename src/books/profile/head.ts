/*
 * Builds the top of a customer's profile from records that are already read; nothing here queries
 * or stores anything. The head joins name, contact lines and facts with four buttons, whose
 * data-do values are keys of the respond table in profile.ts. The tiles and the one-line summary
 * are worked out from the account, so they need it read and sorted first. Throughout, missing
 * values turn falsy and are filtered out before anything is joined.
 */
import { settingsOf } from '../../business/settings'
import { taxName } from '../../business/tax-name'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Account, type Customer, isVisit, sumsOf, websiteAddress } from './account'

/** Who the customer is, how to reach them, and what can be done. The buttons wait for the records. */
export function profileHead(customer: Customer, isRead: boolean): Markup {
  const { name, company, job_title, salutation, first_name, last_name, email, phone, mobile } = customer
  const person = listed([salutation, first_name, last_name], ' ')
  const billing = listed([customer.address, customer.city, customer.province, customer.postal_code, customer.country])
  const service = listed([
    customer.ship_address,
    customer.ship_city,
    customer.ship_province,
    customer.ship_postal,
    customer.ship_country,
  ])
  // A line that repeats what is shown already is dropped: company or person equal to the heading,
  // service address equal to the billing one. When the company is the heading, the job title goes
  // with it. Lines left empty by listed are '' and fall to the filter.
  const lines = [
    company && company !== name && listed([company, job_title], ' · '),
    person !== name && person,
    listed([email, phone, mobile], ' · '),
    billing,
    service !== billing && service && `Service: ${service}`,
  ].filter(Boolean)
  // The disabled attribute stays until the head is drawn again with isRead true, since the
  // statement handler needs the account.
  const action = (act: string, hint: string, content: Markup) =>
    html`<button type="button" class="btn quiet" data-do="${act}" title="${hint}"${!isRead && html` disabled`}>${content}</button>`
  return html`<div><h1 tabindex="-1" data-no-tr>${name}</h1>${lines.map((line) => html`<p data-no-tr>${line}</p>`)}
      <p class="known">${facts(customer)}</p></div>
    <div class="acts">
      ${action('change', "Edit this customer's contact & billing details", html`<i data-ic=edit></i>Edit`)}
      ${action('statement', 'Open a printable account statement — invoices, estimates & balance', html`<i data-ic=print></i>Statement`)}
      ${action('portal', 'Secure self-service portal link for this customer', html`<i data-ic=link></i>Portal link`)}
      ${action('history', 'Full who-did-what history for this customer', html`<i data-ic=clock></i>Activity`)}
    </div>`
}

/**
 * Null and '' go before joining, so no separator is doubled: ['12 Elm St', null, 'Calgary'] gives
 * '12 Elm St, Calgary'.
 */
const listed = (parts: (string | null)[], between = ', ') => parts.filter(Boolean).join(between)

/** What matters when somebody writes an invoice for them. */
function facts(customer: Customer): Markup {
  const { payment_terms, payment_method, currency, gst_number, website, customer_ref, source } = customer
  // Without a usable address the website is still shown, as plain text instead of a link.
  const site = websiteAddress(website)
  const known = [
    payment_terms && html`<b>${payment_terms}</b>`,
    payment_method && html`<i data-ic=card></i> <span class="pic">💳 </span>Pays by ${payment_method}`,
    currency && currency !== 'CAD' && currency,
    gst_number && `${taxName('GST/HST', settingsOf(customer.owner))}: ${gst_number}`,
    customer.tax_exempt && html`<b>Tax exempt</b>`,
    customer.credit_limit && `Credit limit: ${money(customer.credit_limit)}`,
    customer.opening_balance && `Opening bal: ${money(customer.opening_balance)}`,
    site ? html`<a href="${site}" target="_blank" rel="noopener">${website}</a>` : website,
    customer.industry,
    source && html`via <span>${source}</span>`,
    customer_ref && `Ref: ${customer_ref}`,
  ].filter(Boolean)
  // The separator goes before each fact but the first. That works only because known is filtered
  // already, so position 0 is a real fact.
  return html`${known.map((fact, at) => html`${at > 0 && ' · '}<span>${fact}</span>`)}`
}

export function tiles({ invoices, jobs, visits }: Account): Markup {
  const { billed, paid, out } = sumsOf(invoices)
  // Only an explicit false counts as inactive; a job with active null is still active, as in the
  // status column of the jobs pane.
  const active = jobs.filter((job) => job.active !== false).length
  const tile = (label: string, figure: string | number, note = '') =>
    html`<div class="tile"><span>${label}</span><b>${figure}${note && html` <small>${note}</small>`}</b></div>`
  // A job that is also a visit counts in both tiles: 5 jobs of which 2 are visits, with 3 service
  // visits, show 5 jobs and 5 visits.
  return html`${tile('Billed', money(billed))}${tile('Paid', money(paid))}${tile('Outstanding', money(out))}
    ${tile('Jobs', jobs.length, active ? `${active} active` : '')}${tile('Visits', visits.length + jobs.filter(isVisit).length)}`
}

/** Everything in one line, for whoever wants to know whom they have on the phone. */
export function summary({ created_at }: Customer, { invoices, estimates, jobs, receipts }: Account): string {
  // The first invoice is taken as the last one issued, which relies on readAccount sorting them
  // newest first. Without invoices it is undefined and drops out.
  return [
    `${invoices.length} invoice(s)`,
    `${estimates.length} estimate(s)`,
    `${jobs.length} job(s)`,
    receipts.count > 0 && `${receipts.count} sales receipt(s) (${money(receipts.total)})`,
    invoices[0] && `last invoice ${fmtDate(invoices[0].issued_on)}`,
    created_at && `customer since ${fmtDate(created_at)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
