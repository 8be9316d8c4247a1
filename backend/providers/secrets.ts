import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto'
import type { Context } from '../context'
import type { Connection } from '../database'

/** What the services outside ask for, by the name that the console knows it under. */
export const SECRETS = {
  stripe_secret: 'STRIPE_SECRET_KEY',
  stripe_webhook: 'STRIPE_WEBHOOK_SECRET',
  stripe_subscriptions: 'STRIPE_SUBSCRIPTIONS_SECRET',
  stripe_connect: 'STRIPE_CONNECT_CLIENT_ID',
  twilio_sid: 'TWILIO_ACCOUNT_SID',
  twilio_token: 'TWILIO_AUTH_TOKEN',
  twilio_from: 'TWILIO_FROM',
  resend: 'RESEND_API_KEY',
  email_from: 'EMAIL_FROM',
  gemini: 'GEMINI_API_KEY',
  vapid_private: 'VAPID_PRIVATE_KEY',
  push_secret: 'PUSH_SECRET',
  cron_secret: 'CRON_SECRET',
} as const

export type SecretName = (typeof SECRETS)[keyof typeof SECRETS]
export type Secrets = Partial<Record<SecretName, string>>

const NAMES = Object.values(SECRETS)
export const isSecretName = (name: unknown): name is SecretName => NAMES.includes(name as SecretName)

/** Every secret that is set. What was saved in the console counts before the server's environment. */
export async function readSecrets({ database, secret, settings }: Context): Promise<Secrets> {
  const { rows } = await database.query<{ name: SecretName; sealed: string }>('select name, sealed from local.secrets')
  const kept = new Map(rows.map(({ name, sealed }) => [name, open(name, sealed, secret)]))
  const given = NAMES.map((name) => [name, (kept.get(name) ?? settings.environment[name])?.trim()])
  return Object.fromEntries(given.filter(([, value]) => value))
}

export async function keepSecret(connection: Connection, { secret }: Context, name: SecretName, value: string) {
  await connection.query(
    `insert into local.secrets (name, sealed) values ($1, $2)
     on conflict (name) do update set sealed = excluded.sealed, changed_at = now()`,
    [name, seal(name, value, secret)],
  )
}

/** The name is sealed in as well: a value can't be moved to where it would be sent to somebody else. */
function seal(name: string, value: string, secret: Uint8Array): string {
  const start = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', keyFrom(secret), start).setAAD(Buffer.from(name))
  const sealed = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()])
  return Buffer.concat([start, cipher.getAuthTag(), sealed]).toString('base64')
}

/** Nothing when it was sealed by a server with another secret: it has to be set again. */
function open(name: string, sealed: string, secret: Uint8Array): string | undefined {
  const bytes = Buffer.from(sealed, 'base64')
  try {
    const cipher = createDecipheriv('aes-256-gcm', keyFrom(secret), bytes.subarray(0, 12))
    cipher.setAAD(Buffer.from(name)).setAuthTag(bytes.subarray(12, 28))
    return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8')
  } catch {
    return undefined
  }
}

function keyFrom(secret: Uint8Array): Buffer {
  return createHmac('sha256', secret).update('services').digest()
}
