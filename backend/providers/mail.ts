/*
 * Chooses how mails leave, by Resend's web interface or over SMTP, and hides the difference behind
 * one carrier. Settings are read whenever a carrier is asked for; its carry method then sends one
 * message and returns an id or throws NotSent. The kind of that error tells whether the mail can
 * be tried later, was refused, or may have arrived without an answer.
 */
import { Readable } from 'node:stream'
import { createTransport } from 'nodemailer'
import type { Context } from '../context'
import { isMailAddress } from './address'
import { ask, type Carrier, type Message, NotSent, readAnswer } from './carrier'
import { asText } from './letter'
import { readSecrets } from './secrets'

/** The service that mails leave through: Resend, or any mail server. */
export async function mailCarrier(context: Context): Promise<Carrier | null> {
  const { RESEND_API_KEY: key, EMAIL_FROM } = await readSecrets(context)
  const { SMTP_URL, RESEND_URL } = context.settings.environment
  // Resend goes first even if SMTP_URL is set as well. A key without EMAIL_FROM isn't enough and
  // falls through to the mail server.
  if (key && EMAIL_FROM) return resend(RESEND_URL || 'https://api.resend.com', key, EMAIL_FROM)
  // A mailbox of one's own sends under its own address.
  const from = EMAIL_FROM || mailbox(SMTP_URL)
  return SMTP_URL && from ? smtp(SMTP_URL, from) : null
}

function resend(url: string, key: string, from: string): Carrier {
  const service = { service: 'Resend', recognises: true }
  return {
    ...service,
    async carry(message) {
      const { name, address } = senderOf(message, from)
      // The idempotency key is built from the message's id and creation time, so it is the same at
      // each try and Resend can recognise a repeat.
      const { status, text } = await ask(service, `${url}/emails`, {
        method: 'POST',
        headers: {
          authorization: `Bearer ${key}`,
          'content-type': 'application/json',
          'idempotency-key': `wrenfold-${message.id}-${message.created_at.getTime()}`,
        },
        body: JSON.stringify({
          from: `"${name.replace(/["\\<>]/g, '')}" <${address}>`,
          to: [message.recipient],
          ...(message.reply_to && { reply_to: message.reply_to }),
          subject: message.subject,
          html: message.body,
          text: asText(message.body),
        }),
      })
      const answer = readAnswer(text)
      if (status < 300) return answer.id ?? null
      const said = answer.message || `Resend answered ${status}`
      // 401 and 403: the key or the sender's domain is at fault, not this mail. 409: the same one is still being taken in.
      const later = status >= 500 || [401, 403, 409, 429].includes(status)
      // A 422, for example, ends as refused, while a 429 or 503 leaves the mail to be tried again.
      throw new NotSent(later ? 'later' : 'refused', said, answer.name)
    },
  }
}

function smtp(url: string, from: string): Carrier {
  // Only the host name goes into the errors below, since the whole URL can hold a password.
  const service = new URL(url).hostname
  return {
    service,
    recognises: false,
    async carry(message) {
      const { recipient, reply_to, subject, body } = message
      const transport = createTransport({
        url,
        connectionTimeout: 15_000,
        greetingTimeout: 15_000,
        socketTimeout: 30_000,
      })
      // The server asks for the text once it has agreed to everything else: only from then on can it have the mail.
      let handedOver = false
      // A stream plugin runs once the mail is composed and before it is sent. The original method
      // is bound first, because the replacement has to call it and would otherwise call itself. A
      // generator's body doesn't run until somebody reads from it, so making the stream leaves
      // handedOver false and the first read sets it.
      transport.use('stream', ({ message: parts }, done) => {
        const read = parts.createReadStream.bind(parts)
        const text = async function* () {
          handedOver = true
          yield* read()
        }
        parts.createReadStream = () => Readable.from(text(), { objectMode: false }) as ReturnType<typeof read>
        done()
      })
      try {
        // The recipient goes in as an object, so Nodemailer takes it as one address and doesn't
        // parse it as a list.
        const { messageId } = await transport.sendMail({
          from: senderOf(message, from),
          to: { name: '', address: recipient },
          replyTo: reply_to ?? undefined,
          subject: subject ?? '',
          html: body,
          text: asText(body),
        })
        return messageId
      } catch (error) {
        // The order of these checks matters: a failed login or a rejected sender can carry a code
        // such as 535 or 550 too, and the check of responseCode would turn that into a refusal of
        // this mail.
        const { code, command, responseCode, response, message: said } = error as Error & Record<string, any>
        // Neither says anything against this mail: it goes once the settings are right.
        if (code === 'EAUTH') throw new NotSent('later', `${service} doesn’t accept the name and password in SMTP_URL`)
        if (command === 'MAIL FROM') throw new NotSent('later', `${service} doesn’t send for ${from}: ${response}`)
        // SMTP codes from 400 to 499 are temporary, so 450 means later and 550 refused.
        if (responseCode) throw new NotSent(responseCode < 500 ? 'later' : 'refused', response, responseCode)
        // Without a code the connection failed or timed out. Once the text was being read, the
        // server may have taken the mail, and another try could deliver it twice.
        throw new NotSent(handedOver ? 'unclear' : 'later', handedOver ? `${service} never answered` : said)
      }
    },
  }
}

/** The platform's address under the name of whoever writes. */
function senderOf({ sent_as }: Pick<Message, 'sent_as'>, from: string): { name: string; address: string } {
  const [, name = '', address = from] = /^\s*"?([^"<]*?)"?\s*<([^<>]+)>\s*$/.exec(from) ?? []
  return { name: sent_as || name || 'Wrenfold', address: address.trim() }
}

/** Why no mail can leave by these settings. */
export async function mailFault(context: Context): Promise<string | null> {
  const { EMAIL_FROM: from } = await readSecrets(context)
  if (from && !isMailAddress(senderOf({ sent_as: null }, from).address)) {
    return `The setting EMAIL_FROM is no email address: "${from}". It looks like office@firm.example, or Firm <office@firm.example>.`
  }
  // EMAIL_FROM is empty or valid by now, so with SMTP_URL set a missing carrier means that no
  // sender could be found.
  if (!context.settings.environment.SMTP_URL || (await mailCarrier(context))) return null
  return 'The name in SMTP_URL is no email address, so mails need one that they come from. Set it in EMAIL_FROM: an address that this mail server sends for.'
}

function mailbox(url = ''): string | null {
  // The @ of a user name is percent-encoded in a URL: office%40firm.example has to be decoded
  // before it can pass as an address.
  const name = URL.canParse(url) ? decodeURIComponent(new URL(url).username) : ''
  return isMailAddress(name) ? name : null
}
