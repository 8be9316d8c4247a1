/*
 * Reads two summaries, one of the marketplace and one of the homeowners' application, and draws
 * them as a row of tiles and a table by trade. `read` merges both into one `Overview`, which
 * `draw` turns into tiles through `stepsOf` and `homeApp`. The lists of connections and of posted
 * jobs call `funnel.load()` after they change something, so the totals follow.
 */
import { supa } from '../../core/client'
import { fixed } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { counted, dollars } from '../words'
import { percent, type Tile, tiles } from './tiles'

interface Overview {
  jobs_total: number
  jobs_30d: number
  jobs_open: number
  jobs_with_interest: number
  interests: number
  connections: number
  quoted: number
  hires: number
  contractors_accepting: number
  fee_due: number
  fee_paid: number
  by_trade: { trade: string; jobs: number; interests: number; connections: number }[]
  /** What the homeowners' own application tells of itself. */
  home: Record<string, number> | null
}

/** What becomes of the jobs, and what that brings. */
export const funnel = view<Overview>({
  id: 'mkt-funnel',
  ofRecord: true,
  unread: 'The funnel could not be loaded.',
  async read() {
    // Both calls run at once, but they fail differently. An error in the first rejects the whole
    // read, while one in the second only leaves `home` null, and `draw` then leaves out that tile.
    const [overview, home] = await Promise.all([
      supa.rpc('admin_marketplace_overview').throwOnError(),
      supa.rpc('admin_home_overview'),
    ])
    return { ...overview.data, home: home.data }
  },
  draw(all) {
    draw($('mkt-funnel-tiles'), tiles([...stepsOf(all), ...(all.home ? [homeApp(all.home)] : [])]))
    draw(
      $('mkt-trades-list'),
      all.by_trade.length
        ? html`${all.by_trade.map(
            ({ trade, jobs, interests, connections }) =>
              html`<tr><td>${trade}</td><td class="num">${jobs}</td><td class="num">${interests}</td><td class="num">${connections}</td></tr>`,
          )}`
        : html`<tr><td colspan="4">No jobs yet.</td></tr>`,
    )
  },
  // Both places that `draw` fills have to be emptied here, or figures from an earlier read would
  // stay in one of them.
  blank() {
    for (const place of ['mkt-funnel-tiles', 'mkt-trades-list']) $(place)!.replaceChildren()
  },
})

/**
 * Each tile is a label, a value and a remark. A remark that divides is guarded by `> 0`, so
 * without jobs or hires it is false instead of a division by zero. With $75 paid, $25 due and 4
 * hires, the cost per hire is (75 + 25) / 4 = $25: fees still owed count as well.
 */
function stepsOf(all: Overview): Tile[] {
  const { jobs_total: jobs, interests, connections, hires, fee_due: due, fee_paid: paid } = all
  return [
    ['Jobs posted', jobs, `${all.jobs_30d} in 30 d · ${all.jobs_open} open`],
    ['Jobs with interest', all.jobs_with_interest, `${percent(all.jobs_with_interest, jobs)} of posts`],
    ['Interest shown', interests, jobs > 0 && `${fixed(interests / jobs, 1)} per job`],
    ['Connections', connections, `shortlist rate ${percent(connections, interests)}`],
    ['Quoted', all.quoted, `${percent(all.quoted, connections)} of connections`],
    ['Hired', hires, `hire rate ${percent(hires, connections)}`],
    [
      'Fees due / paid',
      `${dollars(due)} / ${dollars(paid)}`,
      hires > 0 && `cost per hire ${dollars((paid + due) / hires)}`,
    ],
    ['Contractors accepting', all.contractors_accepting],
  ]
}

function homeApp(home: Record<string, number>): Tile {
  // A count that the answer lacks is read as 0, so the tile never shows "undefined".
  const n = (name: string) => home[name] ?? 0
  const parts = [
    `${counted(n('requests_to_contractor'), 'request')} to contractors`,
    `${n('requests_to_marketplace')} to marketplace`,
    `${n('contractors_opted_out')} opted out`,
    counted(n('managers'), 'manager'),
    counted(n('occupants'), 'occupant'),
    `${n('issues_open')}/${n('issues')} issues open`,
    counted(n('projects'), 'project'),
  ]
  return [
    'Wrenfold Home',
    `${counted(n('homeowners'), 'homeowner')} · ${counted(n('homes'), 'home')}`,
    parts.join(' · '),
  ]
}
