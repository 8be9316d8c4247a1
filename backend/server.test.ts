import { once } from 'node:events'
import { mkdir, readFile, rm, truncate } from 'node:fs/promises'
import { request } from 'node:http'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { backendForTest } from '../tests/backend'
import type { Context } from './context'
import { keptSecret } from './secret'
import { endRequests, startServer } from './server'
import { StartFailure } from './start-failure'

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

test('a planned stop lets requests under way come to their end', async () => {
  const { server, url, context } = await backendForTest()
  const sending = request(`${url}/rest/v1/webhook_events`, {
    method: 'POST',
    headers: { apikey: context.keys.service, 'content-type': 'application/json' },
  })
  sending.write('{"source": "stop",')
  await once(server, 'request')
  const answered = once(sending, 'response')
  setTimeout(() => sending.end('"type": "test"}'), 200)
  await endRequests(server)
  const [answer] = await answered
  expect(answer.statusCode).toBe(201)
})

test('a start that ends because of its settings is never well', async () => {
  const { context } = await backendForTest()
  const asked: number[] = []
  const place = createServer().listen(0)
  await once(place, 'listening')
  const { port } = place.address() as { port: number }
  await new Promise((done) => place.close(done))
  const settings = { ...context.settings, port, databaseUrl: null, data: join(context.settings.data, 'another') }
  const settle = async ({ database }: Context) => {
    fetch(`http://localhost:${port}/health`).then(
      ({ status }) => asked.push(status),
      () => asked.push(0),
    )
    await wait(300)
    // Here the process goes on.
    await database.close()
    throw new StartFailure('EMAIL_FROM is missing.')
  }
  await expect(startServer(settings, { pages: 'public', settle })).rejects.toThrow('EMAIL_FROM')
  await expect.poll(() => asked).toHaveLength(1)
  expect(asked).not.toContain(200)
})

test('a database goes with one data folder', async () => {
  const { context } = await backendForTest()
  const database = { ...context.database, kind: 'server' as const }
  const { data } = context.settings
  expect(await keptSecret(data, database)).toEqual(context.secret)
  await expect(keptSecret(join(data, 'another'), database)).rejects.toThrow('goes with another data folder than')
})

test('a damaged secret stops the start and stays as it is: saved keys would be lost with it', async () => {
  const { context } = await backendForTest()
  const { data } = context.settings
  const file = join(data, 'secret')
  const database = { ...context.database, kind: 'embedded' as const }
  await truncate(file, 31)
  await expect(keptSecret(data, database)).rejects.toThrow('from the backup')
  expect((await readFile(file)).length).toBe(31)
  await rm(file)
  await mkdir(file)
  await expect(keptSecret(data, database)).rejects.toThrow('from the backup')
  await rm(file, { recursive: true })
  const made = await keptSecret(data, database)
  expect(await keptSecret(data, database)).toEqual(made)
})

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
