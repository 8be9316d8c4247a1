import { html } from '../../src/core/html'
import { invitationLink } from '../auth/invitations'
import { spend } from '../limits'
import { letterheadOf } from '../providers/letterhead'
import { isMailAddress, sendMail } from '../providers/messages'
import { keepAllowance } from './allowance'
import { Failure, type FunctionCall, personOf, type ServerFunction, sentOrSaid } from './function'
import { type Invited, invitationWords } from './invitation-words'

interface Invitation extends Invited {
  business: string
  called: string | null
  language: string | null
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
  const { rows } = await context.database.query<Invitation>(
    `select email, business, wf.called(business) as called, wf.setup_language(business) as language, kind, tier, wf.reply_address(business) as inbox
     from wf.invitations where id = $1`,
    [invitation],
  )
  const invited = rows[0]
  const address = invited && (await invitationLink(context, invitation, invited.email))
  if (!address) throw new Failure('They have joined already.')
  const { email, business, called, language, inbox } = invited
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
  // Whoever runs the platform has a crew of their own, and writes on its paper.
  const employer = from.business || [null, from.name].includes(called) ? from.name : `${called} (${from.name})`
  const { subject, text, button, note, questions } = invitationWords(language, employer, invited, address)
  const { tried } = await sendMail(context, {
    to: email,
    subject,
    text: {
      text,
      button: { label: button, address },
      note: html`${note}${
        isMailAddress(contact) &&
        html` ${questions[0]} <a href="mailto:${contact}" style="color:#4d5b5e">${contact}</a> ${questions[1]}`
      }`,
    },
    from,
    language,
    sender,
    again: body.again === true,
  })
  return sentOrSaid(await tried)
}
