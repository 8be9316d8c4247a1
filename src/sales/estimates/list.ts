/*
 * Describes the estimates list as one table that serves two pages, that of a business and that of
 * the operator over all businesses. Whether `operator.names` is set decides between them: columns,
 * currency, source and the follow-up offer all ask it, so it has to be set before the list is
 * opened. The table holds on to the `actions` object, which starts empty here and is filled by the
 * modules that carry the actions out. Answers from customers arrive through a realtime channel and
 * renew single rows.
 */
import { shownStatus } from '../../business/estimate-status'
import { inCurrencyOf } from '../../business/locale/countries'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { stored } from '../../core/lists/portions'
import { type Listed, table } from '../../core/lists/table'
import { actionsButton } from '../../core/sheet'
import { chosenIn, type Estimate, priceRange, styleOf } from './estimate'
import { offerFollowUps, showFollowUps } from './follow-ups'

declare global {
  interface Window {
    /** Narrows the estimate list: all, pending, accepted, invoiced, declined, expired or draft. */
    __estSetFilter?: (filter: string) => void
  }
}

/** What the businesses are called, on the operator's page. */
export const operator = { names: null as Map<string, string> | null }
/**
 * A function, not a constant, because the names are set after this module has loaded; a value
 * taken now would mean the owner's page for good.
 */
const isOperator = () => operator.names !== null
const isOwner = () => !isOperator()

/** What the buttons in the list and over a single estimate do: those who do it say so. */
export const actions: NonNullable<Listed<Estimate>['respond']> = {}

const ofBusiness = stored<Estimate>('list_estimates')
/**
 * The operator's list is opened with the words 'every business', which are no id, so they are
 * replaced before the query is made.
 */
export const listed: typeof ofBusiness = (business, asked) => ofBusiness(isOperator() ? '' : business, asked)

/**
 * Shared by the Estimate and Quote columns, whose `only` conditions are opposites, so a page shows
 * one of them.
 */
const numbered = {
  text: ({ number }: Estimate) => number,
  cell: ({ number }: Estimate) => html`<b>${number || '—'}</b>`,
  as: 'id',
  sort: 'number',
}
/**
 * Used twice because the date stands before the status on the owner's page and after it on the
 * operator's.
 */
const valid = {
  text: ({ valid_until }: Estimate) => fmtDate(valid_until),
  as: 'date ac-third ac-off',
  sort: 'valid_until',
}

/** The estimates of the business that the page shows; on the operator's page those of all. */
export const estimates = table<Estimate>({
  id: 'view-estimates',
  body: 'est-list',
  called: 'estimates',
  source: listed,
  columns: [
    { head: 'Estimate', ...numbered, only: isOwner },
    { head: 'Quote', ...numbered, only: isOperator },
    {
      head: 'Client',
      // The column is declared for both pages, and on the owner's there are no names to look in.
      text: ({ owner }) => operator.names?.get(owner),
      typed: true,
      as: 'client ac-lead',
      only: isOperator,
    },
    {
      head: 'Customer',
      text: ({ customer_name }) => customer_name,
      cell: customerCell,
      as: 'long ac-lead',
      sort: 'customer_name',
    },
    { head: 'Subject', text: ({ subject }) => subject, cell: null },
    { head: 'Amount', text: priceOf, cell: amountCell, as: 'num ac-third', sort: 'amount' },
    { head: 'Valid until', ...valid, only: isOwner },
    { head: 'Status', text: (estimate) => shownStatus(estimate), cell: statusCell },
    { head: 'Valid', ...valid, only: isOperator },
    { head: '', cell: menuCell, as: 'ac-third' },
  ],
  search: 'Search estimates — number, customer, subject…',
  chips: [
    { name: 'pending', label: '🟠 Pending', states: ['sent'] },
    { name: 'accepted', label: '✓ Accepted' },
    { name: 'invoiced', label: '🧾 Invoiced' },
    { name: 'declined', label: '✕ Declined' },
    { name: 'expired', label: '⌛ Expired' },
    { name: 'draft', label: 'Draft' },
  ],
  beside: 'est-followup-all',
  empty: 'No estimates yet. Create one above.',
  respond: actions,
  // The operator gets empty counts and with them no batch button, which fits the batch's signing
  // with a single business name.
  changed: (business) => (isOperator() ? offerFollowUps({}) : showFollowUps(business)),
})
window.__estSetFilter = estimates.choose

/** What customers answer is seen at once, wherever they do. */
export function followAnswers(business: string): void {
  // Listens to changed rows of this one business; added and deleted rows don't come through here.
  const answered = { event: 'UPDATE', schema: 'public', table: 'estimates', filter: `owner=eq.${business}` } as const
  supa
    .channel(`estimates-${business}`)
    .on('postgres_changes', answered, ({ new: changed }) => estimates.renew(changed.id))
    .subscribe()
}

/**
 * The subject stands under the name, since the Subject column draws no cell of its own.
 */
function customerCell(estimate: Estimate): Markup {
  const { customer_name, subject } = estimate
  const chosen = chosenIn(estimate)
  return html`<span data-no-tr>${customer_name || '—'}</span>${subject && html`<small data-no-tr>${subject}</small>`}${chosen && html`<small><span class="pill paid">chose <span data-no-tr>${chosen}</span></span></small>`}`
}

/** Each business that the operator sees has its own currency. */
function priceOf(estimate: Estimate): string {
  // The range is worked out inside the callback, because outside it the owner's currency would not
  // apply.
  return isOperator() ? inCurrencyOf(settingsOf(estimate.owner), () => priceRange(estimate)) : priceRange(estimate)
}

/**
 * A deposit of null becomes 0 and one of 0.004 stays below the limit, so neither draws a pill.
 * Missing or empty options are shown as "1 opt".
 */
function amountCell(estimate: Estimate): Markup {
  const deposit = Number(estimate.deposit_billed)
  return html`${priceOf(estimate)} <small>(${estimate.options?.length || 1} opt)</small>${
    !isOperator() &&
    deposit > 0.005 &&
    html`<small><span class="pill plain" title="Deposit / progress already billed — subtracted when you convert to the balance invoice">${pictured(`💰 ${money(deposit)} deposited`)}</span></small>`
  }`
}

/**
 * The pill shows the derived status, not the stored one. A follow-up overwrites sent_at, so the
 * date is then that of the latest mail.
 */
function statusCell(estimate: Estimate): Markup {
  const status = shownStatus(estimate)
  const { sent_at } = estimate
  return html`<span class="pill ${styleOf(status)}">${status}</span>${sent_at && html`<small class="ac-spare">sent ${fmtDate(sent_at)}</small>`}`
}

/**
 * 'menu' has to match the name under which sheet.ts adds its handler to `actions`.
 */
function menuCell({ number }: Estimate): Markup {
  return html`<div class="acts">${actionsButton(number || 'this estimate', 'menu')}</div>`
}
