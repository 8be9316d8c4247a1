import { NotSent } from '../providers/carrier'
import { sendText } from '../providers/messages'
import { keepAllowance } from './allowance'
import { Failure, type ServerFunction, senderOf, sentOrSaid } from './function'

const LONGEST = 1000

/** Sends one text message for a signed-in person, while the platform has texting switched on. */
export const sendSms: ServerFunction = async (call) => {
  const { to, body } = call.body
  const { context } = call
  const person = await senderOf(call)
  if (typeof to !== 'string' || !isPhone(to)) throw new Failure('That isn’t a phone number.')
  if (typeof body !== 'string' || !body.trim()) throw new Failure('The text message is empty.')
  if (body.length > LONGEST) throw new Failure(`A text message can have at most ${LONGEST} characters.`)
  // Operators try their carrier out before they switch texting on for everybody.
  if (!person.operator) {
    const { rows } = await context.database.query('select sms_enabled from app_settings where id = 1')
    if (rows[0]?.sms_enabled !== true) {
      throw new Failure('Text messaging isn’t switched on yet.', { skipped: 'SMS disabled (super-admin setting off)' })
    }
  }
  if (!person.operator) await keepAllowance(call, 'texts', person.business)
  const { id, tried } = await sendText(context, {
    to: to.trim(),
    body,
    sender: person.id,
    again: call.body.again === true,
  })
  const outcome = await tried
  const answer = { ...sentOrSaid(outcome), id: typeof outcome === 'string' ? outcome : id }
  // Whoever tries the service out wants to know why it doesn't take the text yet.
  return outcome instanceof NotSent ? { ...answer, reason: outcome.message, code: outcome.code } : answer
}

function isPhone(text: string): boolean {
  return /^[\d\s()+./-]+$/.test(text) && /^\d{7,15}$/.test(text.replace(/\D/g, ''))
}
