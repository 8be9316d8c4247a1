/*
 * Draws the board of contractors: tiles that count how many reached a stage, and a table row per
 * contractor with dates, account, jobs and payments. `startCohort` fills the tiles with dashes,
 * opens the production figures at once and leaves the board to `lazyView`. The board reads its
 * targets in one call, and buttons in the rows lead to `invite`, `enter` or `stamp`. A failed read
 * leaves its reason in `failure`, from which the blank state takes its text.
 */
import { logAdmin } from '../../business/audit'
import { moneyIn } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { actionsButton, chooseAction } from '../../core/sheet'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { production, tile } from './production'
import { activeAfter30, isCounted, retainedAfter90, STAGES, STEPS, type Target } from './stages'
import { enter, invite, save } from './target'

/**
 * Shared between `read`, which sets it, and `blank`, which is given no error of its own.
 */
let failure = ''

const board = view<Target[]>({
  id: 'view-cohort',
  ofRecord: true,
  unread: 'The board could not be loaded.',
  async read() {
    // Reading the board again refreshes the production figures too, but not before they have
    // arrived once, since `startCohort` has already asked for them. It isn't awaited, so the board
    // doesn't wait.
    if (production.data) void production.load()
    const { data, error } = await supa.rpc('admin_cohort_board')
    failure = explain(error?.message ?? '')
    // Throwing tells the view that the read failed; the database client itself hands the error
    // back as a value.
    if (error) throw new Error(failure)
    return (data as unknown as { targets: Target[] }).targets
  },
  draw(targets) {
    // Excluded or lost contractors stay in the table but out of the tiles. With 9 targets of which
    // 1 is lost, the tile reads "8 / 10" with "1 excluded or lost" below; with none left out,
    // `others` is 0 and `tile` drops the line.
    const counted = targets.filter(isCounted)
    const others = targets.length - counted.length
    const stages = STAGES.map(({ label, reached }) => tile(label, counted.filter(reached).length))
    draw(
      $('cb-tiles'),
      html`${tile('Targets', `${counted.length} / 10`, others && `${others} excluded or lost`)}${stages}`,
    )
    draw($('cb-rows'), targets.length ? html`${targets.map(row)}` : note('No names yet. Add the first contractor.'))
  },
  blank: () => draw($('cb-rows'), note(`Couldn't load: ${failure}`)),
  wire() {
    $('cb-add')!.addEventListener('click', async () => {
      // Nothing is read again unless the dialog reports an entry.
      if (await enter()) await board.load()
    })
  },
  respond: {
    // The keys here must match the `data-do` names in the rows; `typed` writes `contacted_at` and
    // `demo_at` into its buttons.
    actions: (id, targets) => offerMore(find(targets, id)),
    contacted_at: (id) => stamp(id, 'contacted_at'),
    demo_at: (id) => stamp(id, 'demo_at'),
    digest: send,
  },
})

/** The first ten contractors, from a name on a list to one who stays. */
export function startCohort(): void {
  // Dashes hold the places of the figures, so an unread count isn't mistaken for zero.
  const unread = (labels: string[]) => html`${labels.map((label) => tile(label, '—'))}`
  draw($('cb-tiles'), unread(['Targets', ...STAGES.map(({ label }) => label)]))
  draw($('pt-funnel'), unread(STEPS.map(([label]) => label)))
  // The menu says how many there are, whichever view opens first.
  void production.open('')
  lazyView('cb-rows', () => board.open(''))
}

const find = (targets: Target[], id: string) => targets.find((target) => target.id === id)!

function offerMore(target: Target): Promise<unknown> {
  return chooseAction(target.name, [
    { label: '💬 Invite text', run: () => invite(target) },
    // Also after "Cancel" it is read again: another page may have been faster.
    { label: '✏️ Edit', run: () => enter(target).then(() => true) },
  ])
}

/**
 * Enters today's date for a stage. It answers true even when saving fails, because the row may be
 * out of date and needs reading again; the error stays in the message line.
 */
async function stamp(id: string, stage: 'contacted_at' | 'demo_at'): Promise<boolean> {
  say('cb-msg')
  // `known` says what this page believed was stored. The button is drawn where there is no date,
  // so that is the empty text, and a date entered elsewhere meanwhile can be told apart.
  const { error } = await save({ id, [stage]: today10(), known: { [stage]: '' } })
  if (error) say('cb-msg', explain(error.message), 'err')
  else void logAdmin('cohort_stage', 'cohort_target', id, stage)
  // Another page may have been faster.
  return true
}

async function send(): Promise<void> {
  const { data, error } = await supa.rpc('admin_send_owner_digest')
  if (error) return say('cb-msg', explain(error.message), 'err')
  void logAdmin('owner_digest_sent', 'cohort_board', null, String(data))
  // `data` is the number of inboxes: 1 gives "1 super-admin inbox", while 0 and 2 take the plural.
  const inboxes = `${data} super-admin inbox${data === 1 ? '' : 'es'}`
  say('cb-msg', `Digest queued for ${inboxes}. It also goes out every Monday 06:00 Pacific.`, 'ok')
}

/**
 * A message in place of rows spans the thirteen cells that `row` draws; the two have to change
 * together.
 */
const note = (text: string) => html`<tr data-nohit><td colspan="13">${text}</td></tr>`

/**
 * Any status without an entry here gets the `draft` look in `row`.
 */
const STATUS: Record<string, string> = { won: 'paid', lost: 'overdue' }

/**
 * `place` is the index in the full list, counted from zero, so the numbering includes excluded and
 * lost contractors.
 */
function row(target: Target, place: number): Markup {
  const { id, status, excluded, source, stripe_connected, jobs, paid_total, currency } = target
  return html`<tr data-id="${id}">
    <td>${place + 1}</td>
    <td class="ac-title long">${who(target)}</td>
    <td data-label="Source">${source ? html`<b data-no-tr>${source}</b>` : html`<span class="muted">direct</span>`}</td>
    <td class="date ac-third" data-label="Contacted">${typed(target.contacted_at, 'contacted_at')}</td>
    <td class="date ac-third" data-label="Demo">${typed(target.demo_at, 'demo_at')}</td>
    <td class="date ac-third" data-label="Account">${day(target.account_at)}</td>
    <td class="ac-third" data-label="Stripe">${stripe_connected ? html`<b>connected</b>` : '—'}</td>
    <td class="date ac-third" data-label="First job">${day(target.first_job_at)}${jobs > 0 && html`<small>${jobs} ${jobs === 1 ? 'job' : 'jobs'}</small>`}</td>
    <td class="date ac-third" data-label="First paid">${day(target.first_paid_at)}${Number(paid_total) !== 0 && html`<small>${moneyIn(currency, paid_total)} paid</small>`}</td>
    <td class="date ac-third" data-label="Active 30 d">${active(target)}</td>
    <td class="ac-third" data-label="90 d">${retained(target)}</td>
    <td><span class="pill ${STATUS[status] ?? 'draft'}">${status}</span>${excluded && html` <span class="pill overdue">excluded</span>`}</td>
    <td class="ac-lead"><div class="acts">${actionsButton(target.name)}</div></td></tr>`
}

function who({
  name,
  business,
  trade,
  city,
  region,
  email,
  phone,
  source,
  client_id,
  tenant_business,
  note,
}: Target): Markup {
  // Missing parts drop out together with their separator: a trade of "Masonry" without a city in
  // region "AB" gives "Masonry · AB".
  const place = [trade, city, region].filter(Boolean).join(' · ')
  const known = [place, email, phone, source && `via ${source}`].filter(Boolean).join(' · ')
  // The account's own business name is added where it differs from the one on the list, so that a
  // tie to an unexpected account shows.
  const tie = client_id
    ? html`<span class="pill paid">linked</span>${tenant_business !== business && html` <span data-no-tr>${tenant_business}</span>`}`
    : html`<span class="pill draft">not signed up</span>`
  return html`<details><summary><b data-no-tr>${name}</b>${business && html` · <span data-no-tr>${business}</span>`}</summary>
    <small data-no-tr>${known}</small>${note && html`<small data-no-tr>${note}</small>`}</details><div class="tie">${tie}</div>`
}

/** Thirteen columns leave a day two lines, the second for its year. */
function day(moment: string | null): Markup {
  if (!moment) return html`<span class="muted">—</span>`
  // Splits off a closing four-digit year: "Feb 3, 2026" becomes "Feb 3, " and "2026". A date that
  // doesn't end that way stays whole, with an empty year.
  const [, date, year] = /^(.*\D)(\d{4})$/.exec(fmtDate(moment)) ?? ['', fmtDate(moment), '']
  return html`<b><span>${date}</span>${year}</b>`
}

const typed = (date: string | null, stage: string) =>
  date ? day(date) : html`<button type="button" class="mini" data-do="${stage}">Today</button>`

/**
 * An active contractor shows the day of their last activity instead of a word. "too soon" is shown
 * as it comes, and null, as when there is no first job, becomes a dash.
 */
function active(target: Target): Markup {
  const stay = activeAfter30(target)
  if (stay === 'active') return day(target.last_activity_at)
  if (stay === 'lapsed') return html`<span><span class="pill overdue">lapsed</span></span>`
  return html`<span class="muted">${stay ?? '—'}</span>`
}

/**
 * A lapse is muted text here, without the pill it gets in the 30-day column.
 */
function retained(target: Target): Markup {
  const stay = retainedAfter90(target)
  return stay === 'active' ? html`<b class="kept">retained</b>` : html`<span class="muted">${stay ?? '—'}</span>`
}
