import { logAdmin } from '../../business/audit'
import { explain } from '../../core/failure'
import { hasSent } from '../../core/has-sent'
import { writeResilient } from '../../core/tolerant-write'
import type { Incident } from './register'

/** What the office does about an incident. Answers whether there is something new to see. */
export async function answerIncident({ id, corrective_action, status, description }: Incident): Promise<boolean> {
  const standing = status && status !== 'open' ? 'resolved' : 'open'
  return hasSent({
    title: 'Corrective action',
    note: `${description ? `${description}\n` : ''}What's being done so this close call doesn't become a real injury?`,
    fields: [
      {
        name: 'action',
        label: 'Corrective action taken',
        type: 'textarea',
        value: corrective_action,
        placeholder: 'e.g. Mopped & posted a wet-floor sign; retrained crew on ladder placement',
      },
      {
        name: 'status',
        label: 'Status',
        type: 'select',
        value: standing,
        options: [
          { value: 'open', label: '⏳ Keep open' },
          { value: 'resolved', label: '✓ Mark resolved' },
        ],
      },
    ],
    okText: 'Save',
    async save(entered) {
      const resolved = entered.status === 'resolved'
      const action = entered.action.trim() || null
      // Somebody else may have answered the other half meanwhile.
      const change = {
        ...(action !== corrective_action && { corrective_action: action }),
        ...(entered.status !== standing && {
          status: entered.status,
          resolved_at: resolved ? new Date().toISOString() : null,
        }),
      }
      if (!Object.keys(change).length) return null
      const written = await writeResilient('incidents', change, { id })
      if (written.error) return `Couldn't save: ${explain(written.error.message)}`
      if (!written.id) return "Couldn't save: you may only look here."
      void logAdmin('resolve_incident', 'incident', id, resolved ? 'resolved' : 'actioned')
      return null
    },
  })
}
