import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Context } from '../context'

// The mail with an invitation goes to the invited address alone. Its link carries a proof that the inviting page never sees, so
// that whoever signs up by it needs no second mail. A link that was passed on otherwise has none.

const LINK = /href="([^"]+\/app\/(?:worker-login\.html)?\?invite=([0-9a-f-]{36}))"/g

/** Adds the proof to the links in a mail that lead here with an invitation of its recipient. */
export async function withProof(context: Context, html: string, to: string): Promise<string> {
  let text = html
  for (const [, address, invitation] of html.matchAll(LINK)) {
    if (!address!.startsWith(`${context.origin}/app/`) || !(await isInvited(context, invitation!, to))) continue
    const proof = proofOf(context, invitation!, to)
    text = text.replace(`href="${address}"`, () => `href="${address}&amp;proof=${proof}"`)
  }
  return text
}

/** The link that a mail of our own has for somebody who was invited. Nothing for an invitation that isn't theirs, or stands no more. */
export async function invitationLink(context: Context, invitation: unknown, to: string): Promise<string | undefined> {
  if (typeof invitation !== 'string' || !(await isInvited(context, invitation, to))) return undefined
  return `${context.origin}/app/?${new URLSearchParams({ invite: invitation, proof: proofOf(context, invitation, to) })}`
}

/** Whether somebody came by the link in the mail that their address got. */
export async function isProven(context: Context, invitation: unknown, proof: unknown, email: string): Promise<boolean> {
  if (typeof invitation !== 'string' || typeof proof !== 'string') return false
  const [given, right] = [Buffer.from(proof), Buffer.from(proofOf(context, invitation, email))]
  return given.length === right.length && timingSafeEqual(given, right) && isInvited(context, invitation, email)
}

function proofOf({ secret }: Context, invitation: string, email: string): string {
  const text = `invitation ${invitation} ${email.trim().toLowerCase()}`
  return createHmac('sha256', secret).update(text).digest('base64url')
}

async function isInvited({ database }: Context, invitation: string, email: string): Promise<boolean> {
  const { count } = await database.query('select from wf.invitations where id::text = $1 and email = lower(trim($2))', [
    invitation,
    email,
  ])
  return count > 0
}
