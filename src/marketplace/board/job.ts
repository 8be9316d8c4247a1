/*
 * Draws one posted job in full and lets the business show or withdraw its interest. The page is
 * built from the job that the board has read: facts, counts of what others did, and the business's
 * own reply, where my_status decides the wording and the button. The two actions write to the
 * backend and answer with a boolean. They don't touch the job they were given, so the page shows a
 * change only when it is drawn from newly read data.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { rightNow } from '../../core/right-time'
import { webAddress } from '../../core/web-address'
import { type Band, counted, dollars } from '../words'
import { bandOf, dayOf, dotted, issuesOf, type Job, timingOf } from './records'
import { boardLink } from './route'

/** All that a homeowner told about a job, how many others want it, and the way to raise one's hand. */
export function jobPage(job: Job, bands: Band[], accepted: boolean): Markup {
  // Photos whose address webAddress turns down are dropped before counting, so heading and
  // numbering fit what is shown: of three with one dropped, “2 photos”, numbered 1 and 2.
  const photos = (job.photos ?? []).map((photo) => webAddress(photo)).filter(Boolean)
  return html`<article class="posting" data-id="${job.id}">
    ${wayBack}
    <h3 data-no-tr>${job.title}</h3>
    <p class="muted">${dotted([job.trade_label, job.service_label, job.city])}</p>
    ${activity(job)}
    <div class="acts">${actions(job, accepted)}</div>
    ${job.details && html`<h4>What the homeowner wrote</h4><p class="said">${job.details}</p>`}
    ${
      photos.length > 0 &&
      html`<h4>${counted(photos.length, 'photo')}</h4><p class="shots">${photos.map((photo, at) => html`<a href="${photo}" target="_blank" rel="noopener"><img src="${photo}" alt="Photo ${at + 1}" width="160" height="120" loading="lazy"></a>`)}</p>`
    }
    <h4>The job</h4>
    <dl class="facts">${factsOf(job, bands).map(([label, value]) => value && html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>
    <p class="note">The homeowner's name and contact details stay hidden until they choose you. Wrenfold does not price the work.</p>
  </article>`
}

/**
 * Must stand above noSuchJob, which uses it as soon as the module loads.
 */
const wayBack = html`<a class="cat-back" href="${boardLink}"><i data-ic=back></i>All open jobs</a>`

/**
 * Shown once a lookup of this very id found nothing. The answer doesn't tell a closed job from an
 * unmatched one, so the text names both.
 */
export const noSuchJob = html`${wayBack}<p class="note">That job is no longer open, or it is not matched to your trades and area.</p>`

/**
 * jobPage leaves out a row, label included, when its value is empty. Rows that should stay bring a
 * text for the negative case, such as “not verified” or “no”. The count of posted jobs includes
 * this one, so 1 still means a first job and 3 reads “yes — 3 jobs posted”. The account's date is
 * cut to year and month.
 */
function factsOf(job: Job, bands: Band[]): [string, string | null | false | undefined][] {
  const { homeowner_account: verified, homeowner_since: since, homeowner_jobs: posted } = job
  return [
    ['What is needed', job.service_label || job.title],
    ['The thing itself', job.fixture],
    ['What is wrong', issuesOf(job)],
    ['Trade', job.trade_label],
    ['Size of job', bandOf(job, bands)],
    ['When', timingOf(job)],
    ['Preferred date', job.preferred_date],
    ['Where', [job.city, job.region, job.country].filter(Boolean).join(', ')],
    ['Posted', dayOf(job.created_at)],
    ['Open until', dayOf(job.expires_at)],
    ['Homeowner account', verified ? `verified${since ? ` since ${since.slice(0, 7)}` : ''}` : 'not verified'],
    ['Phone on file', job.homeowner_has_phone ? 'yes' : 'no'],
    ['Repeat customer', posted > 1 ? `yes — ${posted} jobs posted on Wrenfold` : 'no — first job here'],
    ['If the homeowner chooses you', `${dollars(job.fee_if_chosen)} — win or lose`],
  ]
}

/**
 * A missing count of businesses shown or of openings becomes a dash, which says unknown, while
 * missing interest counts as 0.
 */
function activity(job: Job): Markup {
  const { matched_count: shown, opened_by, interest_count, estimates_count: priced, shortlisted_count: chosen } = job
  const replied = interest_count ?? 0
  // Part of a day counts as a whole one: 36 hours left give 1.5, shown as 2. A time already past
  // gives 0 and not a negative number.
  const left =
    job.expires_at && Math.max(0, Math.ceil((Date.parse(job.expires_at) - rightNow().getTime()) / 86_400_000))
  // With 12 shown and 3 replied the hint is “3 of 12 have replied”. Without a number shown there
  // is nothing to compare with, and it stays empty.
  const cells: [number | string, string, string][] = [
    [shown ?? '—', 'shown to', 'businesses matched'],
    [opened_by ?? '—', 'opened it', 'read this page'],
    [replied, 'showed interest', shown ? (replied ? `${replied} of ${shown} have replied` : 'nobody else yet') : ''],
    [priced, 'gave an estimate', priced > 0 ? 'you are up against real numbers' : 'nobody has priced it'],
    [chosen, 'got the contact', chosen > 0 ? 'already talking' : 'not yet'],
  ]
  // The cast holds because left is a number whenever expires_at is set, which is the condition
  // here.
  if (job.expires_at) cells.push([left as number, 'days left', 'then it expires'])
  return html`<section class="bid" aria-label="Activity on this bid"><h4>Activity on this bid</h4>
    <ul>${cells.map(([number, label, hint]) => html`<li><b>${number}</b><span>${label}</span><small>${hint}</small></li>`)}</ul>
    <p>${ownReply(job)} · if chosen you pay <b>${dollars(job.fee_if_chosen)}</b>, win or lose</p></section>`
}

/**
 * Compares with null, because an estimate of 0 is still an estimate. A low one without a high one
 * ends in a plus.
 */
function ownReply({ my_status, my_quote_low: low, my_quote_high: high }: Job): Markup | string {
  if (!my_status) return 'You have not replied to this one.'
  const estimate =
    low === null && high === null
      ? 'no estimate given'
      : `your estimate ${dollars(low)}${high === null ? '+' : ` – ${dollars(high)}`}`
  return html`You: <b>${my_status === 'shortlisted' ? 'chosen' : 'interested'}</b> · ${estimate}`
}

/**
 * Acceptance of the terms matters only before a reply: a business that has shown interest can
 * withdraw it either way. The disabled button says what is needed.
 */
function actions({ my_status }: Job, accepted: boolean): Markup {
  if (my_status === 'interested')
    return html`<button type="button" class="mini" data-do="withdraw">Withdraw interest</button>`
  if (my_status) return html`<span class="pill paid line">The homeowner chose you — see Your connections below</span>`
  return accepted
    ? html`<button type="button" class="btn" data-do="interest">Show interest</button>`
    : html`<button type="button" class="btn" disabled>Show interest (accept the terms first)</button>`
}

/** Answers whether the business has raised its hand. */
export async function showInterest({ id, fee_if_chosen }: Job): Promise<boolean> {
  // Shared by both estimate fields, so neither takes less than 0.
  const amount = { type: 'number', min: 0 }
  const entered = await openDialog({
    title: 'Show interest',
    note: `Free. The homeowner sees your business name, trade, area and this note — not your contact details — and decides whether to connect. If they choose you, you get their details and pay the published connection fee (${dollars(fee_if_chosen)}), win or lose.`,
    fields: [
      { name: 'low', label: 'Rough estimate, from ($) — optional', ...amount },
      { name: 'high', label: 'to ($)', ...amount },
      { name: 'message', label: 'A short note to the homeowner (optional)', type: 'textarea' },
    ],
    okText: 'Show interest',
    // Answers with the failure in words, or with nothing when the interest was stored. A note of
    // mere spaces is sent as null. The estimates go through numberIn because Number('') is 0.
    async save({ low, high, message }) {
      const { error } = await supa.rpc('marketplace_show_interest', {
        p_job: id,
        p_message: message.trim() || null,
        p_quote_low: numberIn(low),
        p_quote_high: numberIn(high),
      })
      return error && explain(error.message)
    },
  })
  // null means that the dialog ended without an entry, so a business that changed its mind isn't
  // reported as interested.
  return entered !== null
}

/** No estimate is none, and not one of $0. */
const numberIn = (text: string) => (text.trim() ? Number(text) : null)

/**
 * There is no dialog here to show a failure in, so it is thrown to the caller, unlike in
 * showInterest.
 */
export async function withdrawInterest(id: string): Promise<boolean> {
  const { error } = await supa.rpc('marketplace_withdraw_interest', { p_job: id })
  if (error) throw new Error(error.message)
  return true
}
