import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Context } from '../context'

// The mail with an invitation goes to the invited address alone. Its link carries a proof that the inviting page never sees, so
// that whoever signs up by it needs no second mail. Only mails that we write ourselves have it: in the words of somebody else it
// could lead to them. A link that was passed on otherwise has none.

/** The link that a mail of our own has for somebody who was invited. Nothing for an invitation that isn't theirs, or stands no more. */
export async function invitationLink(context: Context, invitation: unknown, to: string): Promise<string | undefined> {
  const kind = await invitedAs(context, invitation, to)
  if (!kind) return undefined
  const query = new URLSearchParams({ invite: String(invitation), proof: proofOf(context, String(invitation), to) })
  return `${context.origin}/app/${kind === 'crew' ? 'worker-login.html' : ''}?${query}`
}

/** Whether somebody came by the link in the mail that their address got. */
export async function isProven(context: Context, invitation: unknown, proof: unknown, email: string): Promise<boolean> {
  if (typeof invitation !== 'string' || typeof proof !== 'string') return false
  const [given, right] = [Buffer.from(proof), Buffer.from(proofOf(context, invitation, email))]
  return (
    given.length === right.length &&
    timingSafeEqual(given, right) &&
    Boolean(await invitedAs(context, invitation, email))
  )
}

function proofOf({ secret }: Context, invitation: string, email: string): string {
  const text = `invitation ${invitation} ${email.trim().toLowerCase()}`
  return createHmac('sha256', secret).update(text).digest('base64url')
}

/** To the crew, the office or a firm; nothing when there is no such invitation of this address. */
async function invitedAs({ database }: Context, invitation: unknown, email: string): Promise<string | undefined> {
  const { rows } = await database.query<{ kind: string }>(
    'select kind from wf.invitations where id = wf.as_id($1) and email = lower(trim($2))',
    [typeof invitation === 'string' ? invitation : null, email],
  )
  return rows[0]?.kind
}
