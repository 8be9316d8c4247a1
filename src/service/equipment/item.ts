import { nameAmong, type Person } from '../../business/people/people'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { pageAll } from '../../core/reading'
import { callNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'

export type Item = Database['public']['Tables']['equipment']['Row']
export interface Register {
  items: Item[]
  people: Person[]
  /** What jobs are called, by id. */
  jobs: Map<string, string>
}

export const CATS = ['Power tool', 'Hand tool', 'Heavy equipment', 'Vehicle', 'Safety gear', 'Instrument', 'Other']

const STATUS = new Map([
  ['available', ['Available', 'paid']],
  ['in_use', ['Checked out', 'unpaid']],
  ['maintenance', ['Maintenance', 'unpaid']],
  ['retired', ['Retired', 'plain']],
  ['lost', ['Lost', 'overdue']],
])

export const statusLabel = (status: string) => STATUS.get(status)?.[0] ?? status

export function statusPill(status: string): Markup {
  return html`<span class="pill ${STATUS.get(status)?.[1] ?? 'plain'}">${statusLabel(status)}</span>`
}

/** The register of a business, by name. */
export function readItems(business: string): Promise<Item[]> {
  return pageAll((from, to) =>
    supa.from('equipment').select('*').eq('employer', business).order('name').order('id').range(from, to),
  )
}

export const jobOf = ({ assigned_job }: Item, { jobs }: Pick<Register, 'jobs'>) => jobs.get(assigned_job ?? '')

/** Who has it. Somebody who no longer works here has lost their name. */
export const holderOf = ({ assigned_to }: Item, people: Person[]) =>
  assigned_to && (nameAmong(people, assigned_to, 'Crew') ?? 'Crew')

/** What an item is found by. */
export function searchText({ name, identifier, category, location }: Item): string {
  return [name, identifier, category, location]
    .map((text) => text ?? '')
    .join(' ')
    .toLowerCase()
}

interface Move {
  action: 'checkout' | 'checkin' | 'service' | 'status'
  status: string
  worker?: string | null
  job?: string | null
  note?: string
  nextService?: string | undefined
}

/** Moves an item on, as long as it is what the page shows. Answers what kept it from that. */
export async function move(
  { id, status: was, assigned_to: holder }: Item,
  { action, status, worker, job, note, nextService }: Move,
) {
  const asked = {
    p_id: id,
    p_was: was,
    p_status: status,
    p_action: action,
    p_worker: worker || undefined,
    p_job: job || undefined,
    p_note: note,
    p_next_service: nextService,
    p_held_by: holder,
  }
  const send = (p_log?: string) => supa.rpc('move_equipment', { ...asked, p_log })
  // Where a tool is tells whether it was moved, but not whether it was serviced.
  const { error } = await (action === 'service' ? callNew('equipment_log', asked, send) : send())
  return error
}

/** The same for a press that asks nothing: what went wrong is said at once. Either way the list is read again. */
export async function moved(item: Item, to: Move, failed: string): Promise<true> {
  const error = await move(item, to)
  if (error) toast(`${failed}: ${explain(error.message)}`)
  return true
}
