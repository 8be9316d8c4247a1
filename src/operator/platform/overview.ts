/*
 * Shows the totals of all businesses and the accounts that came last. A single remote call
 * delivers everything; the name lists then steer both drawing and blanking, so the same elements
 * are filled and emptied. Money is handed on per currency, while the counts are plain numbers.
 */
import { supa } from '../../core/client'
import { fmtCount, fmtDate } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { showSum } from '../currencies'

interface Overview {
  clients: number
  workers: number
  staff: number
  suspended: number
  on_clock: number
  /** In each currency, most of it first. */
  sums: { currency: string; billed: number; collected: number; outstanding: number }[]
  recent: { id: string; name: string; role: string | null; created_at: string | null }[]
}

/**
 * These names serve twice: as the field of a sum and, after "pl-", as the id of the element that
 * shows it.
 */
const SUMS = ['billed', 'collected', 'outstanding'] as const
const COUNTS = ['clients', 'workers', 'staff', 'suspended', 'onclock'] as const

/** All businesses together, and who came last. */
export const overview = view<Overview>({
  id: 'pl-overview',
  ofRecord: true,
  unread: "The platform's figures could not be loaded.",
  async read() {
    const { data, error } = await supa.rpc('platform_overview')
    if (error) throw new Error(error.message)
    return data as unknown as Overview
  },
  draw(all) {
    // The element is called "onclock" but the field on_clock, so the value is offered under the
    // element's name and one loop can serve all the counts.
    const counts = { ...all, onclock: all.on_clock }
    for (const name of SUMS) showSum(`pl-${name}`, all.sums, (sum) => sum[name])
    for (const name of COUNTS) $(`pl-${name}`)!.textContent = fmtCount(counts[name])
    draw(
      $('pl-recent'),
      html`${all.recent.map(({ name, role, created_at }) => html`<tr><td data-no-tr><b>${name}</b></td><td>${role || '—'}</td><td class="date">${fmtDate(created_at)}</td></tr>`)}`,
    )
  },
  blank() {
    for (const name of [...SUMS, ...COUNTS]) $(`pl-${name}`)!.textContent = '—'
  },
})
