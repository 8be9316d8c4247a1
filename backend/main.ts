import { resolve } from 'node:path'
import { hashPassword } from './auth/passwords'
import type { Database } from './database'
import { Refusal } from './http'
import { appointOwner } from './platform-owner'
import { describeServices } from './providers/services'
import { isScarce, SCARCE } from './room'
import { openDemo, plantDemo } from './seed/demo'
import { networkAddresses } from './sender'
import { startServer } from './server'
import { readSettings, type Settings } from './settings'
import { withKey } from './stand-ins'
import { StartFailure } from './start-failure'

async function start(): Promise<void> {
  const settings = readSettings()
  let signIns: string[] = []
  let services: string[] = []
  const server = await startServer(settings, {
    pages: resolve(import.meta.dirname, '../app'),
    prepare: async (database) => {
      if (settings.demo) signIns = await demoSignIns(database, settings)
      await openDemo(database, settings.demo)
    },
    settle: async (context) => {
      services = [...(await describeServices(context)), ...(await appointOwner(context))]
    },
  })
  // A fault that no request and no feed has caught is written down; everybody else's work goes on.
  for (const fault of ['uncaughtException', 'unhandledRejection']) process.on(fault, (error) => console.error(error))
  const full = server.context && isScarce(settings.data) ? [SCARCE] : []
  const lines = [...full, ...forOthers(settings, server.url), ...services, ...signIns]
  // The key in it opens what stands in for Google and the card provider, in the browser that follows it.
  const open = (address: string) => (server.context ? withKey(address, server.context.secret) : address)
  const { origin = '' } = server.context ?? {}
  const sent = origin
    ? [`What was sent: ${open(`${origin}/outbox`)}`, `Be a homeowner with a job: ${open(`${origin}/homeowner/`)}`]
    : []
  console.log([`Wrenfold is ready: ${open(`${server.url}/app/`)}`, ...sent, ...lines].join('\n'))

  let closing = false
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.on(signal, async () => {
      if (closing) return
      closing = true
      await server.close()
      process.exit(0)
    })
  }
}

/** Where everybody else finds it: at the address of the settings, or from a phone in the same network. */
function forOthers({ environment }: Settings, url: string): string[] {
  if (environment.WRENFOLD_ORIGIN)
    return [`For everybody else: ${environment.WRENFOLD_ORIGIN.replace(/\/+$/, '')}/app/`]
  const { port } = new URL(url)
  return networkAddresses()
    .filter((address) => !address.startsWith('['))
    .map((address) => `From a phone in the same network: http://${address}:${port}/app/`)
}

/** Plants the demo at the first start. The password printed then is kept nowhere; the setting gives a new one any time. */
async function demoSignIns(database: Database, settings: Settings): Promise<string[]> {
  const planted = await plantDemo(database, settings)
  if (planted.length) return planted
  const { demoPassword } = settings
  if (demoPassword) {
    await database.query(`update auth.users set encrypted_password = $1 where email like '%@demo.test'`, [
      await hashPassword(demoPassword),
    ])
  }
  return [
    demoPassword
      ? 'The demo sign-ins (owner@demo.test …) have the password of WRENFOLD_DEMO_PASSWORD.'
      : 'The demo sign-ins (owner@demo.test …) have the password printed at the first start, or the last that WRENFOLD_DEMO_PASSWORD has set; it sets a new one.',
  ]
}

await start().catch((error) => {
  console.error(error instanceof StartFailure || error instanceof Refusal ? error.message : error)
  process.exit(1)
})
