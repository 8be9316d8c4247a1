/*
 * Reads the counts of visits, accounts, jobs and replies in one call and draws them as tiles in
 * the order of the steps, from visitor to hire. Below them stands a line with the visitors by
 * page. Most remarks relate a step to an earlier one through `percent`, which gives a dash when
 * there is nothing to divide by.
 */
import { supa } from '../../core/client'
import { fmtMoment } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { counted } from '../words'
import { percent, tiles } from './tiles'

/**
 * Only the two fields that are not plain counts are declared by name. The counts are reached by
 * their names as strings.
 */
interface Traffic extends Record<string, unknown> {
  by_page_7d: Record<string, number> | null
  as_of: string
}

/** Who comes to the marketplace, and how far each step carries them. */
export const traffic = view<Traffic>({
  id: 'mkt-traffic',
  ofRecord: true,
  unread: 'The visitors could not be loaded.',
  async read() {
    const { data } = await supa.rpc('admin_marketplace_traffic').throwOnError()
    return data
  },
  draw(counts) {
    // The cast checks nothing, and the compiler does not notice a misspelt name. Each name used
    // below has to match one that the database function returns.
    const n = (name: string) => counts[name] as number
    // Null gives an empty list, and the line below the tiles then says that no visits are
    // recorded.
    const pages = Object.entries(counts.by_page_7d ?? {})
    // With 120 accounts, 30 of which posted a job, the third tile says "25% of accounts"; with no
    // accounts it says "—".
    draw(
      $('mkt-traffic-tiles'),
      html`${tiles([
        ['Visitors, 7 days', n('visitors_7d'), `${counted(n('visits_7d'), 'visit')} · ${n('visitors_30d')} in 30 d`],
        ['Homeowner accounts', n('homeowners_total'), `${n('homeowners_7d')} new in 7 d`],
        [
          'Posted a job',
          n('homeowners_posted'),
          `${percent(n('homeowners_posted'), n('homeowners_total'))} of accounts · ${counted(n('jobs_total'), 'job')}, ${n('jobs_open')} open`,
        ],
        ['Jobs that reached a business', n('jobs_matched'), `${percent(n('jobs_matched'), n('jobs_total'))} of jobs`],
        [
          'Jobs opened by a business',
          n('jobs_opened'),
          `${counted(n('job_opens_total'), 'open')} by ${counted(n('contractors_opening'), 'business', 'businesses')}`,
        ],
        ['Jobs with interest', n('jobs_with_interest'), counted(n('interests_total'), 'reply', 'replies')],
        [
          'Jobs with an estimate',
          n('estimates_total'),
          `${percent(n('estimates_total'), n('interests_total'))} of replies priced`,
        ],
        ['Connections', n('connections_total'), counted(n('messages_total'), 'message')],
        ['Hired', n('hires_total'), `${percent(n('hires_total'), n('connections_total'))} of connections`],
      ])}
      <p class="note">Visitors by page, 7 days: ${
        pages.length
          ? pages.map(([page, count], at) => html`${at > 0 && ' · '}${page} <b>${count}</b>`)
          : 'no page visits recorded yet'
      } · ${counted(n('contractors_accepting'), 'business', 'businesses')} accepting connections · as of ${fmtMoment(counts.as_of)}</p>`,
    )
  },
  blank: () => $('mkt-traffic-tiles')!.replaceChildren(),
})
