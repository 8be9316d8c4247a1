/*
 * Mails the owner's board for each Monday in wf.owner_digests that has no sent_at yet. writeDigest
 * adds the latest Monday, reads the oldest unsent one along with the current figures, builds the
 * letter from figures and board, and files it for each inbox. A mail that goes out late therefore
 * shows the numbers of the day it is written, not those of its Monday.
 */
import { html, type Markup } from '../src/core/html'
import { type Aim, isCounted, STAGES, STEPS, type Target } from '../src/operator/cohort/stages'
import type { Context } from './context'
import { letter } from './providers/letter'
import { letterheadOf } from './providers/letterhead'
import type { Work } from './scheduled-work'

/**
 * due_at stays the database's own text, so that it compares equal when it goes back as $1; a
 * JavaScript Date would cut it to milliseconds.
 */
interface Due {
  due_at: string
  inboxes: string[]
  aim: Aim
  targets: Target[]
}

/** Mails the owner of the platform how its first ten contractors are doing. */
export const ownerDigest: Work = {
  name: 'owner_digest',
  schedule: '0 6 * * 1',
  every: 10_000,
  run: writeDigest,
}

/** A Monday on which nobody ran the server is made up for. Each is marked in the step that files its mails, so it goes out once. */
export async function writeDigest(context: Context): Promise<boolean> {
  const { database } = context
  await database.query('insert into wf.owner_digests values (wf.latest_monday()) on conflict do nothing')
  const { rows } = await database.query<Due>(
    `select due_at::text, wf.owner_inboxes() as inboxes, wf.production_target() as aim, wf.cohort() as targets
     from wf.owner_digests where sent_at is null order by due_at limit 1`,
  )
  const due = rows[0]
  if (!due) return false
  const head = await letterheadOf(context)
  const body = letter(head, {
    text: [
      `Contractors who pay and have stayed for 90 days: ${due.aim.retained_90} / ${due.aim.target}.`,
      figures(due.aim),
      board(due.targets),
    ],
    button: { label: 'Open the board', address: `${context.origin}/app/boss.html#view-cohort` },
    note: 'This comes every Monday at 06:00 Pacific.',
  })
  // Two runs may have read the same row. The second waits for the first one's update, finds
  // sent_at set and gets an empty taken, which joined with the inboxes gives no mail.
  await database.query(
    `with taken as (update wf.owner_digests set sent_at = now() where due_at = $1 and sent_at is null returning due_at)
     insert into local.outbox (kind, recipient, subject, body, sent_as, state, due_at)
     select 'mail', inbox, $3, $4, $5, 'waiting', now() from taken, unnest($2::text[]) inbox`,
    [due.due_at, due.inboxes, `The first ten: ${due.aim.retained_90} / ${due.aim.target}`, body, head.name],
  )
  return true
}

const figures = ({ funnel }: Aim): Markup =>
  html`<table>${STEPS.map(([label, step]) => html`<tr><th>${label}</th><td>${funnel[step]}</td></tr>`)}</table>`

function board(targets: Target[]): Markup {
  if (!targets.length) return html`<p>No names yet. Add the first contractor.</p>`
  const rows = targets.map((target) => {
    // Takes the last stage in the order of STAGES that the target has reached, even if an earlier
    // one was skipped.
    const stage = STAGES.findLast(({ reached }) => reached(target))?.label ?? 'Not contacted yet'
    return html`<tr><td><b>${target.name}</b>${target.business && html`<br>${target.business}`}</td>
      <td>${isCounted(target) ? stage : target.excluded ? 'Excluded' : 'Lost'}</td></tr>`
  })
  return html`<h2>Targets</h2><table>${rows}</table>`
}
