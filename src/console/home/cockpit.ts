/*
 * Reads a business's books in one call and draws them as a single screen of tiles and panels.
 * readBooks fetches the pay rules first and hands them on with the answer; cockpitFigures then
 * does the sums, and the functions below only turn its figures into markup. Tiles and footers
 * carry the name of a view in data-cmdnav, which the follow response opens.
 */
import { fmtHrs } from '../../business/hours'
import { thisWeek } from '../../business/pay-period'
import { readSettingsOf } from '../../business/read-settings'
import { supa } from '../../core/client'
import { currencySign, dateFormat, locale, money, today10 } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { publish } from '../../core/namespace'
import { hasView } from '../../core/page'
import { view } from '../../core/view'
import { openView } from '../open-view'
import { surely } from '../reading'
import { type Books, type Change, cockpitFigures, delta, type Figures } from './cockpit-figures'

declare module '../../core/namespace' {
  interface Namespace {
    initCommand?: typeof initCommand
  }
}

/** Shows on one screen how the business is doing. */
const commandCenter = view<Books>({
  id: 'cmd-root',
  unread: 'These figures could not be loaded, so none are shown. Reload to try again.',
  read: readBooks,
  // The figures are worked out when drawn, not when read, so the hours of running shifts count up
  // to the moment of drawing.
  draw: (books, root) => draw(root, cockpit(cockpitFigures(books))),
  blank: (root) => root.replaceChildren(),
  respond: { follow: (_id, _books, control) => openView(control.dataset.cmdnav!) },
})

const initCommand = ({ id }: { id: string }) => commandCenter.open(id)

async function readBooks(business: string): Promise<Books> {
  // The rules must come first: thisWeek needs them to find where the week begins, and that decides
  // how far back shifts are asked for.
  const rules = await readSettingsOf(business)
  // A shift of Sunday night has hours on Monday.
  const p_since = new Date(thisWeek(rules).from.getTime() - 86_400_000).toISOString()
  // The rules are put beside the answer so that cockpitFigures bounds the week by the same ones
  // that chose p_since.
  const books = await surely(() => supa.rpc('command_center', { p_owner: business, p_today: today10(), p_since }))
  return { ...(books as Books), rules }
}

function cockpit(figures: Figures): Markup {
  const { current, previous, margin, owed, quotes, week, working, overtime } = figures
  // The note depends on the number of late invoices, not on their sum.
  const chase = owed.late_count
    ? html`incl. <b>${money(owed.late)}</b> overdue (${owed.late_count})`
    : html`all current — nice`
  // Spending passes false to delta, so a rise there is toned as bad, while for money collected and
  // net profit a rise is good. A net of exactly zero is still toned ok.
  return html`<div class="cards">
      ${card('view-payments', 'Collected this month', money(current.collected), change(delta(current.collected, previous.collected, true)), 'ok')}
      ${card('view-expenses', 'Spent this month', money(current.spent), change(delta(current.spent, previous.spent, false)))}
      ${card('view-reports', 'Net profit this month', money(current.net), html`Margin <b>${margin}%</b> · ${change(delta(current.net, previous.net, true))}`, current.net >= 0 ? 'ok' : 'bad')}
      ${card('view-invoices', 'Money to chase', money(owed.total), chase, owed.late_count && 'bad')}
    </div>
    <div class="cards">
      ${card('view-estimates', 'Open quotes (pipeline)', money(quotes.total), html`${quotes.count} awaiting an answer`)}
      ${card('view-team-time', 'Crew this week', html`${fmtHrs(week.hours)} <small>/ ${money(week.cost)}</small>`, html`hours logged · labour cost`)}
    </div>
    <div class="cockpit">
      ${crew(working)}
      ${overtime.length > 0 && overtimeWatch(overtime)}
      ${trend(figures.trend)}
      ${jobMargins(figures.jobs)}
    </div>`
}

/**
 * The tone may be 0 because the tile of money to chase passes late_count && 'bad', which is 0 when
 * nothing is late.
 */
function card(place: string, label: string, figure: string | Markup, note: Markup, tone?: string | 0): Markup {
  const content = html`<span>${label}</span><b class="${tone}">${figure}</b><small>${note}</small>`
  // Where the page lacks the view, the tile keeps its figures but is no button, since a click
  // would have nowhere to lead.
  if (!hasView(place)) return html`<div class="tile">${content}</div>`
  return html`<button type="button" class="tile" data-do="follow" data-cmdnav="${place}">${content}</button>`
}

function change({ text, tone }: Change): Markup {
  return html`<span class="${tone}">${text}</span>`
}

/**
 * Gives false when the view is absent, and the panel then goes without its link.
 */
function footer(place: string, label: string): Markup | false {
  return (
    hasView(place) &&
    html`<button type="button" class="btn bare" data-do="follow" data-cmdnav="${place}">${label} →</button>`
  )
}

/**
 * A shift of more than twelve hours gets a hint that someone may have forgotten to clock out;
 * exactly twelve does not. The message button is left out for people who are managed by the office
 * or not among the known people, as signsIn is false for them.
 */
function crew(working: Figures['working']): Markup {
  const rows = working.map(
    ({ worker, name, signsIn, job, hours, offSite }) => html`<li>
      <div><b data-no-tr>${name}</b>${job && html` · ${theirs(job)}`}
        ${offSite && html`<span class="pill overdue">off-site clock-in</span>`}
        ${hours > 12 && html`<span class="pill unpaid">${fmtHrs(hours)}h — check clock-out</span>`}</div>
      <span class="num">${fmtHrs(hours)} h</span>
      ${signsIn && html`<button type="button" class="mini icon-only" data-chat-dm="${worker}" title="Message" aria-label="Message ${name}"><i data-ic=chat></i></button>`}</li>`,
  )
  return html`<section class="panel">
    <header><h2><span class="pic">🟢 </span>On the clock now</h2><span class="muted">${working.length} working</span></header>
    ${working.length ? html`<ul class="rows">${rows}</ul>` : html`<p class="muted">No one is clocked in right now.</p>`}
    ${footer('view-team-time', 'Crew time & approvals')}
  </section>`
}

/**
 * The premium is only what overtime costs above the plain rate. The plain part of those hours is
 * already in the labour cost of the week's tile, so the two can be added without counting anything
 * twice.
 */
function overtimeWatch(overtime: Figures['overtime']): Markup {
  const total = overtime.reduce((sum, { premium }) => sum + premium, 0)
  return html`<section class="panel">
    <header><h2><i data-ic=warn></i> Overtime this week</h2><span class="muted">+${money(total)} in OT premium</span></header>
    <ul class="rows">${overtime.map(
      ({ name, over, premium }) =>
        html`<li><div><b data-no-tr>${name}</b> · ${fmtHrs(over)} h over</div><b class="num bad">+${money(premium)}</b></li>`,
    )}</ul>
    ${footer('view-team-time', 'Review crew time')}
  </section>`
}

const monthNames = dateFormat({ month: 'short' })

function trend(months: Figures['trend']): Markup {
  // The floor of 1 avoids dividing by zero when no month brought anything in.
  const top = Math.max(1, ...months.map(({ collected }) => collected))
  // Bars are measured against the best month: beside 40, a month of 12 stands at 30%. None goes
  // below 2%, so that an empty or negative month still leaves a stub. An amount of exactly zero
  // gets no figure above its bar.
  return html`<section class="panel">
    <header><h2>Cash collected — last 6 months</h2></header>
    <ol class="bars">${months.map(({ month, collected }) => {
      const height = Math.max(2, Math.round((collected / top) * 100))
      const name = monthNames.format(new Date(`${month}-01T00:00`))
      return html`<li><span>${collected !== 0 && short(collected)}</span><i style="--v:${height}%"></i><small>${name}</small></li>`
    })}</ol>
  </section>`
}

/** Six amounts side by side have no room for their cents, nor for millions. */
function short(amount: number): Markup {
  // The cut below relies on money ending in a decimal mark and two digits: $1,234.50 shows as
  // $1,234, with .50 in the sr span. The cents are cut off, not rounded, so $999.99 shows as $999.
  const text = money(amount)
  if (Math.abs(amount) < 1_000_000) return html`${text.slice(0, -3)}<span class="sr">${text.slice(-3)}</span>`
  // Three significant digits turn 1,234,567 into 1.23M in English. The short form is hidden from
  // screen readers, and the full amount stands beside it for them.
  const millions = amount.toLocaleString(locale(), { notation: 'compact', maximumSignificantDigits: 3 })
  return html`<span aria-hidden="true">${currencySign()}${millions}</span><span class="sr">${text}</span>`
}

function jobMargins(jobs: Figures['jobs']): Markup {
  if (!jobs.length) {
    return html`<section class="panel"><header><h2>Job margins</h2></header>
      <p class="muted">Tag a job on shifts, expenses and invoices to see per-job profit here.</p></section>`
  }
  // A fifth row is marked as losing by its place alone, whatever its margin, so this rests on the
  // backend sending the four best jobs before the worst. With four jobs or fewer no row is marked.
  const row = ({ name, margin }: (typeof jobs)[0], last = false) =>
    html`<li class="${last && 'losing'}"><div data-no-tr>${name}</div><b class="num ${margin >= 0 ? 'ok' : 'bad'}">${money(margin)}</b></li>`
  return html`<section class="panel">
    <header><h2>Job margins</h2><span class="muted">invoiced minus labour &amp; materials</span></header>
    <ul class="rows">${jobs.map((job, at) => row(job, at === 4))}</ul>
    ${footer('view-reports', 'Full P&L & job costing')}
  </section>`
}

// initCommand is not exported, so other modules reach it through the shared namespace.
publish({ initCommand })
