import { resolve } from 'node:path'
import { isMailAddress } from './providers/address'
import { faultOf } from './providers/keys'
import { StartFailure } from './start-failure'

export interface Settings {
  port: number
  /** Database, files and keys of the local backend. */
  data: string
  /** A Postgres server in place of the embedded one. */
  databaseUrl: string | null
  demo: boolean
  demoPassword: string | null
  /** Who runs the platform, by the address that they sign in with. */
  owner: string | null
  /** What the business is called that they run on it. */
  ownBusiness: string
  /** The outbox and the stand-ins open for everybody who reaches the server. */
  standIns: boolean
  /** A hosted service: the pages talk to it and no local backend runs. */
  hosted: { url: string; key: string } | null
  environment: Record<string, string | undefined>
}

export function readSettings(environment: Record<string, string | undefined> = process.env): Settings {
  const port = Number(environment.PORT || 8080)
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartFailure(`The setting PORT is a number up to 65535, not "${environment.PORT}".`)
  }
  const url = environment.SUPABASE_URL
  const key = environment.SUPABASE_ANON_KEY
  if (Boolean(url) !== Boolean(key)) {
    throw new StartFailure('The settings SUPABASE_URL and SUPABASE_ANON_KEY go together: set both or neither.')
  }
  if (key && isSecretKey(key)) {
    throw new StartFailure(
      'The setting SUPABASE_ANON_KEY holds a secret key, and every visitor gets this one: with it they would read and change everything. Use the publishable key, and make the secret one anew if it has been here before.',
    )
  }
  for (const name of ['WRENFOLD_ORIGIN', 'CLIENT_BASE', 'SITE_URL'] as const) {
    const address = environment[name]
    if (address && !(URL.canParse(address) && /^https?:$/.test(new URL(address).protocol))) {
      throw new StartFailure(
        `The setting ${name} is the address that people type, like https://wrenfold.example, not "${address}".`,
      )
    }
  }
  // Whatever reads it later would name the whole address in its complaint, with the password in it.
  if (environment.SMTP_URL && !isMailServer(environment.SMTP_URL)) {
    throw new StartFailure(
      'The setting SMTP_URL is no address of a mail server. It looks like smtps://name%40firm.example:password@smtp.firm.example; in name and password, @ is written as %40, # as %23, / as %2F and : as %3A.',
    )
  }
  const databaseUrl = environment.DATABASE_URL || null
  if (databaseUrl && !/^postgres(ql)?:\/\//i.test(databaseUrl)) {
    throw new StartFailure(
      'The setting DATABASE_URL is no address of a Postgres server. It begins with postgres:// or postgresql://.',
    )
  }
  for (const name of ['STRIPE_SECRET_KEY', 'VAPID_PRIVATE_KEY'] as const) {
    const key = environment[name]?.trim()
    const fault = key && faultOf(name, key)
    if (fault) throw new StartFailure(`The setting ${name} can’t be used. ${fault}`)
  }
  const owner = environment.WRENFOLD_OWNER?.trim().toLowerCase() || null
  if (owner && !isMailAddress(owner)) {
    throw new StartFailure(
      `The setting WRENFOLD_OWNER is the email address of who runs the platform, not "${environment.WRENFOLD_OWNER}".`,
    )
  }
  if (!/^[01]?$/.test(environment.WRENFOLD_DEMO ?? '')) {
    throw new StartFailure(`The setting WRENFOLD_DEMO is 0 or 1, not "${environment.WRENFOLD_DEMO}".`)
  }
  const demo = environment.WRENFOLD_DEMO !== '0'
  return {
    port,
    data: resolve(environment.WRENFOLD_DATA || '.data'),
    databaseUrl,
    demo,
    demoPassword: environment.WRENFOLD_DEMO_PASSWORD || null,
    owner,
    // In the demo they run the plumbing firm.
    ownBusiness: environment.OWN_BUSINESS?.trim() || (demo ? 'Bow & Elbow Plumbing and Heating' : 'Wrenfold'),
    standIns: environment.WRENFOLD_STAND_INS === '1',
    hosted: url && key ? { url, key } : null,
    environment,
  }
}

/** Keys of the older kind say in their middle part whose they are. */
function isSecretKey(key: string): boolean {
  const claims = Buffer.from(key.split('.')[1] ?? '', 'base64url').toString('utf8')
  return key.startsWith('sb_secret_') || /"role"\s*:\s*"(?!anon")/.test(claims)
}

function isMailServer(address: string): boolean {
  return URL.canParse(address) && /^smtps?:$/.test(new URL(address).protocol) && new URL(address).hostname !== ''
}
