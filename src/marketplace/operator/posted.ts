/*
 * Lists the jobs that homeowners posted and lets the operator close one that is still open. Table
 * and dialog read through the same `source`: the table for its rows, `close` for the one job it is
 * about to end. Closing also touches connections and their fees, so the funnel and the list of
 * connections are loaded again afterwards.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, mailAddress, theirs } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { say } from '../../core/page'
import { dollars } from '../words'
import { connections } from './connections'
import { funnel } from './funnel'

interface Posted {
  id: string
  created_at: string
  expires_at: string | null
  title: string
  trade: string
  band: string | null
  city: string | null
  region: string | null
  country: string | null
  homeowner: string | null
  email: string | null
  interests: number
  connections: number
  /** What businesses still owe for having been chosen. */
  fees_due: number | null
  /** How it stands. */
  state: string
}

/**
 * Parts that are null or empty drop out before joining, so no stray comma is left: a city, no
 * region and a country give "city, country".
 */
const placeOf = ({ city, region, country }: Posted) => [city, region, country].filter(Boolean).join(', ')
/**
 * A job with a connection still counts as open. This decides on the Close button and the draft
 * look, and the chip "Open" names the same two states, so a new open state belongs in both places.
 */
const isOpen = ({ state }: Posted) => state === 'open' || state === 'connected'

const source = stored<Posted>('list_marketplace_jobs')

/** Every job that a homeowner posted. */
export const posted = table<Posted>({
  id: 'mkt-posted',
  ofRecord: true,
  body: 'mkt-posted-list',
  called: 'jobs',
  source,
  begins: 10,
  columns: [
    {
      head: 'Posted',
      text: ({ created_at }) => fmtDate(created_at),
      cell: ({ created_at, expires_at }) => html`${fmtDate(created_at)}<small>until ${fmtDate(expires_at)}</small>`,
      as: 'ac-lead date',
      sort: 'created_at',
    },
    { head: 'Job', text: ({ title }) => title, typed: true, as: 'ac-title wraps' },
    {
      head: 'Trade · size',
      // Without a band this gives just the trade, with no dot behind it.
      text: ({ trade, band }) => [trade, band].filter(Boolean).join(' · '),
      cell: ({ trade, band }) => html`${trade}<small>${band}</small>`,
    },
    { head: 'Where', text: placeOf },
    {
      head: 'Homeowner',
      text: ({ homeowner, email }) => [homeowner, email].filter(Boolean).join(' · '),
      cell: ({ homeowner, email }) => html`${theirs(homeowner) || '—'} <small>${mailAddress(email)}</small>`,
      as: 'wraps ac-off',
    },
    { head: 'Interest', text: ({ interests }) => String(interests), as: 'num ac-off' },
    { head: 'Conn.', text: ({ connections }) => String(connections), as: 'num ac-off' },
    {
      head: 'Status',
      text: ({ state }) => state,
      // `hired` looks paid, and `open` and `connected` look like a draft. For other states the
      // condition gives false and names no look.
      cell: (job) =>
        html`<span class="pill ${job.state === 'hired' ? 'paid' : isOpen(job) && 'draft'}">${job.state}</span>`,
    },
    {
      head: '',
      cell: (job) => (isOpen(job) ? html`<button type="button" class="mini" data-do="close">Close</button>` : html``),
    },
  ],
  search: 'Search jobs — title, trade, town, homeowner…',
  chips: [
    { name: 'open', label: 'Open', states: ['open', 'connected'] },
    { name: 'hired', label: 'Hired', states: ['hired'] },
  ],
  empty: 'No jobs posted yet.',
  respond: { close },
})

/**
 * Resolves to false only when the operator cancels. After a refused call it still resolves to
 * true, with the reason in `mkt-posted-msg`. The job is looked up by id first, and if no row comes
 * back `fees` is undefined.
 */
async function close(id: string): Promise<boolean> {
  // A fee may have come in, or another business been chosen, since the list was read.
  const fees = (await source('', { id })).rows[0]?.fees_due
  // The sentence about fees appears only for a sum other than 0. With 25 due it says that $25 are
  // given up; with 0, null or no row it is left out.
  const isSure = await openDialog({
    title: 'Close this job',
    note: `Pulls it from every contractor's board and marks open connections withdrawn. The homeowner keeps their link and can post again.${fees ? ` The connection fees that are still due for it, ${dollars(fees)}, are given up.` : ''}`,
    okText: 'Close job',
    danger: true,
  })
  if (!isSure) return false
  const { error } = await supa.rpc('admin_close_marketplace_job', { p_job: id, p_reason: 'closed by Wrenfold' })
  if (error) say('mkt-posted-msg', explain(error.message), 'err')
  else {
    say('mkt-posted-msg', 'Closed.', 'ok')
    void logAdmin('marketplace_job_closed', 'marketplace_job', id)
    // The page must not go on showing fees as due, or connections as open, that ended with the
    // job.
    for (const part of [funnel, connections]) void part.load()
  }
  return true
}
