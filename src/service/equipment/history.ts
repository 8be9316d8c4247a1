/*
 * Shows the log of one tool in a dialog. The entries are read first and turned into lines of
 * action, person, moment and note; the dialog opens only when the reading worked, and otherwise a
 * short message takes its place.
 */
import { nameAmong, type Person } from '../../business/people/people'
import { supa } from '../../core/client'
import { fmtMoment } from '../../core/format'
import { html } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { toast } from '../../core/toast'
import type { Item } from './item'

/**
 * Because the log is sorted by time before it is cut, it is the oldest entries beyond this number
 * that are left out.
 */
const LATEST = 40
/**
 * An action that isn't listed here is shown by its stored word.
 */
const ACTIONS = new Map([
  ['create', '➕ Added'],
  ['checkout', '📤 Checked out'],
  ['checkin', '📥 Checked in'],
  ['service', '🛠 Service'],
  ['status', '🏷 Status'],
  ['note', '📝 Note'],
])

/** Where a tool has been, the latest first. */
export async function showHistory({ id, name }: Item, people: Person[]): Promise<void> {
  const { data, error } = await supa
    .from('equipment_log')
    .select('action, at, worker, note')
    .eq('equipment_id', id)
    .order('at', { ascending: false })
    .limit(LATEST)
  if (error) return toast('The history could not be loaded. Check your connection, then try again.')
  const events = data.map(({ action, at, worker, note }) => {
    // An entry without a worker names nobody. A worker for whom no name is found reads "crew", so
    // the arrow never points at nothing.
    const who = worker && html` → ${nameAmong(people, worker, 'Crew') ?? 'crew'}`
    // A missing note is dropped before joining, so no dot is left hanging after the moment.
    return html`<li><b>${pictured(ACTIONS.get(action) ?? action)}</b>${who}
      <small>${[fmtMoment(at), note].filter(Boolean).join(' · ')}</small></li>`
  })
  showModal(html`<section class="dlg">
    <h2>${pictured(`🕘 History — ${name}`)}</h2>
    ${events.length ? html`<ol class="asset-history">${events}</ol>` : html`<p class="note">No history yet.</p>`}
    <footer><button type="button" class="btn quiet" data-cancel>Close</button></footer></section>`)
}
