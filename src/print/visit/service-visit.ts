/*
 * Builds the record of one recurring-service visit, for paper or for a mail. The argument to of
 * serviceVisit decides between the two: given an address, the body takes that reader's language, a
 * plain heading and no signature lines; without one it gets the letterhead and a place to sign.
 * Printing uses the finished body, while the mail takes its HTML and adds a closing line.
 */
import { type Place, workDate, workTime } from '../../business/calendar'
import { languageOf } from '../../business/messages'
import { dayOfVisit } from '../../business/visits/planned'
import { mapLink } from '../../core/device/position'
import { fmtDate, money, writeFor } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { letterhead } from '../letterhead'
import { languageForOthers, PHOTOS_OF_MAILS, printForOthers } from '../record'
import { factTable, recordHead, type SeenOf, signatureLines, stateText, written } from '../record-parts'
import { photosOf } from './photos'
import { timeBetween } from './time'

type Visit = SeenOf<'service_visits'>
type Schedule = SeenOf<'service_schedules'> | null

/**
 * The text of a step and whether it was done, as the checklist stores them.
 */
type Step = { t: string; d?: boolean }

export async function printServiceVisit(visit: Visit, schedule?: Schedule): Promise<void> {
  const { title, body } = await serviceVisit(visit, schedule)
  await printForOthers(title, () => body)
}

/** What a customer, or the family, gets of one visit of a recurring service. */
export async function serviceVisit(visit: Visit, schedule?: Schedule, { to = '' } = {}) {
  const photosFor = to ? PHOTOS_OF_MAILS : undefined
  // Photos from before and after are fetched apart, so that the heading further down can tell
  // which of them were to be had.
  const [{ name: biz, header, settings }, before, after, language] = await Promise.all([
    letterhead(visit.employer || schedule?.employer),
    photosOf([[visit.photo_before, 'Before']], photosFor),
    photosOf([[visit.photo, 'After']], photosFor),
    to ? languageOf(to) : languageForOthers(),
  ])
  const facts = writeFor(language, () => factsOf(visit, schedule, settings))
  // Anything stored that isn't a list counts as no steps, and the checklist is then left out.
  const steps: Step[] = Array.isArray(visit.checklist) ? visit.checklist : []
  const done = steps.filter(({ d }) => d).length
  const checklist =
    steps.length > 0 &&
    html`<h2>Checklist <span class="muted">(${done}/${steps.length} completed)</span></h2>
      <table><tbody>${steps.map(({ t, d }) => html`<tr><td>${d ? '✅' : '⬜'} ${t}</td></tr>`)}</tbody></table>`
  const shown = [...before, ...after]
  // Goes by the photos that were found, not by the references on the visit. If the one from before
  // can't be had, the heading is 'Completed photo'.
  const heading = before.length ? (after.length ? 'Before → after' : 'Before') : 'Completed photo'
  // A mail comes on the business's paper already.
  const head = () => recordHead(header, 'Service visit record')
  const body = html`${to ? html`<h2>Service visit record</h2>` : writeFor(language, head)}${facts}${checklist}
    ${shown.length > 0 && html`<h2>${heading}</h2><div>${shown}</div>`}${!to && signatureLines('Customer signature', biz)}`
  const day = writeFor(language, () => fmtDate(dayOfVisit(visit)))
  // The body is returned twice: as text in html for the mail, and as markup for printing.
  return { title: `${biz} — Service visit ${day}`, html: body.text, body, biz }
}

function factsOf(visit: Visit, schedule: Schedule | undefined, place: Place): Markup {
  const { started_at: start, completed_at: end, price, lat, lng } = visit
  // An end that isn't known is dropped before joining, so a visit under way shows its starting
  // time alone. With both ends the two times are joined by a dash and the length of stay follows.
  const onSite = [[start, end].flatMap((at) => (at ? workTime(at, place) : [])).join(' – '), timeBetween(start, end)]
  // The date is the visit's own day, or else the day on which it was completed. A price of 0 is
  // printed, as just a missing one is left out; the location needs both coordinates.
  return factTable([
    ['Service', html`<b data-no-tr>${schedule?.title || 'Service visit'}</b>`],
    ['Customer', schedule?.customer_name],
    ['Address', schedule?.address],
    ['Date', dayOfVisit(visit) ? fmtDate(dayOfVisit(visit)) : workDate(end, place)],
    ['Status', stateText(visit.status, new Map([['done', '✅ Completed']]))],
    ['On site', start && onSite.filter(Boolean).join(' · ')],
    ['Price', price != null && money(price)],
    ['Location proof', lat != null && lng != null && mapLink(lat, lng)],
    ['Work done', written(visit.notes)],
  ])
}

/** The same as a mail to an address, which its caller sends. */
export async function serviceVisitMail(visit: Visit, schedule: Schedule | undefined, to: string) {
  const { html: record, biz } = await serviceVisit(visit, schedule, { to })
  // Given back as a function, so the date in it is written when the caller calls it. Without a day
  // for the visit the time of completion is used.
  const subject = () =>
    `Your service visit — ${schedule?.title || 'visit'} on ${fmtDate(dayOfVisit(visit) || visit.completed_at)}`
  const end = html`<p class="muted">Sent by ${biz} via Wrenfold Book. Reply to this email to reach us.</p>`
  return { subject, html: `${record}${end}` }
}
