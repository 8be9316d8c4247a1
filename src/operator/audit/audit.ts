import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'

type Entry = Database['public']['Functions']['operators_trail']['Returns'][number]

const ACTIONS = new Map([
  ['impersonate', 'Opened full account'],
  ['delete_invoice', 'Deleted invoice'],
  ['record_payment', 'Recorded payment'],
  ['mark_paid', 'Marked paid'],
  ['mark_unpaid', 'Marked unpaid'],
  ['promote_admin', 'Promoted to admin'],
  ['remove_admin', 'Removed admin'],
  ['suspend_client', 'Suspended account'],
  ['enable_client', 'Re-enabled account'],
  ['lock', 'Locked account'],
  ['unlock', 'Unlocked account'],
  ['convert_estimate', 'Converted estimate → invoice'],
  ['convert_workorder', 'Converted work order → invoice'],
  ['reject_workorder', 'Rejected work order'],
  ['order_materials', 'Approved & ordered materials'],
  ['send_invoice', 'Sent invoice'],
  ['reset_login', 'Sent login reset'],
  ['agency_link', 'Linked bookkeeper to client'],
  ['secret_set', 'Set a service key'],
  ['cohort_add', 'Added a target contractor'],
  ['cohort_edit', 'Edited a target contractor'],
  ['cohort_stage', 'Moved a target contractor on'],
  ['owner_digest_sent', 'Mailed the board of the first ten'],
  ['connection_fee_schedule', 'Published connection fees'],
  ['homeowner_payout', 'Recorded a payout to a homeowner'],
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
    $('audit-empty')!.hidden = entries.length > 0
    draw(
      $('audit-list'),
      html`${entries.map(
        ({ created_at, actor_name, action, target }) => html`<tr>
        <td class="ac-lead date">${fmtDate(created_at)} ${fmtTime(created_at)}</td>
        <td class="ac-lead" data-no-tr><b>${actor_name || '—'}</b></td>
        <td class="ac-title">${ACTIONS.get(action ?? '') ?? action}</td>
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
