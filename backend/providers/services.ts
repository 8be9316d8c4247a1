import type { Context } from '../context'
import { StartFailure } from '../start-failure'
import { mailCarrier, mailFault } from './mail'
import { readSecrets, type SecretName } from './secrets'
import { textCarrier } from './texts'

/** What is of no use without the other. */
const TOGETHER: SecretName[][] = [
  ['RESEND_API_KEY', 'EMAIL_FROM'],
  ['TWILIO_ACCOUNT_SID', 'TWILIO_AUTH_TOKEN', 'TWILIO_FROM'],
  ['STRIPE_SECRET_KEY', 'STRIPE_WEBHOOK_SECRET'],
]

/** Which services are real and which only stand in, for whoever starts the server. Settings by which nothing could be sent end the start. */
export async function describeServices(context: Context): Promise<string[]> {
  const secrets = await readSecrets(context)
  const [mail, text] = [await mailCarrier(context), await textCarrier(context)]
  const services = {
    Mails: mail?.service ?? 'the outbox',
    texts: text?.service ?? 'the outbox',
    cards: secrets.STRIPE_SECRET_KEY ? 'Stripe' : 'trial cards',
    AI: secrets.GEMINI_API_KEY ? 'Gemini' : 'a stand-in',
    push: 'each device’s own service',
  }
  const halves = TOGETHER.flatMap((names) => {
    const missing = names.filter((name) => !secrets[name])
    const begun = secrets[names[0]!] && missing.length > 0
    return begun ? [{ name: names[0]!, text: `${names[0]} is set, but ${missing.join(' and ')} is missing.` }] : []
  })
  // What was saved in the console is completed there.
  const fault = halves.find(({ name }) => name !== 'STRIPE_SECRET_KEY' && context.settings.environment[name])?.text
  const useless = fault ?? (await mailFault(context))
  if (useless) throw new StartFailure(useless)
  const list = Object.entries(services).map(([what, service]) => `${what}: ${service}`)
  return [list.join(' · '), ...halves.map(({ text }) => text)]
}
