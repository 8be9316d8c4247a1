/*
 * Turns one option of an estimate into a work order for the crew. The option is settled first;
 * then a dialog confirms and, where the estimate has no job, also asks for one. The order is
 * stored from within that dialog, and its id and job are kept in variables outside it, from which
 * the audit entry and the closing toast are made.
 */
import { logAudit } from '../../business/audit'
import { offerJobs } from '../../business/jobs/choices'
import { supa } from '../../core/client'
import { type Field, openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { callNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { askOption, optionAt } from './choose-option'
import type { WholeEstimate } from './estimate'

/** Hands the scope of one option to the crew. False when the person thinks better of it. */
export async function orderWork(estimate: WholeEstimate): Promise<boolean> {
  const { id, number } = estimate
  const p_option = await askOption(estimate, {
    title: 'Which option becomes the work order?',
    note: 'This estimate has multiple options — pick the scope to send to the crew.',
  })
  if (p_option === null) return false
  // Set in save, but declared out here because the audit entry needs it after the dialog has
  // closed.
  let p_order = ''
  let p_job = estimate.job_id
  const made = await openDialog({
    title: `Create a work order from ${number || 'estimate'}?`,
    note: 'Your crew gets the scope to complete on site (no prices). The estimate stays linked.',
    fields: p_job ? [] : [jobField(estimate)],
    okText: 'Continue',
    async save({ job }) {
      p_job ||= job || null
      // p_seen hands over the option as this page holds it, beside p_option, which names it.
      const order = { p_estimate: id, p_option, p_job, p_seen: optionAt(estimate, p_option) }
      const made = await callNew('work_orders', order, (p_order) =>
        supa.rpc('estimate_to_work_order', { ...order, p_order }),
      )
      p_order = made.id
      return made.error && `Couldn't create the work order: ${explain(made.error.message)}`
    },
  })
  if (!made) return false
  logAudit('work_order', 'created_from_estimate', p_order, `Work order from estimate ${number ?? ''}`)
  // Null here means that neither the estimate nor the dialog named a job.
  const who = p_job ? 'The crew of its job sees it now.' : 'Nobody of the crew sees it: it has no job.'
  toast(`Work order created from ${number || 'estimate'} ✓\n${who} Review it in the office Work Orders queue.`)
  return true
}

/** The crew of a job sees its orders. */
const jobField = ({ owner, customer_id }: WholeEstimate): Field => ({
  name: 'job',
  label: 'Whose crew gets it?',
  type: 'select',
  offer: (select) => offerJobs(select, owner, { none: 'No job yet — only the office sees it', customer: customer_id }),
})
