import { logAudit } from '../../business/audit'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { toast } from '../../core/toast'
import { askOption } from './choose-option'
import type { WholeEstimate } from './estimate'

/** Hands the scope of one option to the crew. False when the person thinks better of it. */
export async function orderWork(estimate: WholeEstimate): Promise<boolean> {
  const { id, number } = estimate
  const p_option = await askOption(estimate, {
    title: 'Which option becomes the work order?',
    note: 'This estimate has multiple options — pick the scope to send to the crew.',
  })
  if (p_option === null) return false
  const p_order = uuid()
  const made = await openDialog({
    title: `Create a work order from ${number || 'estimate'}?`,
    note: 'Your crew gets the scope to complete on site (no prices). The estimate stays linked.',
    okText: 'Continue',
    async save() {
      const { error } = await supa.rpc('estimate_to_work_order', { p_estimate: id, p_option, p_order })
      return error && `Couldn't create the work order: ${explain(error.message)}`
    },
  })
  if (!made) return false
  logAudit('work_order', 'created_from_estimate', p_order, `Work order from estimate ${number ?? ''}`)
  toast(`Work order created from ${number || 'estimate'} ✓\nReview it in the office Work Orders queue.`)
  return true
}
