/*
 * Asks for a customer's address in a dialog, mails that the crew is coming, and keeps the address
 * on the job. The job is read first, since the dialog and the letter both draw on it. `recipient`
 * is shared between the dialog's `save` and the steps after it. A cancelled dialog ends everything
 * before the job is written to.
 */
import { emailOf } from '../../business/customers/customers'
import { fmtClock } from '../../business/hours'
import { notifyEmail } from '../../business/messages'
import { businessName } from '../../business/people/names'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { toast } from '../../core/toast'
import { readJob, type StoredJob } from './reading'

/** Mails a customer that somebody is on the way. */
export async function tellClient(id: string, business: string): Promise<void> {
  const job = await readJob(id).catch(() => null)
  if (!job) return void toast("Couldn't load that job.")
  const { customer_name, address } = job
  // The address kept on the job wins over the customer's own. A failed lookup just leaves the
  // field empty to be filled in by hand.
  let recipient = job.weekly_update_email || (await emailOf(job, business).catch(() => ''))
  const entered = await openDialog({
    title: "📲 Tell the client you're on the way",
    note: `Send ${customer_name || 'the client'} a heads-up that your crew is heading to ${address || 'the site'} today.`,
    okText: 'Send',
    fields: [{ name: 'to', label: 'Client email', type: 'email', value: recipient, required: true }],
    async save({ to }) {
      recipient = to.trim()
      const sender = (await businessName(business)) || 'Your crew'
      const { ok, error } = await notifyEmail(recipient, `${sender} — your crew is on the way`, () =>
        letter(job, sender),
      )
      // A returned sentence stands for failure, no return value for success.
      if (!ok) return `Couldn't send: ${error ? explain(error) : 'check your email setup in Settings.'}`
    },
  })
  if (!entered) return
  await supa.from('jobs').update({ weekly_update_email: recipient }).eq('id', id)
  toast(`✓ Sent to ${recipient}`)
}

function letter({ customer_name, address, name, ...job }: StoredJob, sender: string): Markup {
  const [start, end] = [job.scheduled_start_time, job.scheduled_end_time].map(fmtClock)
  // Without a start the letter says "today", even if an end is set; an end is named only after a
  // start.
  const time = start ? ` between ${start}${end ? ` and ${end}` : ''}` : ' today'
  return html`<p>Hi${customer_name && ` ${customer_name}`},</p>
<p>Good news — your crew from <b>${sender}</b> is on the way${address && html` to <b>${address}</b>`}${time}.</p>
${name && html`<p><b>Job:</b> ${name}</p>`}
<p>See you soon!</p>
<p class="muted">— ${sender}</p>`
}
