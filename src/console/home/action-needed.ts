import type {} from '../../business/locale'
import { approvesTime } from '../../business/managing'
import { pushState } from '../../core/device/push-state'
import { draw, html, type Markup } from '../../core/html'
import { onlyLooks } from '../../core/looking'
import { keep, recall } from '../../core/memory'
import { WF } from '../../core/namespace'
import { $, hasView } from '../../core/page'
import { pause } from '../../core/pause'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { openView } from '../open-view'
import { alertsOffer, type Item, taxSetup } from './action-items'
import { findOpenWork, type OpenWork } from './open-work'

declare module '../../core/namespace' {
  interface Namespace {
    renderActionNeeded?: typeof renderActionNeeded
    /** Whether this device can be sent alerts, and whether it may. */
    pushState?: () => { supported: boolean; permission: string }
    enablePush?: () => Promise<{ ok: boolean; reason?: string }>
  }
}

/** The rest comes with "Show all". `wf.open_estimates` reads as many. */
const SHOWN = 8
const BLOCKED =
  'Notifications are blocked for this site in the browser — allow them in the address-bar site settings, then reload.'

const seesMoney = () => WF.perm?.canMoney !== false

/** Lists what has been open too long, the severest and oldest first. */
const actionNeeded = view<OpenWork & { settings?: unknown }>({
  id: 'action-needed',
  async read(business) {
    const found = await findOpenWork(business, seesMoney())
    if (actionNeeded.data && found.unread && !found.work.length) throw new Error('Open work could not be read again')
    // What somebody has set meanwhile is something new to see as well.
    return { ...found, settings: window.__clientSettings?.[business] }
  },
  draw({ work, unread }, list) {
    const { business } = actionNeeded
    // What needs no read is looked at last: the settings may have been saved meanwhile.
    const items = [...(seesMoney() ? setup(business) : []), ...work, ...offer(business)]
    items.sort((one, other) => other.sev - one.sev || other.age - one.age)
    draw(list, items.length || unread ? panel(items, unread > 0) : html``)
    list.dataset.built = '1'
  },
  respond: {
    follow: (_id, _work, { dataset }) => follow(dataset),
    alerts: turnOnAlerts,
  },
})

export const renderActionNeeded = actionNeeded.open

function setup(business: string): Item[] {
  const settings = window.__clientSettings?.[business]
  // The first-run setup is about to ask the same; settings that could not be read may well name everything.
  return !settings || $('onb-overlay') ? [] : taxSetup(settings, WF.normalizeCountry)
}

function offer(business: string): Item[] {
  // The rest of what sends alerts comes later than the first page.
  const state = (WF.pushState ?? pushState)()
  const open = state.supported && state.permission !== 'granted' && recall(answered(business)) !== '1'
  return open ? [alertsOffer()] : []
}

const answered = (business: string) => `zb_push_nudge_hide_${business}`

function panel(items: Item[], incomplete: boolean): Markup {
  const count = items.reduce((sum, { others = 0 }) => sum + 1 + others, 0)
  return html`<section class="panel">
    <header><h2><i data-ic=clock></i> Action needed</h2><span class="badge red">${count}</span></header>
    <p class="note">Open items sitting too long — clear them before they cost you.</p>
    ${incomplete && html`<p class="msg err">Not all open work could be looked up, so something may be missing here. Reload to try again.</p>`}
    <ul class="rows told">${items.map(row)}</ul>
  </section>`
}

function row({ sev, text, cta, view: place, focus, estimate, project }: Item, at: number): Markup {
  const alerts = place === '__push'
  const looks = !alerts && (onlyLooks() || (place === 'view-team-time' && !approvesTime()))
  return html`<li${at >= SHOWN && html` class="further"`}><i class="dot${sev === 3 && ' red'}"></i><div>${text}</div>
    ${(alerts || hasView(place)) && html`<button type="button" class="mini" data-do="${alerts ? 'alerts' : 'follow'}" data-an-goto="${place}"${focus && html` data-an-focus="${focus}"`}${estimate && html` data-estimate="${estimate}"`}${project && html` data-project="${project}"`}>${looks ? 'Open' : cta} →</button>`}</li>`
}

function follow({ anGoto: place, anFocus: field, estimate, project }: DOMStringMap): void {
  openView(place!)
  if (estimate) void run('offerEstimate', estimate)
  if (project) void run('openExtraWork', actionNeeded.business, project)
  // The view may fill itself only now.
  if (field) setTimeout(() => leadTo(field), 450)
}

async function leadTo(field: string): Promise<void> {
  await run('showSetting', field)
  // Its form opens when it has been read.
  for (let looks = 0; looks < 60 && $(field)?.matches(':disabled'); looks++) await pause(250)
  const element = $(field)
  element?.scrollIntoView({ behavior: 'smooth', block: 'center' })
  element?.focus({ preventScroll: true })
}

async function turnOnAlerts(): Promise<void> {
  const answer = await WF.enablePush?.().catch(() => undefined)
  const denied = answer?.reason === 'denied'
  if (answer?.ok || denied) keep(answered(actionNeeded.business), '1')
  await actionNeeded.load()
  if (denied) toast(BLOCKED)
}
