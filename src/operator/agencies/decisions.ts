import { logAdmin } from '../../business/audit'
import { saying } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { toast } from '../../core/toast'

interface Kind {
  procedure: 'admin_decide_vertical_change' | 'admin_decide_agent_promotion'
  /** What it is called before the word "request". */
  called: string
  /** How the audit log names the decision, and what it was about. */
  logged: string
  about: string
}

/** Approves or rejects what people have asked for. */
export function decisions({ procedure, called, logged, about }: Kind) {
  const decide = async (id: string, approve: boolean, button: HTMLElement) => {
    const call = async () => supa.rpc(procedure, { p_id: id, p_approve: approve, p_note: '' })
    const { error } = await saying(button, approve ? 'Approving…' : 'Rejecting…', call)
    if (error) toast(`Couldn't decide: ${explain(error.message)}`)
    else void logAdmin(`${logged}_${approve ? 'approved' : 'rejected'}`, about, id)
    return true
  }
  return {
    approve: (id: string, _all: unknown, button: HTMLElement) => decide(id, true, button),
    async reject(id: string, _all: unknown, button: HTMLElement) {
      const question = { title: `Reject this ${called} request?`, okText: 'Reject', danger: true }
      return (await openDialog(question)) !== null && decide(id, false, button)
    },
  }
}
