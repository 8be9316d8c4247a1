import { isLanguage } from '../../src/core/language'
import type { Context } from '../context'
import type { Outcome } from './carrier'
import { findPosted, post } from './delivery'
import { type Letter, letter, letterFrom } from './letter'
import { type Letterhead, letterheadOf } from './letterhead'

export { isMailAddress } from './address'

interface Sent {
  id: string
  /** How the first try to send it ended. Waiting for it is up to the caller. */
  tried: Promise<Outcome>
}

export interface Mail {
  to: string
  subject: string
  /** What it says; a page's own markup goes in as it is. */
  text: Letter | string
  replyTo?: string | null
  /** The business that writes; without one it is the platform. */
  business?: string | null
  /** Its paper, for whoever has it at hand. */
  from?: Letterhead
  /** The language that it's written in. */
  language?: string | null
  /** Who hears of it when it can't be delivered. */
  sender?: string
  /** The sender's page asked before and got no answer: what was sent then isn't sent twice. */
  again?: boolean
}

export interface TextMessage {
  to: string
  body: string
  sender?: string
  again?: boolean
}

/** Sends one mail from the platform's own address. Not to be called inside a transaction. */
export async function sendMail(context: Context, mail: Mail): Promise<Sent> {
  const { to, subject, text, replyTo, business, from, language, sender, again } = mail
  const head = from ?? (await letterheadOf(context, business))
  const message = {
    kind: 'mail' as const,
    recipient: to,
    reply_to: replyTo || null,
    subject,
    body: letter(
      head,
      typeof text === 'string' ? letterFrom(text, head) : text,
      isLanguage(language) ? language : 'en',
    ),
    sent_as: head.name,
    sender,
  }
  return (again && (await findPosted(context, message))) || post(context, message)
}

/** Sends one text message. Not to be called inside a transaction. */
export async function sendText(context: Context, { to, body, sender, again }: TextMessage): Promise<Sent> {
  const message = { kind: 'text' as const, recipient: to, body, sender }
  return (again && (await findPosted(context, message))) || post(context, message)
}
