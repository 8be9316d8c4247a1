/*
 * Shows the trail of what operators did, read in one go and drawn as a plain table without
 * buttons. The words for an action are sought in OWN_WORDS first, then in auditWords, and failing
 * both the raw code is shown. So agency_link reads "Linked bookkeeper to client".
 */
import { auditWords } from '../../business/audit-words'
import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'

/**
 * Taken from the generated database types, so read needs no cast.
 */
type Entry = Database['public']['Functions']['operators_trail']['Returns'][number]

/** What is called otherwise here than in the history of a record. */
const OWN_WORDS = new Map([
  ['send_invoice', 'Sent invoice'],
  ['agency_link', 'Linked bookkeeper to client'],
])

const log = view<Entry[]>({
  id: 'view-audit',
  ofRecord: true,
  unread: 'The audit log could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('operators_trail')
    if (error) throw new Error(error.message)
    return data
  },
  draw(entries) {
    // The note about an empty log stands outside the table, so it is switched here and not drawn
    // as a row.
    $('audit-empty')!.hidden = entries.length > 0
    draw(
      $('audit-list'),
      html`${entries.map(
        ({ created_at, actor_name, action, target }) => html`<tr>
        <td class="ac-lead date">${fmtDate(created_at)} ${fmtTime(created_at)}</td>
        <td class="ac-lead" data-no-tr><b>${actor_name || '—'}</b></td>
        <td class="ac-title">${OWN_WORDS.get(action ?? '') ?? auditWords(action ?? '') ?? action}</td>
        <td data-label="Target" data-no-tr>${target}</td></tr>`,
      )}`,
    )
  },
  blank: () => $('audit-list')!.replaceChildren(),
})

/** What the people who run the platform did, the latest first. */
export function startAuditLog(): void {
  lazyView('audit-list', () => log.open(''))
}
