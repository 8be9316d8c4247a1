/*
 * Fills the panel that shows agents their partner earnings, links, rate and referred customers.
 * `show` asks for the standing and the referrals at once, and ends early with a retry button if
 * the standing can't be read, or with a sentence if there is none. Otherwise it reveals the hub
 * and fills it from the same `Standing`, with the payout settings last.
 */
import { recruitLink, referralLink, rungsAt } from '../../business/partner-links'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { copyText } from '../../core/copy'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { pause } from '../../core/pause'
import { lazyView } from '../../core/views'
import type { Referral, Standing } from '../dashboard'
import { stateOf } from '../referrals/state'
import { affLoadPayout } from '../settings/payout'

/** What agents who are partners, too, earn on the businesses that they brought. */
export function startHub(): void {
  lazyView('aff-panel', show)
}

async function show(): Promise<void> {
  const [standing, { data: referrals }] = await Promise.all([
    supa.rpc('my_affiliate_dashboard'),
    supa.rpc('my_affiliate_referrals'),
  ])
  const line = $('aff-panel')!
  if (standing.error) {
    draw(line, html`Your earnings couldn’t be read. <button type="button" class="mini">Try again</button>`)
    // Each failed run draws a new button, so listeners don't pile up on an old one.
    const again = line.querySelector('button')!
    return again.addEventListener('click', () => busy(again, show))
  }
  const dash = standing.data as unknown as Standing | null
  if (!dash) {
    line.textContent = "Your affiliate profile isn't active yet — contact Wrenfold if you think this is wrong."
    return
  }
  line.hidden = true
  $('aff-hub')!.hidden = false
  for (const [id, text] of Object.entries({
    'hub-code': dash.code,
    'hub-month': money(dash.earned_this_month),
    'hub-life': money(dash.earned_lifetime),
    'hub-unpaid': money(dash.unpaid_total),
  })) {
    $(id)!.textContent = text
  }
  // `offer` adds a listener at each call. A retry can't double it, as it starts only from a run
  // that ended before this point.
  offer('hub-client', referralLink(dash.code))
  offer('hub-partner', recruitLink(dash.code))
  drawRate(dash)
  const none = html`<tr><td colspan="4">No referred customers yet — share your invite link above.</td></tr>`
  draw($('hub-referrals'), referrals?.length ? html`${referrals.map(row)}` : none)
  await affLoadPayout()
}

/** A link in its field, with the button that copies it. */
function offer(field: string, link: string): void {
  $<HTMLInputElement>(field)!.value = link
  const button = document.querySelector<HTMLElement>(`[data-copies="${field}"]`)!
  button.addEventListener('click', async () => {
    // The button says "Copied ✓" for 1.6 seconds, and only if the copying succeeded.
    if (await copyText(link)) await busy(button, () => pause(1600), 'Copied ✓')
  })
}

/** By the steps that bring a higher rate: ranks beyond them are for the partner's own pages. */
function drawRate({ ladder, network_active_clients: clients }: Standing): void {
  // Keeps a rank only where its rate differs from the one before. Rates of 20, 20, 25, 30 and 30
  // leave the first, third and fourth. The first always stays, since nothing precedes it.
  const steps = ladder.filter(({ percent }, place) => percent !== ladder[place - 1]?.percent)
  const { rung, next } = rungsAt(steps, clients)
  $('hub-rate')!.textContent = `${rung.percent}%`
  $('hub-rank')!.textContent = rung.rank
  // With 18 active clients and the next step at 25, this says "7 more". Without a next step the
  // partner is at the top rate.
  draw(
    $('hub-next'),
    next
      ? html`You earn <b>${rung.percent}%</b> on every active client. Land <b>${next.clients - clients} more</b> across your network to reach <b>${next.percent}% (${next.rank})</b>.`
      : html`<span class="pic">🏆 </span>You're at the top <b>${rung.percent}%</b> rate (${rung.rank}).`,
  )
}

function row({ name, type, status, monthly_commission }: Referral): Markup {
  const [style, text] = stateOf(status)
  return html`<tr><td class="ac-title" data-no-tr><b>${name}</b></td><td data-label="Type">${type}</td>
    <td data-label="Status"><span><span class="pill ${style}">${text}</span></span></td>
    <td class="num" data-label="You earn/mo">${money(monthly_commission)}</td></tr>`
}
