/*
 * Shows the activity feed of the platform tab, which can be narrowed by business and by module.
 * The two selects in the page are the filter's only state: the read takes their values at the
 * moment it runs, so a change merely has to load the view again. The rows then replace what the
 * feed held.
 */
import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { offerBusinesses } from '../accounts'

interface Deed {
  created_at: string
  client: string | null
  actor_name: string | null
  actor_role: string | null
  module: string | null
  description: string | null
}

/**
 * The empty value of an "all" option becomes undefined, which JSON leaves out, so no filter is
 * sent for it.
 */
const chosen = (filter: string) => $<HTMLSelectElement>(`tal-${filter}`)!.value || undefined

/** What people do in their businesses, the latest first. */
export const activity = view<Deed[]>({
  id: 'pl-activity',
  ofRecord: true,
  unread: 'Couldn’t load activity.',
  async read() {
    // The client reports a failure in error instead of rejecting, so it has to be thrown for the
    // read to count as failed.
    const { data, error } = await supa.rpc('platform_activity', {
      p_client: chosen('client'),
      p_module: chosen('module'),
    })
    if (error) throw new Error(error.message)
    return data as unknown as Deed[]
  },
  // A null client and a null or empty actor name show as a dash. With no deeds, a single row says
  // so in place of an empty table.
  draw(deeds) {
    draw(
      $('tal-feed'),
      html`${deeds.map(
        ({ created_at, client, actor_name, actor_role, module, description }) => html`<tr>
        <td class="date" data-label="When">${fmtDate(created_at)} ${fmtTime(created_at)}</td>
        <td data-label="Client" data-no-tr>${client ?? '—'}</td>
        <td data-label="Who"><div><span data-no-tr>${actor_name || '—'}</span>${actor_role && html` <span class="pill plain">${actor_role}</span>`}</div></td>
        <td data-label="Module"><span class="pill plain module" data-module="${module}">${module}</span></td>
        <td data-label="Activity" data-no-tr>${description}</td></tr>`,
      )}${deeds.length === 0 && html`<tr data-nohit><td colspan="5">No activity recorded yet.</td></tr>`}`,
    )
  },
  blank: () => $('tal-feed')!.replaceChildren(),
})

/**
 * To be called once, since another call would add a second listener to both selects and load twice
 * per change.
 */
export function wireActivity(): void {
  for (const filter of ['client', 'module']) $(`tal-${filter}`)!.addEventListener('change', () => activity.load())
}

/** Names the businesses anew: one may have signed up meanwhile. */
export function openActivity(): void {
  offerBusinesses('tal-client', 'All clients')
  void activity.open('')
}
