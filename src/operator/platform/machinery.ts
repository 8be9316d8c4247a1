/*
 * Renders the health section of the operator's home: how fresh the webhooks are, whether push has
 * a key, and how the cron jobs ran. It reads no data itself but turns what it is given into
 * markup. Ages are measured against the timestamp that came with the figures, so a wrong clock in
 * the browser doesn't distort them. Schedules are put into words where their form is known, with
 * the original kept as a tooltip.
 */
import { html, type Markup } from '../../core/html'

export interface Webhook {
  source: string | null
  last_at: string | null
  /** How many came in the last seven days. */
  n7: number
}

export interface Work {
  jobname: string
  schedule: string
  active: boolean
  last_start: string | null
  last_status: string | null
  last_msg: string | null
}

const DAY = 86_400_000

/** Whether everything that nobody sees runs. */
export function machinery(as_of: string, webhooks: Webhook[], work: Work[] | null): Markup {
  const now = Date.parse(as_of)
  // Tells that a public key is configured, not that a push has ever arrived.
  const isPushing = Boolean(window.WRENFOLD_CONFIG?.VAPID_PUBLIC_KEY)
  return html`<section>
    <header><h2>Health</h2></header>
    <p class="pills">${
      webhooks.length === 0
        ? html`<span class="pill draft">no webhook events yet</span>`
        : webhooks.map(({ source, last_at, n7 }) => {
            const isStale = !last_at || now - Date.parse(last_at) > 14 * DAY
            return html`<span class="pill ${isStale ? 'draft' : 'paid'}" title="${last_at}">${source || 'webhook'} · last ${ago(last_at, now)} · ${n7} in 7 d</span>`
          })
    } <span class="pill ${isPushing ? 'paid' : 'unpaid'}">${isPushing ? 'push configured' : 'push NOT configured'}</span></p>
    ${
      work?.length
        ? html`<table class="ac"><thead><tr><th>Cron job</th><th>Schedule</th><th>Last run</th><th>Status</th></tr></thead>
          <tbody>${work.map((job) => workRow(job, now))}</tbody></table>`
        : html`<p class="note">${work ? 'No pg_cron jobs visible (pg_cron not enabled).' : 'The scheduled work could not be read.'}</p>`
    }
  </section>`
}

function workRow({ jobname, schedule, active, last_start, last_status, last_msg }: Work, now: number): Markup {
  // A missing status isn't a failure, but any text other than "succeeded" is.
  const isFailing = Boolean(last_status) && last_status !== 'succeeded'
  const isFrequent = /\*\/\d|^\d+ \*|\* \* \*/.test(schedule)
  // Without a start, the empty text parses to NaN and the comparison is false; such a job shows
  // "never" below instead. Where a job is both failing and stale, failing wins.
  const isStale = isFrequent && now - Date.parse(last_start ?? '') > 2 * DAY
  return html`<tr>
    <td class="ac-title"><b>${jobname}</b>${!active && html` <span class="pill draft">inactive</span>`}</td>
    <td data-label="Schedule"><code title="${schedule}">${rhythmOf(schedule)}</code></td>
    <td data-label="Last run" title="${last_start}">${ago(last_start, now)}</td>
    <td data-label="Status">${
      last_start
        ? html`<span class="pill ${isFailing ? 'unpaid' : isStale ? 'overdue' : 'paid'}">${last_status || '—'}</span>${isFailing && html`<small>${last_msg}</small>`}`
        : html`<span class="pill draft">never</span>`
    }</td></tr>`
}

const WEEKDAYS = ['Sundays', 'Mondays', 'Tuesdays', 'Wednesdays', 'Thursdays', 'Fridays', 'Saturdays']

/** What schedulers write as "0 6 * * 1" in words: "Mondays 6:00". What isn't known stays as it is written. */
export function rhythmOf(schedule: string): string {
  if (schedule === '* * * * *') return 'every minute'
  // When the pattern doesn't match, exec gives null, and the empty array keeps the destructuring
  // from throwing.
  const [, minutes] = /^\*\/(\d+) \* \* \* \*$/.exec(schedule) ?? []
  if (minutes) return `every ${minutes} minutes`
  // Takes one fixed minute and hour, any day of the month and any month. "30 6 * * *" becomes
  // "daily 6:30" and "5 6 * * 1" becomes "Mondays 6:05"; a range or a weekday of 7 isn't matched
  // and stays as written.
  const [, minute, hour, weekday] = /^(\d+) (\d+) \* \* (\*|[0-6])$/.exec(schedule) ?? []
  // The minute is still text here, so "0" is truthy and a full hour isn't mistaken for no match.
  return minute
    ? `${weekday === '*' ? 'daily' : WEEKDAYS[Number(weekday)]} ${hour}:${minute.padStart(2, '0')}`
    : schedule
}

/** How long ago something was, as short as a pill is. */
function ago(instant: string | null, now: number): string {
  // Hours are rounded from the rounded minutes: 90 minutes give "2 h ago". From 48 hours on it
  // counts days, so 47.5 hours round to 48 and read "2 d ago". An instant ahead of now gives a
  // negative number and thus "just now".
  if (!instant) return 'never'
  const minutes = Math.round((now - Date.parse(instant)) / 60_000)
  const hours = Math.round(minutes / 60)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  return hours < 48 ? `${hours} h ago` : `${Math.round(hours / 24)} d ago`
}
