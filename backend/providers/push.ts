import { generateRequestDetails, generateVAPIDKeys } from 'web-push'
import type { Context } from '../context'
import { ask, type Carrier, NotSent } from './carrier'
import { publicKeyOf } from './keys'
import { keepSecret, readSecrets } from './secrets'

/** Makes the server's keys at the first start, and anew when those it has can't be read. */
export async function makePushKeys(context: Context): Promise<void> {
  if (await pushKeys(context)) return
  const { privateKey } = generateVAPIDKeys()
  await keepSecret(context.database, context, 'VAPID_PRIVATE_KEY', privateKey)
}

/** Devices subscribe with the public key. */
export async function pushKeys(context: Context): Promise<{ publicKey: string; privateKey: string } | null> {
  const { VAPID_PRIVATE_KEY: privateKey } = await readSecrets(context)
  const publicKey = privateKey && publicKeyOf(privateKey)
  return publicKey ? { publicKey, privateKey } : null
}

/** The push service of the device's browser, which the subscription names. */
export async function pushCarrier(context: Context): Promise<Carrier | null> {
  const { database, origin } = context
  const keys = await pushKeys(context)
  if (!keys) return null
  // Push services want to know whom to write to about a server; they take no address of this machine.
  const subject = origin.startsWith('https:') ? origin : 'mailto:push@wrenfold.example'
  const service = { service: 'Web Push', recognises: true }
  return {
    ...service,
    async carry({ recipient, body }) {
      const { rows } = await database.query<{ p256dh: string; auth: string }>(
        'select p256dh, auth from push_subscriptions where endpoint = $1',
        [recipient],
      )
      if (!rows[0]) throw new NotSent('refused', 'This device gets no messages any more')
      const details = generateRequestDetails({ endpoint: recipient, keys: rows[0] }, body, {
        vapidDetails: { subject, ...keys },
        TTL: 12 * 3600,
      })
      const { status, text } = await ask(service, recipient, {
        method: 'POST',
        headers: details.headers as Record<string, string>,
        body: new Uint8Array(details.body),
      })
      if (status < 300) return null
      if (status === 404 || status === 410) {
        await database.query('delete from push_subscriptions where endpoint = $1', [recipient])
        throw new NotSent('refused', 'This device gets no messages any more', status)
      }
      throw new NotSent(status >= 500 || status === 429 ? 'later' : 'refused', text || `Answered ${status}`, status)
    },
  }
}
