/*
 * Shows a business what homeowner connections cost, whether it has agreed to that, and what they
 * have brought in. mountHomeownerConnections is the way in: it decides from the settings whether
 * the panel applies and only then opens the view. The view reads fees, acceptance and sums
 * together and writes them into elements that the page already has. agree and withdraw send the
 * choice to the server and put the outcome in hoc-msg.
 */
import { type ConnectionFees, isFree, readConnectionFees, type Tier } from '../../business/connection-fees'
import { managesBusiness } from '../../business/managing'
import type { SettingsRow } from '../../business/settings'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fixed, fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { view } from '../../core/view'
import { priceLists } from '../price-lists'
import { dollars } from '../words'
import { tierRows } from './tiers'

interface Accepted {
  accepted_at: string
  terms_version: string
  fee_schedule_version: number
  /** By what new introductions are charged while other fees are published. */
  holds: Tier[] | null
}

interface Sums {
  introductions: number
  jobs: number
  paid: number
  fees: number
}

interface Connections {
  fees: ConnectionFees
  accepted: Accepted | null
  sums: Sums
}

/** What a homeowner's introduction costs a business, whether it agreed to that, and what it got for it. */
const connections = view<Connections>({
  id: 'hoc-panel',
  ofRecord: true,
  unread: 'Your homeowner connections could not be loaded.',
  // The three requests run side by side, and one failure fails the whole read, so the panel is
  // never drawn with sums but no fees, for instance.
  async read(p_client) {
    const [fees, accepted, sums] = await Promise.all([
      readConnectionFees(),
      supa.rpc('homeowner_connections_acceptance', { p_client }).throwOnError(),
      supa.rpc('homeowner_connection_sums', { p_client }).throwOnError(),
    ])
    // The cast replaces any check of the answers, so the interfaces above have to be kept in step
    // with what the server sends.
    return { fees, accepted: accepted.data, sums: sums.data } as unknown as Connections
  },
  draw({ fees, accepted, sums }) {
    // Undefined without an acceptance and null when it holds no tiers of its own. Both leave only
    // the published prices to show.
    const holds = accepted?.holds
    draw($('hoc-tiers'), priceLists(tierRows(fees.tiers), 3, fees.version, holds ? tierRows(holds) : null))
    $('hoc-terms')!.textContent = termsOf(fees)
    draw($('hoc-status'), statusOf(fees, accepted))
    // With v2 agreed and v3 published, both buttons show. Once v3 is agreed only Withdraw is left,
    // and without any acceptance only Accept. Somebody who doesn't manage the business sees
    // neither.
    $('hoc-accept')!.hidden = !managesBusiness() || accepted?.fee_schedule_version === fees.version
    $('hoc-withdraw')!.hidden = !managesBusiness() || !accepted
    // The returns are hidden until there is a first introduction, as the tiles would hold nothing
    // but zeros and a dash.
    $('hoc-roi')!.hidden = !sums.introductions
    draw($('hoc-roi-tiles'), html`${tilesOf(sums)}`)
  },
  blank: () => $('hoc-tiers')!.replaceChildren(),
  respond: { agree, withdraw },
})

function termsOf(fees: ConnectionFees): string {
  const free = isFree(fees)
    ? 'Every amount is currently $0 — connections are tracked and nothing is charged or paid. '
    : ''
  // The fees can be published without being enabled, and the sentence then ends by saying so.
  const off = fees.enabled ? '' : ' (not yet switched on)'
  return `${free}Fee is capped at ${dollars(fees.fee_cap)} per job, applies within ${fees.window_days} days of the introduction, and reverses if the payment is refunded or disputed. Schedule v${fees.version}${off}.`
}

function statusOf({ version }: ConnectionFees, accepted: Accepted | null): Markup {
  if (!accepted) return html`<span class="pill draft">Not accepted</span> — homeowners cannot send you jobs yet.`
  const { accepted_at, terms_version, fee_schedule_version: agreed, holds } = accepted
  // The note appears only when the agreed and the published versions differ. Whether older tiers
  // are held decides between the two sentences: new introductions go by those, or the published
  // fees charge nothing yet.
  return html`<span class="pill paid">Accepted</span> ${fmtDate(accepted_at)} · terms ${terms_version} · schedule v${agreed}
    ${agreed !== version && html`<p class="note"><b>The published fees have changed to v${version}.</b> ${holds ? `Until you accept them, new introductions cost what you agreed to in v${agreed}.` : 'Nothing is charged by them.'}</p>`}`
}

function tilesOf({ introductions, jobs, paid, fees }: Sums): Markup[] {
  // The return is what was paid for each dollar of fees: 510 paid against 20 in fees gives 25.5.
  // Without fees it is a dash, which also avoids dividing by zero.
  const tiles = [
    ['Introductions', introductions],
    ['Became jobs', jobs],
    ['Paid through Wrenfold', dollars(paid)],
    ['Connection fees', dollars(fees)],
    ['Return', fees > 0 ? `${fixed(paid / fees, 1)}×` : '—'],
  ]
  return tiles.map(([name, value]) => html`<div class="tile"><span>${name}</span><b>${value}</b></div>`)
}

/**
 * The version comes from the data that the panel was drawn with, so the record names the schedule
 * that was on the screen when the button was pressed.
 */
async function agree(_id: string, { fees }: Connections): Promise<boolean> {
  say('hoc-msg', 'Recording…')
  const { error } = await supa.rpc('accept_homeowner_connections', {
    p_metadata: {
      ua: navigator.userAgent.slice(0, 200),
      page: window.location.pathname,
      at: new Date().toISOString(),
      schedule: fees.version,
    },
  })
  if (error) say('hoc-msg', `Couldn't record acceptance: ${explain(error.message)}`, 'err')
  else say('hoc-msg', "Accepted — recorded with today's date and the schedule version above.", 'ok')
  // True after a failure too. The message tells the two outcomes apart, and the status and buttons
  // change only with a new draw.
  return true
}

async function withdraw(): Promise<boolean> {
  // Takes away the message of an earlier click before the answer to this one arrives.
  say('hoc-msg')
  const { error } = await supa.rpc('withdraw_homeowner_connections')
  if (error) say('hoc-msg', `Couldn't withdraw: ${explain(error.message)}`, 'err')
  else say('hoc-msg', 'Withdrawn. Existing attributions stay on record; no new fees will apply.', 'ok')
  return true
}

/** The fee is only ever taken out of card payments, so that a business without them has nothing to agree to. */
async function mountHomeownerConnections(business: string, settings: Partial<SettingsRow>): Promise<void> {
  // A page without the panel is no error, and nothing is loaded for it.
  const panel = $('hoc-panel')
  if (!panel) return
  // The settings may be partial, and a missing flag counts as no card payments. The explanation in
  // hoc-empty shows exactly when the panel doesn't.
  panel.hidden = !settings.stripe_charges_enabled
  $('hoc-empty')!.hidden = !panel.hidden
  if (!panel.hidden) await connections.open(business)
}

publish({ mountHomeownerConnections })
