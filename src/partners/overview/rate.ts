/*
 * Draws two cards: the monthly income from paying referrals, and the place on the commission
 * ladder. The income needs the list of referrals, while the ladder works from the count of active
 * clients in the whole network. `aim` and `explain` word the next step, short and long, and both
 * ask `rungsAt` with the same ladder and count as the meter, so the three agree.
 */
import { rungsAt } from '../../business/partner-links'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'
import { runRate } from '../referrals/referrals'
import { counted, filled } from '../texts'

/** What the partner earns a month as things stand, and the ladder by which it grows. */
export function drawRate(dash: Dashboard): void {
  // Hidden only when the referrals are missing. An empty list still shows the card, with the
  // invitation to refer one client.
  $('mrr-hero')!.hidden = !dash.referrals
  if (dash.referrals) {
    const { active, monthly } = runRate(dash.referrals)
    draw(
      $('mrr-hero'),
      html`<h2><i data-ic="chart"></i><span class="pic">📈 </span>YOUR MONTHLY RUN-RATE</h2>
        <p class="figure">${money(monthly)}/mo</p>
        <p>${
          monthly > 0
            ? `Recurring from your ${counted(active, 'active client')} · ≈ ${money(12 * monthly)}/yr if they stay. Refer one more to grow it.`
            : 'Refer one client and start a monthly income that pays for as long as they stay subscribed.'
        }</p>`,
    )
  }
  const { rung, next } = rungsAt(dash.ladder, dash.network_active_clients)
  // Leaves out a rung that pays the same as the one before it. Rungs of 10, 20, 40 and 40% give
  // three marks, and the last gets a plus because its rate holds from there on. The first rung is
  // compared with `undefined` and so stays.
  const marks = dash.ladder.filter(({ percent }, place) => percent !== dash.ladder[place - 1]?.percent)
  $('rate-hero')!.hidden = false
  draw(
    $('rate-hero'),
    html`<header><h2><span class="pic">🏆 </span>YOUR COMMISSION RATE</h2><span>${aim(dash)}</span></header>
      <p><span class="figure">${rung.percent}%</span> <b>${rung.rank}</b></p>
      <div class="meter"><i style="--v: ${next ? filled(dash.network_active_clients, next.clients) : '100%'}"></i></div>
      <p class="marks">${marks.map(({ percent, clients }, place) => html`<span>${percent}% · ${clients}${place === marks.length - 1 && '+'}</span>`)}</p>
      <p>${explain(dash)}</p>`,
  )
}

/**
 * With 2 clients and a 20% rung at 3 this says "1 more → Navigator 20%". From 10 to 25 clients at
 * an unchanged 40% it names the rank instead, since no higher rate can be promised.
 */
export function aim({ ladder, network_active_clients: clients }: Dashboard): string | Markup {
  const { rung, next } = rungsAt(ladder, clients)
  if (!next) return html`<span class="pic">🏆 </span>${rung.rank} — top flag`
  const prize = next.percent > rung.percent ? `${next.rank} ${next.percent}%` : `${next.rank} rank`
  return `${next.clients - clients} more → ${prize}`
}

export function explain({
  ladder,
  network_active_clients: clients,
  own_active_clients,
  crew_active_clients,
}: Dashboard): string {
  const { rung, next } = rungsAt(ladder, clients)
  const fleet =
    crew_active_clients > 0 ? ` · Fleet: ${own_active_clients} yours + ${crew_active_clients} crew = ${clients}` : ''
  // The top rung has to be dealt with first, because everything below reads `next`.
  if (!next) {
    return `You're a ${rung.rank} — the highest rank in the fleet, holding the maximum ${rung.percent}% recurring on every active client.${fleet}`
  }
  const need = next.clients - clients
  if (next.percent > rung.percent) {
    return `You earn ${rung.percent}% of every active client's plan — every month they stay. Land ${need} more — or recruit a partner who does — to reach ${next.percent}%.${fleet}`
  }
  return `You're at the top ${rung.percent}% rate. Grow your fleet by ${counted(need, 'more network client')} to earn the ${next.rank} flag.${fleet}`
}
