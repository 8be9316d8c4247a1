/*
 * Draws the homeowners who chose this business, as a list or as one connection with its events,
 * talk and contact details, and carries out what the business does with one. The board hands in
 * connections it has read and places the markup that comes back; no state is kept here. Whether a
 * connection is unlocked decides if name and contact details show, and the outcome and the job's
 * status decide which buttons do. The buttons carry a data-do that names the board's handler,
 * which calls openAsJob or setOutcome.
 */
import { supa } from '../../core/client'
import { firstOf } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { callAddress } from '../../core/web-address'
import { run } from '../../shell/areas'
import { type Band, dollars } from '../words'
import {
  bandOf,
  type Connection,
  connectionPills,
  dayOf,
  dotted,
  issuesOf,
  placeOf,
  repeatBadge,
  responsesOf,
  timingOf,
} from './records'
import { boardLink, connectionLink, jobLink } from './route'
import { thread } from './thread'

/**
 * An unlocked connection without a name reads “Homeowner”, while a locked one says that the
 * contact is locked, so the two can be told apart.
 */
export function connectionRows(all: Connection[], bands: Band[]): Markup {
  if (!all.length) return html`<p class="note">No homeowner has chosen you yet.</p>`
  return html`<ul class="postings">${all.map(
    (one) => html`<li><a href="${connectionLink(one.id)}">
      <p><b data-no-tr>${one.unlocked ? one.homeowner_name || 'Homeowner' : 'Homeowner (contact locked)'}</b> <span class="end">${repeatBadge(one)} ${connectionPills(one)}</span></p>
      <p class="muted">${dotted([one.title, one.trade_label, bandOf(one, bands), placeOf(one), `connected ${dayOf(one.created_at)}`, responsesOf(one)])}</p></a></li>`,
  )}</ul>`
}

/**
 * Shown when the address names an id that isn't among the connections read. If they were read for
 * another address, the board loads again, and this may give way to the connection.
 */
export const noSuchConnection = html`<a class="cat-back" href="${boardLink}"><i data-ic=back></i>Back</a>
  <p class="note">That connection is not yours, or it no longer exists.</p>`

/** What happened between a business and a homeowner, and what they say to each other. */
export function connectionPage(one: Connection, bands: Band[]): Markup {
  // The board finds the connection of a draft by the nearest data-id above the field, so the
  // thread has to stay inside an element that carries it.
  return html`<article class="posting" data-id="${one.id}">
    <a class="cat-back" href="${boardLink}"><i data-ic=back></i>Your connections</a>
    <div class="split">
      <div><h2 data-no-tr>${(one.unlocked && one.homeowner_name) || 'Homeowner'}</h2>
        <ul class="events">${eventsOf(one).map(([text, at]) => html`<li>${text}${at && html`<small>${dayOf(at)}</small>`}</li>`)}</ul>
        ${thread(one.id)}</div>
      <div>${contact(one)}${about(one, bands)}</div>
    </div>
  </article>`
}

/**
 * The keys are the values that the outcome buttons send. A new button needs its sentence here too.
 */
const SAID = {
  '': '',
  quoted: 'You marked this: quoted.',
  hired: 'You marked this: hired. Well done.',
  lost: 'You marked this: not hired.',
}

/**
 * Pairs of a text and, where known, its time. The second event has three cases: shared, locked
 * while the fee is due, or closed before anything was shared. The outcome comes last and without a
 * time, so a hired connection has three events and one without an outcome has two.
 */
function eventsOf(one: Connection): [string, string?][] {
  const fee = dollars(one.fee_amount)
  const events: [string, string?][] = [
    ['The homeowner chose you for this job.', one.created_at],
    [
      one.unlocked
        ? `Their contact details were shared with you. Connection fee ${fee} · ${one.fee_status}.`
        : one.fee_status === 'due'
          ? `Their contact details are locked until the connection fee (${fee}) is settled.`
          : 'The job was closed before their contact details were shared. You owe nothing for it.',
      one.created_at,
    ],
  ]
  return one.outcome ? [...events, [SAID[one.outcome]]] : events
}

/**
 * Follows the same cases as the second event, so both must change together. Phone, email and
 * address are left out when missing, and a missing name becomes a dash. The postal code shows only
 * beside an address.
 */
function contact(one: Connection): Markup {
  const { unlocked, homeowner_name: name, homeowner_phone: phone, homeowner_email: email, address, postal } = one
  const locked = `Locked until the connection fee (${dollars(one.fee_amount)}) is settled. You can still message the homeowner below.`
  return html`<section><h3>Contact details</h3>${
    unlocked
      ? html`<p class="reach" data-no-tr><b>${name || '—'}</b>
        ${phone && html`<a href="${callAddress(phone)}">${phone}</a>`}
        ${email && html`<a href="mailto:${email}">${email}</a>`}
        ${address && html`<span class="muted">${[address, postal].filter(Boolean).join(', ')}</span>`}</p>`
      : html`<p class="note">${one.fee_status === 'due' ? locked : 'They were never shared.'}</p>`
  }</section>`
}

/**
 * Used in two places of which at most one applies: the first wants the outcome to be hired, the
 * second wants it to be anything else.
 */
const asJob = html`<button type="button" class="btn" data-do="job">Open as job</button>`

/**
 * A job that one homeowner connection came from can still be open to outcomes, so “connected”
 * counts as well.
 */
const isOpen = ({ job_status }: Connection) => job_status === 'open' || job_status === 'connected'

/**
 * On an open, unlocked job that isn't in the books, an outcome of “quoted” shows “Open as job” and
 * the three outcome buttons. “hired” leaves “Open as job” alone, and that goes too once opened_as
 * is set. On a closed job only a hired, unlocked connection can still be opened. The link to the
 * job needs on_board besides an open status.
 */
function about(one: Connection, bands: Band[]): Markup {
  const issues = issuesOf(one)
  return html`<section><h3 data-no-tr>${one.title}</h3>
    <p>${repeatBadge(one)} ${connectionPills(one)}</p>
    <p class="muted">${responsesOf(one)} to this job</p>
    ${issues && html`<p><b>What is wrong:</b> ${issues}</p>`}
    <p class="muted">${dotted([one.trade_label, bandOf(one, bands), timingOf(one), one.preferred_date])}</p>
    <p class="muted">${dotted([placeOf(one), `connected ${dayOf(one.created_at)}`])}</p>
    ${isOpen(one) ? one.on_board && html`<p><a href="${jobLink(one.job_id)}">Job details →</a></p>` : html`<p class="muted">Job is ${one.job_status}</p>`}
    ${one.details && html`<p class="said muted">${firstOf(one.details, 400)}</p>`}
    ${one.opened_as && html`<p class="note">Opened as the job “${one.opened_as}”.</p>`}
    ${one.outcome === 'hired' && one.unlocked && !one.opened_as && html`<p>${asJob}</p>`}
    ${
      isOpen(one) &&
      one.outcome !== 'hired' &&
      html`<div class="acts">
        ${one.unlocked && !one.opened_as && asJob}
        <button type="button" class="mini" data-do="outcome" data-value="quoted">Quoted</button>
        <button type="button" class="mini" data-do="outcome" data-value="hired">Hired me</button>
        <button type="button" class="mini" data-do="outcome" data-value="lost">Lost</button></div>`
    }</section>`
}

/** Makes the business's own job of it. */
export async function openAsJob(one: Connection, me: string): Promise<boolean> {
  // Name and email go along without a look at unlocked; that holds because the button is drawn
  // only for unlocked connections. Keep that condition wherever the button is offered. Empty
  // address parts are dropped, so no stray commas appear, and the customer falls back from name to
  // email to an empty text.
  const { id, title, address, city, region, postal, details, homeowner_name: name, homeowner_email: email } = one
  const job = await run(
    'openLeadAsJob',
    {
      source: 'marketplace',
      id,
      name: title,
      address: [address, city, region, postal].filter(Boolean).join(', '),
      text: details ?? '',
      trade_key: null,
      service_id: null,
      customer: name || email || '',
    },
    { me },
  )
  return Boolean(job)
}

/**
 * The outcome comes straight from the button's data-value. A refused call comes back as an error
 * in the answer, so it is thrown here; without that, the caller would be told true.
 */
export async function setOutcome(id: string, outcome: string): Promise<boolean> {
  const { error } = await supa.rpc('marketplace_set_outcome', { p_connection: id, p_outcome: outcome, p_note: null })
  if (error) throw new Error(error.message)
  return true
}
