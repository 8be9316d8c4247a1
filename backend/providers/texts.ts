import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Context } from '../context'
import { ask, type Carrier, NotSent, readAnswer } from './carrier'
import { readSecrets } from './secrets'

/** What Twilio calls a number whose owner answered STOP. */
const STOPPED = 21610

/** Where Twilio tells what became of a text, and what people answer. */
export const REPORTS = '/functions/v1/text-reports'

export async function textCarrier(context: Context): Promise<Carrier | null> {
  const { TWILIO_ACCOUNT_SID: account, TWILIO_AUTH_TOKEN: token, TWILIO_FROM: from } = await readSecrets(context)
  if (!account || !token || !from) return null
  const url = context.settings.environment.TWILIO_URL || 'https://api.twilio.com'
  const service = { service: 'Twilio', recognises: false }
  return {
    ...service,
    async carry({ recipient, body }) {
      if (await hasStopped(context, recipient)) throw stopped()
      const { status, text } = await ask(service, `${url}/2010-04-01/Accounts/${account}/Messages.json`, {
        method: 'POST',
        headers: { authorization: `Basic ${Buffer.from(`${account}:${token}`).toString('base64')}` },
        body: new URLSearchParams({
          To: dialled(recipient, from),
          [from.startsWith('MG') ? 'MessagingServiceSid' : 'From']: from,
          Body: body,
          // It reports to addresses on the web only.
          ...(context.origin.startsWith('https:') && { StatusCallback: context.origin + REPORTS }),
        }),
      })
      const answer = readAnswer(text)
      if (status < 300) return answer.sid ?? null
      if (answer.code === STOPPED) {
        await context.database.query('select wf.stop_texts($1, true)', [recipient])
        throw stopped()
      }
      // 401: the settings are at fault, not this text.
      const outcome = [401, 429, 503].includes(status) ? 'later' : status < 500 ? 'refused' : 'unclear'
      throw new NotSent(outcome, answer.message || `Twilio answered ${status}`, answer.code)
    },
  }
}

async function hasStopped({ database }: Context, phone: string): Promise<boolean> {
  return (await database.query('select from wf.text_stops where phone = wf.phone_key($1)', [phone])).count > 0
}

function stopped(): NotSent {
  return new NotSent('refused', 'This person answered STOP and gets no more texts', STOPPED)
}

/** A number as typed, in the form that crosses borders. Without a country it is one of the sender's own. */
function dialled(phone: string, from: string): string {
  const digits = phone.replace(/\D/g, '')
  if (phone.trim().startsWith('+')) return `+${digits}`
  if (digits.startsWith('00')) return `+${digits.slice(2)}`
  const american = /^1?([2-9]\d{9})$/.exec(digits)
  return american && /^(\+?1|MG)/.test(from) ? `+1${american[1]}` : digits
}

/** Whether a report comes from Twilio: it signs the address and every field with the account's token. */
export function isFromTwilio(address: string, fields: URLSearchParams, signature: string, token: string): boolean {
  const signed = [...fields].sort(([one], [other]) => (one < other ? -1 : 1)).flat()
  const right = createHmac('sha1', token)
    .update(address + signed.join(''))
    .digest()
  const given = Buffer.from(signature, 'base64')
  return given.length === right.length && timingSafeEqual(given, right)
}
