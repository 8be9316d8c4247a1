/*
 * Shows how many scans missed and how many webhook events came or failed, with a table of recent
 * cases for both. One remote call brings all of it, and draw spreads it over the tiles and the two
 * tables. A missed barcode can be handed on to the dictionary's form, which leaves this pane for
 * the warehouse one.
 */
import { supa } from '../../core/client'
import { fmtCount, fmtDate, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { beginEntry } from './dictionary'

interface Health {
  scan_miss_24h: number
  scan_miss_7d: number
  webhook_24h: number
  webhook_fail_24h: number
  recent_misses: { barcode: string; count: number; last: string | null }[]
  recent_webhook: { at: string | null; type: string | null; status: string | null; detail: string | null }[]
}

/**
 * Maps the id of a tile's element to the field it shows; draw and blank both walk it, so a new
 * tile needs just one more entry here. Keeping the names literal lets the compiler check that they
 * lead to numbers and not to one of the lists.
 */
const FIGURES = {
  'ed-miss24': 'scan_miss_24h',
  'ed-miss7': 'scan_miss_7d',
  'ed-wh24': 'webhook_24h',
  'ed-whfail': 'webhook_fail_24h',
} as const

/** Codes that nobody knows, and what the services outside reported. */
export const health = view<Health>({
  id: 'pl-health',
  ofRecord: true,
  unread: 'The errors could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('platform_error_dispatch')
    if (error) throw new Error(error.message)
    return data as unknown as Health
  },
  draw(all) {
    for (const [place, name] of Object.entries(FIGURES)) $(place)!.textContent = fmtCount(all[name])
    // The tile outlives a redraw, so the class is toggled both ways: one failure in 24 hours sets
    // it, and a later count of 0 takes it off again.
    $('ed-whfail')!
      .closest('.tile')!
      .classList.toggle('late', all.webhook_fail_24h > 0)
    // The row's data-id is the barcode itself and not a record's id, since that is what beginEntry
    // receives when the button is pressed.
    draw(
      $('ed-misses'),
      html`${all.recent_misses.map(
        ({ barcode, count, last }) => html`<tr data-id="${barcode}">
        <td class="ac-title"><code>${barcode}</code></td><td class="num" data-label="Times">${count}</td>
        <td class="date" data-label="Last seen">${fmtDate(last)}</td>
        <td><div class="acts"><button type="button" class="mini" data-do="add">+ add SKU</button></div></td></tr>`,
      )}${all.recent_misses.length === 0 && html`<tr data-nohit><td colspan="4">No scan misses recorded.</td></tr>`}`,
    )
    // An event without a time or type shows a dash, and one without a status is labelled "error".
    draw(
      $('ed-webhook'),
      html`${all.recent_webhook.map(
        ({ at, type, status, detail }) => html`<tr>
        <td class="date ac-title">${at ? `${fmtDate(at)} ${fmtTime(at)}` : '—'}</td><td data-label="Event">${type || '—'}</td>
        <td data-label="Status"><span class="pill ${isGood(status) ? 'paid' : 'overdue'}">${status || 'error'}</span></td>
        <td class="muted long" data-label="Detail">${detail}</td></tr>`,
      )}${all.recent_webhook.length === 0 && html`<tr data-nohit><td colspan="4">No webhook events yet — activates after you redeploy the stripe-webhook function.</td></tr>`}`,
    )
  },
  blank() {
    for (const place of Object.keys(FIGURES)) $(place)!.textContent = '—'
  },
  respond: { add: beginEntry },
})

/**
 * Looks for the words anywhere in the status and in either case: "200 OK" counts as good, "failed"
 * doesn't. Null is read as an empty text, which matches nothing and so gets the overdue pill.
 */
const isGood = (status: string | null) => /received|ok|200|success/i.test(status ?? '')
