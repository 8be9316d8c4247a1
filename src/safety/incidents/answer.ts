/*
 * Lets the office write down the corrective action for an incident and keep it open or resolve it.
 * Saving sends just the halves that were changed, together with the values last known. When the
 * database answers with data, that is taken as somebody else's answer: the dialog says so, and the
 * next Save goes out against those newer values.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { hasSent } from '../../core/has-sent'
import type { Incident } from './register'

/** What the office does about an incident. Answers whether there is something new to see. */
export async function answerIncident({ id, corrective_action, status, description }: Incident): Promise<boolean> {
  // The select knows two states, so a status such as closed shows as resolved. Save compares with
  // this value and not with the raw status, so leaving the select alone never turns closed into
  // resolved.
  const standing = status && status !== 'open' ? 'resolved' : 'open'
  let known = { corrective_action, status }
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
      // An emptied field becomes null and so equals an action that was missing before.
      const action = entered.action.trim() || null
      // Somebody else may have answered the other half meanwhile.
      const change = {
        ...(action !== corrective_action && { corrective_action: action }),
        ...(entered.status !== standing && { status: entered.status }),
      }
      // Saving an untouched dialog sends no request and writes no audit entry.
      if (!Object.keys(change).length) return null
      const { data, error } = await supa.rpc('answer_incident', { p_incident: id, p_known: known, p_change: change })
      if (error) return `Couldn't save: ${explain(error.message)}`
      if (data) {
        // Without this a second Save would be turned down for the same reason again. The change
        // itself is still worked out against the values from when the dialog opened, so the same
        // input sends the same fields.
        known = data as typeof known
        return answeredBySomebody(known)
      }
      void logAdmin('resolve_incident', 'incident', id, entered.status === 'resolved' ? 'resolved' : 'actioned')
      return null
    },
  })
}

/** Whoever was second decides which answer stands: theirs is still in the dialog. */
function answeredBySomebody({ corrective_action, status }: Pick<Incident, 'corrective_action' | 'status'>): string {
  const said = corrective_action ? `“${corrective_action}”` : 'no action'
  const now = status === 'open' ? 'still open' : 'resolved'
  return `Not saved: somebody else has answered this meanwhile. It now says ${said} and is ${now}. Press Save again to put your answer in its place.`
}
