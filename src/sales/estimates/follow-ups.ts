/*
 * Sends follow-up mails for estimates that still await an answer, to one customer or to all who
 * can be reached, and offers the batch button beside the list. Both ways read the estimate again
 * just before writing, leave it alone unless it is still pending, and then go through the same
 * send step. That step needs a working customer link first, then mails, and stamps the estimate
 * only once the mail went out.
 */
import { notifyEmail, type SendResult } from '../../business/messages'
import { businessName } from '../../business/people/names'
import { documentLink } from '../../business/share/link'
import { ownToken } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { offerBeside } from '../../core/lists/tools'
import { toast } from '../../core/toast'
import { type Estimate, isPending, lineFor, priceRange, type WholeEstimate } from './estimate'
import { wholeEstimate } from './reading'

const ANSWERED = 'Nothing was sent: this estimate has been answered or billed meanwhile, or has expired.'

/** Writes to one customer, who is asked for when the estimate names no address. */
export async function followUp(estimate: WholeEstimate): Promise<void> {
  // An address of only spaces trims to '' and so counts as missing, which brings up the dialog.
  const email = estimate.customer_email?.trim() || (await askEmail(estimate))
  if (!email) return
  // The customer may have answered since the list was read, or while the address was typed.
  const now = await wholeEstimate(estimate.id)
  if (!isPending(now)) return toast(ANSWERED)
  // The mail takes its number and price from the fresh reading, but goes to the address settled
  // before it.
  const { ok, error } = await send(now, email)
  toast(ok ? `Follow-up emailed to ${email} ✓` : `Couldn't send: ${error || 'check your email setup in Settings.'}`)
}

async function askEmail(estimate: WholeEstimate): Promise<string> {
  const values = await openDialog({
    title: 'Follow up on estimate',
    note: `${lineFor(estimate)}\nWhich customer email should this follow-up go to?`,
    fields: [{ name: 'email', label: 'Customer email', type: 'email', required: true }],
    okText: 'Send follow-up',
  })
  // When the dialog gives back no values this is '', at which followUp stops without a message.
  return values?.email.trim() ?? ''
}

/** `business` spares a batch reading its name each time. Without a link that works nothing is sent. */
async function send(estimate: WholeEstimate, email: string, business?: string): Promise<SendResult> {
  // A rejected request becomes null, so it ends in the same error result as a missing token and a
  // batch can count it and go on.
  const token = await ownToken('estimates', estimate.id).catch(() => null)
  if (!token)
    return { ok: false, error: "the customer's link could not be saved. Check your connection, then try again." }
  // Only null or undefined leads to a lookup; an empty name passed in is kept, and the mail then
  // has no signature line.
  const sender = business ?? (await businessName(estimate.owner))
  const message = () => followUpMail(estimate, documentLink('estimate', token), sender)
  const result = await notifyEmail(email, `Following up on your estimate ${estimate.number ?? ''}`, message)
  // This comes after the mail because the list shows sent_at as the day of sending; a failed mail
  // leaves the former date.
  if (result.ok) await supa.from('estimates').update({ sent_at: new Date().toISOString() }).eq('id', estimate.id)
  return result
}

function followUpMail(estimate: WholeEstimate, link: string, business: string): Markup {
  const { customer_name, number } = estimate
  return html`<p>Hi${customer_name && ` ${customer_name}`},</p>
<p>Just following up on your estimate <b>${number}</b> for <b>${priceRange(estimate as Estimate)}</b>. Whenever you're ready, you can review it and accept online here:</p>
<p><a href="${link}">Review &amp; accept your estimate</a></p>
<p>Happy to answer any questions. Thank you!</p>
${business && html`<p class="muted">— ${business}</p>`}`
}

const isReachable = ({ customer_email }: Pick<Estimate, 'customer_email'>) => Boolean(customer_email?.trim())

/** Offers to write to everybody who hasn't answered, beside the list's filter. */
export async function showFollowUps(business: string): Promise<void> {
  // The day comes from this device. Without data both counts fall back to 0, so no button is
  // offered.
  const { data } = await supa.rpc('pending_estimates', { p_owner: business, p_today: today10() })
  offerFollowUps(data ?? {})
}

/**
 * With count 5 and reachable 3 the button says (3) and the note "2 pending have no email". With
 * reachable 0 there is neither, whatever the count.
 */
export function offerFollowUps({ count = 0, reachable = 0 }: { count?: number; reachable?: number }): void {
  const rest = count - reachable
  offerBeside(
    'est-followup-all',
    reachable > 0 &&
      html`<button type="button" class="mini" data-do="followUpAll">${pictured(`📧 Follow up on all pending (${reachable})`)}</button>
        ${rest > 0 && html`<small class="muted">${rest} pending ${rest === 1 ? 'has' : 'have'} no email</small>`}`,
  )
}

/** Writes to each of them, one after the other. False when nothing was done. */
export async function followUpAll(waiting: Estimate[], button: HTMLElement): Promise<boolean> {
  const pending = waiting.filter(isReachable)
  if (!pending.length) return false
  const title = `Email a follow-up to ${pending.length} pending estimate customer${pending.length === 1 ? '' : 's'}?`
  if (!(await openDialog({ title, okText: 'Continue' }))) return false
  // Changed only after consent, so a declined dialog leaves the button as it was. On true the
  // caller loads the list again.
  button.textContent = 'Sending…'
  await followUpEach(pending)
  return true
}

/**
 * Of five estimates, one answered meanwhile, one unreadable and three mailed give "Sent 3
 * follow-ups · 1 couldn't send": the answered one is in neither number.
 */
async function followUpEach(pending: Estimate[]): Promise<void> {
  let business: string | undefined
  let sent = 0
  let failed = 0
  for (const { id } of pending) {
    // Whoever answered since the list was read isn't asked again.
    const estimate = await wholeEstimate(id).catch(() => null)
    // An estimate that couldn't be read is null and passes this line on purpose, to be counted as
    // failed below.
    if (estimate && !isPending(estimate)) continue
    // Looked up once and used for the whole batch, which therefore has to belong to a single
    // business.
    if (estimate) business ??= await businessName(estimate.owner)
    const result = estimate && (await send(estimate, estimate.customer_email?.trim() ?? '', business))
    if (result?.ok) sent++
    else failed++
  }
  toast(`✓ Sent ${sent} follow-up${sent === 1 ? '' : 's'}${failed ? ` · ${failed} couldn't send` : ''}.`)
}
