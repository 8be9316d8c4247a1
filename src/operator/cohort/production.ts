/*
 * Reads the production target and the funnel of the affiliates together, and draws them as tiles,
 * a note, a count in the side menu and a table. Either half may be absent: it is then left
 * undrawn, or keeps its last figures. The `tile` helper is shared with the board of contractors.
 */
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { type View, view } from '../../core/view'
import { type Aim, STEPS } from './stages'

interface Affiliate {
  affiliate: string | null
  code: string
  clicks_90d: number | null
  signups: number
  activated: number
  first_payment: number
  paying: number
  retained_30: number
  retained_90: number
}

interface Funnels {
  aim?: Aim
  affiliates?: Affiliate[]
}

/** How many contractors have stayed, and whoever brought them. What can't be read keeps what it showed. */
export const production: View<Funnels> = view<Funnels>({
  id: 'cb-target',
  ofRecord: true,
  // A call that fails gives null data, and `??` then falls back on what was read before. One
  // failure therefore neither empties its own half nor holds up the other, and this read doesn't
  // throw for it.
  async read() {
    const [aim, affiliates] = await Promise.all([
      supa.rpc('admin_production_target'),
      supa.rpc('admin_affiliate_funnel'),
    ])
    return {
      aim: (aim.data as unknown as Aim) ?? production.data?.aim,
      affiliates: (affiliates.data as unknown as Affiliate[]) ?? production.data?.affiliates,
    }
  },
  draw({ aim, affiliates }) {
    if (aim) drawAim(aim)
    // An empty list is an answer and brings up the sentence for nobody; an undefined one means
    // nothing was read, and the table is left alone.
    if (affiliates) draw($('pt-aff'), affiliates.length ? brought(affiliates) : NOBODY)
    window.WFAutoCard?.()
  },
})

function drawAim(aim: Aim): void {
  // With 4 retained of a target of 10, both the headline and the menu entry say "4 / 10".
  const reached = `${aim.retained_90} / ${aim.target}`
  $('pt-big')!.textContent = reached
  const entry = document.querySelector('.side-menu a[data-view="view-cohort"]')
  // Another text in its place: the old one would come back with its translation.
  entry?.lastChild?.replaceWith(`Wrenfold · ${reached}`)
  draw($('pt-funnel'), html`${STEPS.map(([label, step]) => tile(label, aim.funnel[step]))}`)
  $('pt-note')!.textContent =
    `Arms-length tenants only: ${aim.excluded} excluded (${aim.excluded_auto} automatically, owner logins). ` +
    `90-day retained by source: affiliates ${aim.retained_90_affiliate}, direct ${aim.retained_90_direct}. ` +
    `Active affiliates with a signup: ${aim.affiliates_active}.`
}

const NOBODY = html`<p class="note">No affiliate has brought an arms-length signup yet. When one does, their funnel appears here: clicks → signups → activated → first payment → paying → 30 d → 90 d.</p>`

/**
 * Head and cells are both built from this list, so a column added here appears in both. The step
 * must be a field of `Affiliate`.
 */
const COLUMNS: [head: string, step: keyof Affiliate][] = [
  ['Clicks 90 d', 'clicks_90d'],
  ['Signups', 'signups'],
  ['Activated', 'activated'],
  ['First payment', 'first_payment'],
  ['Paying', 'paying'],
  ['30 d', 'retained_30'],
  ['90 d', 'retained_90'],
]

const brought = (affiliates: Affiliate[]) => html`<table class="ac">
  <thead><tr><th>Affiliate</th>${COLUMNS.map(([head]) => html`<th class="num">${head}</th>`)}</tr></thead>
  <tbody>${affiliates.map(
    (
      one,
    ) => html`<tr><td class="ac-title" data-no-tr><b>${one.affiliate || one.code}</b> <span class="muted">${one.code}</span></td>
      ${COLUMNS.map(([head, step]) => html`<td class="num ac-third" data-label="${head}">${figure(one[step], step === 'retained_90')}</td>`)}</tr>`,
  )}</tbody></table>`

/**
 * `??` replaces null alone: unknown clicks become a dash, while 0 stays 0. The 90-day figure is
 * set in bold as the one that counts towards the target.
 */
const figure = (count: string | number | null, isAim: boolean) => (isAim ? html`<b>${count}</b>` : (count ?? '—'))

/**
 * Any falsy `below` leaves the small line out, so callers may pass 0 or false instead of checking
 * first.
 */
export const tile = (label: string, value: string | number, below?: string | number | false): Markup =>
  html`<div class="tile"><span>${label}</span><b>${value}</b>${below ? html`<small>${below}</small>` : ''}</div>`
