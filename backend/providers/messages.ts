import type { Context } from '../context'

export interface Mail {
  to: string
  subject: string
  html: string
  replyTo?: string | null
}

export interface TextMessage {
  to: string
  body: string
}

/** How many messages the outbox remembers. */
const KEPT = 2000

/** Sends one mail from the platform's own address: here into the outbox. Not to be called inside a transaction. */
export function sendMail(context: Context, { to, subject, html, replyTo }: Mail): Promise<{ id: string }> {
  return keep(context, ['mail', to, replyTo || null, subject, html])
}

/** Sends one text message: here into the outbox. Not to be called inside a transaction. */
export function sendText(context: Context, { to, body }: TextMessage): Promise<{ id: string }> {
  return keep(context, ['text', to, null, null, body])
}

/** One address and nothing that a mail program could read as a second one or as a further header. */
export function isMailAddress(text: string): boolean {
  return text.length <= 254 && /^[^\s\p{C}@,;:<>"()]+@[^\s\p{C}@,;:<>"()]+\.[^\s\p{C}@,;:<>"()]+$/u.test(text)
}

async function keep(context: Context, message: (string | null)[]): Promise<{ id: string }> {
  const { rows } = await context.database.query<{ id: string }>(
    `with old as (delete from local.outbox where id <= (select max(id) from local.outbox) - ${KEPT})
     insert into local.outbox (kind, recipient, reply_to, subject, body) values ($1, $2, $3, $4, $5) returning id::text`,
    message,
  )
  return rows[0]!
}
