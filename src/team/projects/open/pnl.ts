/*
 * Draws the money summary of the open project. Hours, materials and estimates are read side by
 * side into one set of books, in which null marks a part that failed. The books are then joined
 * with the project, its people and the settings, and the resulting figures are laid out as tiles,
 * a ledger and a table by trade. Contract and billing come from the project and not from the
 * books, so a change to its fields needs only a redraw.
 */
import { agreedPrice } from '../../../business/estimate-options'
import { fmtHrs } from '../../../business/hours'
import { settingsOf } from '../../../business/settings'
import { supa } from '../../../core/client'
import { money } from '../../../core/format'
import { draw, html, type Markup } from '../../../core/html'
import { $ } from '../../../core/page'
import { pageAll } from '../../../core/reading'
import { view } from '../../../core/view'
import { leftOf } from '../project'
import { projects } from '../projects'
import { billedOf, current, partOf } from './current'
import { fields } from './open'
import { type Books, type Pnl, pnlOf } from './pnl-figures'
import { sections } from './section'

/** What the open project costs and brings, from its hours, orders and what was billed. */
const pnl = view<Books>({ id: partOf('jd-pnl'), ofRecord: true, read: loadProjPnl, draw: drawPnl })

sections.push({
  open(job) {
    // They take their place at once, so that nothing below them moves when they have come.
    const unknown = { work: null, materials: null, estimates: null }
    // Contract and billed amounts are known already and show at once, while what rests on the
    // books gets a dash. The bare placeholder is for a project that isn't known yet. Reopening the
    // same project keeps its figures.
    if (job !== pnl.business) draw($('jd-pnl-figures'), figuresOf(unknown) ?? html`<span class="sk"></span>`)
    // The promise is handed back so that a caller who wants to scroll below these figures can wait
    // for them.
    return pnl.open(job)
  },
})
// An approved change order or a draw shows at once.
fields.push(() => pnl.redraw())

/** What can't be read leaves out its own figures only. */
async function loadProjPnl(job: string): Promise<Books> {
  const [work, materials, estimates] = await Promise.all([
    known(answerOf<Books['work']>(supa.rpc('job_work', { p_employer: projects.business, p_jobs: [job] }))),
    known(answerOf<Books['materials']>(supa.rpc('job_materials', { p_job: job }))),
    known(
      pageAll((from, to) =>
        supa
          .from('estimates')
          .select('amount, options, chosen_option, working_option')
          .eq('job_id', job)
          .order('id')
          .range(from, to),
      ),
    ),
  ])
  // An empty list means that no estimate is tagged, null that they could not be read. The fallback
  // turns the undefined of a failed read back into null.
  return { work, materials, estimates: estimates?.map((estimate) => ({ amount: agreedPrice(estimate) })) ?? null }
}

/**
 * Sums is only asserted, so it must match what the database function returns. Null data without an
 * error also ends up counting as unread.
 */
async function answerOf<Sums>(asked: PromiseLike<{ data: unknown; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data as Sums
}

/**
 * Because a rejection becomes null here, one failed read does not make Promise.all throw away the
 * other two.
 */
function known<Rows>(read: Promise<Rows>): Promise<Rows | null> {
  return read.catch((error) => {
    console.warn('A part of the project’s money could not be read:', error)
    return null
  })
}

/**
 * Typed by the keys of Books, so a part added there does not compile until it has a word here.
 */
const UNREAD: Record<keyof Books, string> = {
  work: 'hours',
  materials: 'materials',
  estimates: 'estimates',
}

function drawPnl(books: Books): void {
  const figures = figuresOf(books)
  // Without a project what is drawn already stays.
  if (!figures) return
  // An empty list is truthy and counts as read. With work and estimates null the message names
  // "hours and estimates".
  const unread = Object.entries(UNREAD).flatMap(([part, name]) => (books[part as keyof Books] ? [] : name))
  draw(
    $('jd-pnl-figures'),
    html`${
      unread.length > 0 &&
      html`<p class="msg err" role="alert">The ${new Intl.ListFormat('en').format(unread)} of this project could not be loaded, so what rests on them is left out. <button type="button" class="mini" data-read-again>Try again</button></p>`
    }
    ${figures}`,
  )
}

/** Nothing while the project itself isn't known. */
function figuresOf(books: Books): Markup | null {
  const project = current()
  const { people } = projects.data ?? {}
  if (!project || !people) return null
  // A missing contract value becomes 0, which pnlOf takes as no contract: outstanding and margin
  // are then null.
  const contract = Number(project.contract_value) || 0
  const billed = billedOf(project)
  const asked = { ...billed, contract, unbilled: leftOf(contract, billed) }
  // Labour of 3000, orders of 2000 and stock of 500 make a total cost of 5500. If the hours are
  // unread, labour, total and margin are all null, but the orders still show.
  const figures = pnlOf(asked, books, people, settingsOf(projects.business))
  return html`<div class="cards">
      ${tile('Contract', contract, 'before tax')}${tile('Billed to date', figures.billed, 'before tax')}${tile('Outstanding', figures.outstanding, 'not yet billed')}
    </div>
    ${statement(contract, figures)}${divisions(figures)}`
}

/**
 * Zero is printed as money; the dash is kept for a figure that isn't known.
 */
const amount = (value: number | null) => (value === null ? '—' : money(value))
const tile = (label: string, value: number | null, note: string) =>
  html`<div class="tile"><span>${label}</span><b>${amount(value)}</b><small>${note}</small></div>`

/**
 * The quoted row is left out when there are no estimates, and also when they could not be read, as
 * the count is 0 in both cases. A null margin has two meanings: with a contract the cost is
 * unknown and a dash shows, without one the row asks for a contract value.
 */
function statement(contract: number, figures: Pnl): Markup {
  const { margin, estimates, quoted } = figures
  const row = (label: string, value: unknown, note = '', kind = '') =>
    html`<div class="${kind}"><dt>${label}${note && html` <small>${note}</small>`}</dt><dd>${value}</dd></div>`
  return html`<dl class="ledger">
    ${row('Contract value', money(contract))}
    ${estimates > 0 && row('Quoted', amount(quoted), `(${estimates} tagged estimate${estimates > 1 ? 's' : ''} · not in margin)`, 'muted')}
    ${row('Labor cost', amount(figures.labourCost), '(pay rate)')}
    ${row('PO-tracked materials', amount(figures.ordered))}
    ${figures.stock !== 0 && row('Stock used', money(figures.stock), '(less returns)')}
    ${row('Total cost', amount(figures.totalCost), '', 'total')}
    ${row('Labor revenue', amount(figures.labourRevenue), '(bill rate)', 'gain')}
    ${row('Invoiced to date', amount(figures.billed), '(draws included, before tax)', 'total')}
    ${row('Collected on invoices', amount(figures.collected), '(before tax)', 'gain')}
    ${row('Outstanding vs contract', amount(figures.outstanding))}
    ${row(
      'Projected margin',
      margin !== null
        ? html`<span class="pill ${margin < 0 ? 'overdue' : 'paid'}">${margin}%</span>`
        : contract > 0
          ? '—'
          : html`<span class="muted">set a contract value</span>`,
      '(contract less total cost so far)',
    )}
  </dl>`
}

function divisions({ byTrade, ordered }: Pnl): Markup | false {
  // With a single trade the table would only repeat the labor rows of the ledger. Hours without a
  // trade form a group of their own, so they count towards the two that are needed.
  return (
    byTrade.length > 1 &&
    html`<h3>By division (labor)</h3>
    <table>
      <thead><tr><th>Trade</th><th class="num">Hours</th><th class="num">Cost</th><th class="num">Revenue</th></tr></thead>
      <tbody>${byTrade.map(
        ([trade, { h, cost, rev }]) =>
          html`<tr><td>${trade}</td><td class="num">${fmtHrs(h)}</td><td class="num">${money(cost)}</td><td class="num gain">${money(rev)}</td></tr>`,
      )}</tbody>
    </table>
    <p class="note">PO-tracked materials (${amount(ordered)}) aren't trade-tagged — shown at the project level only.</p>`
  )
}
