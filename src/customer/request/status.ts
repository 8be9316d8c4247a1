/*
 * Shows whoever has a tracking link the present standing of that request. The token under `s`
 * fetches one record, which is drawn once, so a later change appears only when the page is opened
 * again. Details that are missing from the record leave out their part of the page.
 */
import { fmtMoment } from '../../core/format'
import { draw, html } from '../../core/html'
import { footer } from '../company'
import { content, openLink } from '../link'

interface Standing {
  stage?: string | null
  business_name?: string | null
  title?: string | null
  location?: string | null
  completed_at?: string | null
  photo_after?: string | null
}

const LOST = "We couldn't find that request. Please check your link."

/**
 * The lookup is exact. A missing stage, or one that is not listed here, is shown as "Received" by
 * openStatus.
 */
const STAGES = new Map([
  ['Completed', html`<span class="pill plain paid">✓ Completed</span>`],
  ['In progress', html`<span class="pill plain unpaid">● In progress</span>`],
])

/** How far a request is, for whoever sent it. */
export async function openStatus(): Promise<void> {
  // An unusable link and an unknown request get the same text. The last argument names the query
  // value, which must stay the one that the thank-you page of a new request writes.
  const opened = await openLink<Standing>(
    { invalid: LOST, notFound: LOST },
    (client, req) => client.rpc('service_request_status', { req }),
    's',
  )
  if (!opened) return
  const { stage, business_name, title, location, completed_at, photo_after } = opened.found
  // The heading gets `data-no-tr` only when it is the customer's own title; the fallback "Service
  // request" goes without it.
  draw(
    content,
    html`<section class="panel sender"><b data-no-tr>${business_name}</b><p>Service request status</p></section>
      <section class="panel standing">
        <h1${title && html` data-no-tr`}>${title || 'Service request'}</h1>
        ${location && html`<p class="muted"><i data-ic=location></i> <span data-no-tr>${location}</span></p>`}
        <p>${STAGES.get(stage ?? '') ?? html`<span class="pill plain sent">Received</span>`}</p>
        ${completed_at && html`<p>Completed ${fmtMoment(completed_at)}</p>`}
        ${photo_after && html`<figure><figcaption>Completed work</figcaption><img src="${photo_after}" alt="Completed work"></figure>`}
      </section>
      ${footer}`,
  )
}
