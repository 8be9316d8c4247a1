import { html, type Markup } from '../../src/core/html'
import { invitationLink } from '../auth/invitations'
import { spend } from '../limits'
import { letterheadOf } from '../providers/letterhead'
import { isMailAddress, sendMail } from '../providers/messages'
import { keepAllowance } from './allowance'
import { Failure, type FunctionCall, personOf, type ServerFunction, sentOrSaid } from './function'

interface Invited {
  email: string
  business: string
  called: string | null
  kind: 'crew' | 'office' | 'firm'
  tier: string | null
  /** Where the business is reached. */
  inbox: string | null
}

/** Mails somebody the invitation to a crew or an office that a page has stored. */
export const sendInvitation: ServerFunction = async (call) => {
  const { caller, context, body } = call
  const { count } = await context.database.as(caller, (connection) =>
    connection.query(
      'select from worker_invites where id = wf.as_id($1) union all select from staff_invites where id = wf.as_id($1)',
      [String(body.invitation)],
    ),
  )
  if (count === 0) throw new Failure('This invitation was taken up or withdrawn.')
  return mailInvitation(call, String(body.invitation))
}

/**
 * Writes to whoever was invited; that the caller may is asked before. The link in the mail opens an account in their name. So all words
 * are ours, and answers, which often quote them, don't go to the business.
 */
export async function mailInvitation(call: FunctionCall, invitation: string) {
  const { caller, context, body } = call
  const { id: sender, operator } = await personOf(call)
  const { rows } = await context.database.query<Invited>(
    `select email, business, wf.called(business) as called, kind, tier, wf.reply_address(business) as inbox
     from wf.invitations where id = $1`,
    [invitation],
  )
  const invited = rows[0]
  const address = invited && (await invitationLink(context, invitation, invited.email))
  if (!address) throw new Failure('They have joined already.')
  const { email, business, called, kind, inbox } = invited
  if (!isMailAddress(email)) throw new Failure('That isn’t an email address.')
  if (spend(context, [{ key: `invitations of ${email} by ${business}`, most: 5, seconds: 86_400 }]) > 0) {
    throw new Failure('They have been invited five times today. Try again tomorrow.')
  }
  if (!operator) await keepAllowance(call, 'emails', business)
  const aliased = await context.database.as(caller, (connection) =>
    connection.query<{ alias: string | null }>('select my_alias() as alias'),
  )
  const from = await letterheadOf(context, business, called)
  const contact = aliased.rows[0]?.alias ?? inbox ?? ''
  const { tried } = await sendMail(context, {
    to: email,
    subject:
      kind === 'firm' ? `${from.name} has invited you to its team` : `You're invited to join ${from.name} on Wrenfold`,
    text: {
      text: kind === 'firm' ? toFirm(from.name) : [toBusiness(from.name, invited, address)],
      button: { label: kind === 'firm' ? 'Open the invitation' : 'Open Wrenfold', address },
      note: html`If you weren't expecting this, you can ignore this email.${
        isMailAddress(contact) &&
        html` Questions? Write to <a href="mailto:${contact}" style="color:#4d5b5e">${contact}</a> instead of answering here.`
      }`,
    },
    from,
    sender,
    again: body.again === true,
  })
  return sentOrSaid(await tried)
}

const toFirm = (firm: string) => [
  'Hi,',
  `${firm} has invited you to its team, to keep the books of its clients on Wrenfold. Create an account, or sign in if you have one.`,
]

function toBusiness(business: string, { email, kind, tier }: Invited, address: string): Markup {
  const isCrew = kind === 'crew'
  const role = isCrew ? ' to their crew' : tier === 'bookkeeper' ? ' as their bookkeeper' : ' as a team member'
  const shown = address.replace(/^https?:\/\/|\/?\?.*$/g, '')
  return html`<p>Hi,</p>
<p><b>${business}</b> has invited you to join them on <b>Wrenfold</b>${role}.</p>
${isCrew && html`<p>You'll get a mobile <b>time-clock</b> to clock in &amp; out right at the jobsite.</p>`}
<p><b>Get started in about a minute:</b></p>
<ol>
<li>Open <a href="${address}">${shown}</a></li>
<li>Tap <b>Create account</b> and sign up using <b>this email address</b> (${email})</li>
<li>That's it — your account links to ${business} automatically.</li>
</ol>
<p>You have an account already? Sign in there with it, and you read what changes before you join.</p>
<p>Welcome aboard!</p>`
}
