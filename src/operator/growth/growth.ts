/*
 * Reads the growth figures with one database call and draws them as tiles, a table of months, a
 * table of cohorts and the list of tenants. `startGrowth` ties two views to their places on the
 * page: the growth view here and the channels in `sources`. What `read` returns goes whole to each
 * drawing function, which picks the parts it needs. The text of a failed read passes through
 * `failure` from `read` to `blank`. Clicks in the tenant list are answered by `tenantActions`,
 * which this view takes as its `respond`.
 */
import { type Configuration, supa } from '../../core/client'
import { explain } from '../../core/failure'
import { dateFormat, fmtDate, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { sources } from './sources'
import { type Tenant, tenantActions, tenants } from './tenants'

declare module '../../core/client' {
  interface Configuration {
    /** What the platform's owner calls the business that they run themselves. */
    OWN_BUSINESS?: string
  }
}

interface Figures {
  jobs_verified: number
  gmv: number
  jobs_verified_all: number
  gmv_all: number
}

/**
 * Months and cohorts are expected oldest first: the tiles take the last month as the current one,
 * and both tables reverse the order to put the newest on top.
 */
interface Growth {
  months: (Figures & { month: string; signups: number })[]
  trailing12: Figures
  /**
   * Each cohort has one count per key of `MILESTONES`, and null is drawn as a dash instead of as
   * zero.
   */
  cohorts: ({ signup_month: string; signups: number } & Record<(typeof MILESTONES)[number][0], number | null>)[]
  basis: { tenants_arms_length: number; tenants_total: number; arms_length_rule: string }
  generated_at: string
  tenants: Tenant[]
}

/**
 * The first word of a pair is the key in a cohort and the second its label; their order is the
 * order of the cells after "Signed up". `as const` keeps the keys literal, since `Growth` derives
 * its type from them.
 */
const MILESTONES = [
  ['activated', 'Activated'],
  ['first_job', 'First job'],
  ['first_invoice', 'First invoice'],
  ['second_job', 'Second job'],
  ['active_30', 'Active 30d'],
  ['active_60', 'Active 60d'],
  ['active_90', 'Active 90d'],
] as const

/**
 * Set before `read` throws, so that `blank` can show the reason in the table.
 */
let failure = ''

const growth = view<Growth>({
  id: 'view-growth',
  ofRecord: true,
  unread: 'The growth figures could not be loaded.',
  async read() {
    // Channels that are already loaded are refreshed along with the growth figures, without making
    // these wait. Otherwise they are left to their own lazy view.
    if (sources.data) void sources.load()
    const { data, error } = await supa.rpc('admin_growth_metrics')
    failure = explain(error?.message ?? '')
    if (error) throw new Error(failure)
    return data as unknown as Growth
  },
  draw(all) {
    drawTiles(all)
    drawMonths(all)
    drawCohorts(all)
    // The table wants an `id` and a `state`; `String(true)` gives "true", which is what the chips
    // in tenants.ts filter by.
    tenants.show(all.tenants.map((tenant) => ({ ...tenant, id: tenant.client_id, state: String(tenant.arms_length) })))
  },
  blank() {
    // The tiles stop counting as busy here too, because after a failed read `drawTiles` doesn't
    // run to do it.
    $('growth-tiles')!.ariaBusy = null
    $('growth-basis')!.textContent = ''
    draw($('growth-months'), html`<tr data-nohit><td colspan="6">Couldn't load: ${failure}</td></tr>`)
  },
  respond: tenantActions,
})

/** How the platform grows, for customers like any other and for everybody. */
export function startGrowth(): void {
  lazyView('growth-months', () => growth.open(''))
  lazyView('growth-channels', () => sources.open(''))
}

const dollars = new Intl.NumberFormat('en-CA', { style: 'currency', currency: 'CAD', maximumFractionDigits: 0 })
const NOTHING: Figures = { jobs_verified: 0, gmv: 0, jobs_verified_all: 0, gmv_all: 0 }

function drawTiles({ months, trailing12, basis }: Growth): void {
  // Without any month the tiles show zeros.
  const now = months.at(-1) ?? NOTHING
  const { OWN_BUSINESS }: Configuration = window.WRENFOLD_CONFIG ?? {}
  const all = `commercial (arms-length) · platform health, all tenants incl. ${OWN_BUSINESS || 'Wrenfold'}: `
  const tiles = [
    ['North Star · this month', now.jobs_verified, all + now.jobs_verified_all],
    ['GMV · this month', dollars.format(now.gmv), all + dollars.format(now.gmv_all)],
    ['Verified jobs · trailing 12', trailing12.jobs_verified, `all tenants: ${trailing12.jobs_verified_all}`],
    ['GMV · trailing 12', dollars.format(trailing12.gmv), `all tenants: ${dollars.format(trailing12.gmv_all)}`],
    ['Arms-length tenants', basis.tenants_arms_length, `of ${basis.tenants_total} total`],
  ]
  $('growth-tiles')!.ariaBusy = null
  draw(
    $('growth-tiles'),
    html`${tiles.map(([label, value, below]) => html`<div class="tile"><span>${label}</span><b>${value}</b><small>${below}</small></div>`)}`,
  )
}

/**
 * `drawTiles` and `drawMonths` have a local `months` that hides this formatter, so it is reached
 * through `monthName`.
 */
const months = dateFormat({ month: 'short', year: 'numeric' })

/** "2026-09" as people say it: Sep 2026. */
function monthName(month: string): string {
  // Text of another form gives no match and is returned as it came. For "2026-09" the parts are
  // 2026 and 9, and `Date` counts months from 0, hence 8 for September. Parsing the string itself
  // would give midnight UTC, which is still August west of Greenwich.
  const [, year, number] = /^(\d{4})-(\d\d)$/.exec(month) ?? []
  if (!year) return month
  return months.format(new Date(Number(year), Number(number) - 1))
}

function drawMonths({ months, basis, generated_at }: Growth): void {
  // A time may end in "p.m." already.
  const generated = `${fmtDate(generated_at)} ${fmtTime(generated_at)}`.replace(/\.$/, '')
  $('growth-basis')!.textContent = `Arms-length = ${basis.arms_length_rule}. Generated ${generated}.`
  // `toReversed` makes a copy, so the order that the tiles rely on stays as it was.
  const rows = months.toReversed().map(
    (month) => html`<tr>
      <td class="ac-title"><b>${monthName(month.month)}</b></td>
      <td class="num ac-third" data-label="Verified jobs">${month.jobs_verified}</td>
      <td class="num ac-third" data-label="GMV">${dollars.format(month.gmv)}</td>
      <td class="num ac-third" data-label="New tenants">${month.signups}</td>
      <td class="num" data-label="All tenants: jobs"><span class="muted">${month.jobs_verified_all}</span></td>
      <td class="num" data-label="All tenants: GMV"><span class="muted">${dollars.format(month.gmv_all)}</span></td></tr>`,
  )
  draw($('growth-months'), rows.length ? html`${rows}` : html`<tr data-nohit><td colspan="6">No data.</td></tr>`)
}

function drawCohorts({ cohorts }: Growth): void {
  // An empty list of cohorts leaves the table without rows, and this separate notice shows
  // instead.
  $('growth-cohorts-empty')!.hidden = cohorts.length > 0
  const rows = cohorts.toReversed().map(
    (cohort) => html`<tr>
      <td class="ac-title"><b>${monthName(cohort.signup_month)}</b></td>
      <td class="num ac-third" data-label="Signed up">${cohort.signups}</td>
      ${MILESTONES.map(([step, label]) => html`<td class="num ac-third" data-label="${label}">${share(cohort[step], cohort.signups)}</td>`)}</tr>`,
  )
  draw($('growth-cohorts'), html`${rows}`)
}

/**
 * 3 of 8 becomes "3 (38%)", rounded from 37.5. A cohort of nobody gives 0% instead of a division
 * by zero, and null, unlike 0, gives a dash.
 */
function share(count: number | null, of: number): Markup | string {
  return count === null
    ? '—'
    : html`<span>${count} <span class="muted">(${of ? Math.round((count / of) * 100) : 0}%)</span></span>`
}
