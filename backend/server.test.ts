import { connect, createServer, type Server, type Socket } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { backendForTest } from '../tests/backend'

/** A line to the Postgres server that can be cut and mended. */
async function databaseLine(server: URL) {
  const sockets = new Set<Socket>()
  const line: Server = createServer((near) => {
    const far = connect(Number(server.port), server.hostname)
    for (const [one, other] of [[near, far] as const, [far, near] as const]) {
      sockets.add(one)
      one.pipe(other).on('error', () => {})
      one.on('error', () => other.destroy()).on('close', () => other.destroy())
    }
  })
  const listen = (port = 0) => new Promise<void>((done) => line.listen(port, '127.0.0.1', done))
  await listen()
  const { port } = line.address() as { port: number }
  onTestFinished(() => void line.close())
  return {
    url: Object.assign(new URL(server), { port: String(port) }).href,
    cut() {
      line.close()
      for (const socket of sockets) socket.destroy()
    },
    mend: () => listen(port),
  }
}

test.runIf(process.env.TEST_DATABASE_URL)(
  'a database that is away makes the server unwell, and comes back',
  async () => {
    const line = await databaseLine(new URL(process.env.TEST_DATABASE_URL!))
    vi.stubEnv('TEST_DATABASE_URL', line.url)
    onTestFinished(() => void vi.unstubAllEnvs())
    const backend = await backendForTest()
    const { anon } = backend.context.keys
    const statuses = async () => {
      const asked = ['/health', `/rest/v1/jobs?apikey=${anon}`, '/auth/v1/verify?token=x'].map((path) =>
        fetch(backend.url + path, { redirect: 'manual' }),
      )
      return (await Promise.all(asked)).map(({ status }) => status)
    }
    const well = await statuses()
    expect(well[0]).toBe(200)
    line.cut()
    expect(await statuses()).toEqual([503, 503, 503])
    await line.mend()
    expect(await statuses()).toEqual(well)
  },
)
