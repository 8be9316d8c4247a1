/*
 * Shows the latest stock movements of a business, newest first, with names in place of ids. The
 * movements are read first, because their ids decide which materials, places, jobs and people have
 * to be looked up. Those four lookups run side by side and end in one map, from which row() and
 * whereOf() take their names.
 */
import { jobNamesOf } from '../../business/jobs/names'
import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { followStock } from './shelves'

/**
 * Movement is the type of a whole table row, but only these columns are read. One that row() is to
 * use has to be added here, as the cast below hides that it is missing.
 */
const COLUMNS = 'id, material_id, delta, kind, job_id, note, created_at, location_id, to_location_id, created_by'
const SHOWN = 40

type Movement = Database['public']['Tables']['stock_movements']['Row']
interface Recent {
  movements: Movement[]
  /** What materials, places, jobs and people are called, by their ids. */
  names: Map<string, string>
}

/** What moved last, wherever that was. */
export const recent = view<Recent>({
  id: 'wh-recent',
  unread: 'The recent movements could not be loaded.',
  async read(business) {
    const { data, error } = await supa
      .from('stock_movements')
      .select(COLUMNS)
      .eq('employer', business)
      .order('created_at', { ascending: false })
      .limit(SHOWN)
    if (error) throw new Error(error.message)
    const movements = data as Movement[]
    // Nulls are dropped and repeated ids asked for once: 'a', null, 'a' becomes just 'a'.
    const named = (table: 'materials' | 'stock_locations', ids: (string | null)[]) =>
      supa
        .from(table)
        .select('id, name')
        .in('id', [...new Set(ids.flatMap((id) => id ?? []))])
    const [materials, places, jobs, people] = await Promise.all([
      named(
        'materials',
        movements.map(({ material_id }) => material_id),
      ),
      named(
        'stock_locations',
        movements.flatMap(({ location_id, to_location_id }) => [location_id, to_location_id]),
      ),
      jobNamesOf(movements.map(({ job_id }) => job_id)),
      namesOf(movements.map(({ created_by }) => created_by)),
    ])
    // A failed lookup of materials or places is not raised. The movements still appear, with a
    // dash or a question mark where the name would stand.
    const things = [...(materials.data ?? []), ...(places.data ?? [])]
    // The ids of four sources share this map, which holds as long as no two of them use the same
    // id.
    return { movements, names: new Map([...things.map(({ id, name }) => [id, name] as const), ...jobs, ...people]) }
  },
  draw(data) {
    const none = html`<tr data-nohit><td colspan="7">No movements yet.</td></tr>`
    draw($('wh-moves'), data.movements.length ? html`${data.movements.map((movement) => row(movement, data))}` : none)
  },
  blank: () => $('wh-moves')!.replaceChildren(),
})
followStock(recent)

function row(movement: Movement, { names }: Recent): Markup {
  const { created_at, material_id, kind, note, created_by } = movement
  // A plus sign is written for gains only; a loss brings its own minus, as in +5 and -5.
  const delta = Number(movement.delta)
  return html`<tr><td class="date ac-lead">${fmtDate(created_at)}<small>${fmtTime(created_at)}</small></td>
    <td class="ac-title"><b data-no-tr>${names.get(material_id) ?? '—'}</b></td>
    <td class="ac-third">${kind}</td>
    <td class="num ac-third"><b class="${delta < 0 ? 'less' : 'more'}">${delta > 0 && '+'}${delta}</b></td>
    <td class="ac-third" data-no-tr>${whereOf(movement, names)}</td>
    <td class="ac-off" data-no-tr>${note}</td>
    <td class="ac-off" data-no-tr>${names.get(created_by ?? '') ?? '—'}</td></tr>`
}

/**
 * A transfer names both ends, with ? for an unknown one. Other kinds name the place, and the job
 * only if the place has no name here.
 */
function whereOf({ kind, location_id, to_location_id, job_id }: Movement, names: Recent['names']): string {
  const named = (id: string | null) => names.get(id ?? '')
  if (kind === 'transfer') return `${named(location_id) ?? '?'} → ${named(to_location_id) ?? '?'}`
  return named(location_id) ?? named(job_id) ?? '—'
}
