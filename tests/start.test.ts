import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { cpSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { expect, inject, onTestFinished, test } from 'vitest'
import WebSocket from 'ws'
import { makeToken } from '../backend/tokens'

// Starts the server as a process of its own, as a person does.

test('a server killed in the middle of writes keeps every write it acknowledged', async () => {
  const data = await dataFolder()
  const killed = await start({ WRENFOLD_DATA: data })
  const events = await eventsOf(killed, data)
  let sent = 0
  const acknowledged: string[] = []
  const writers = Array.from({ length: 20 }, async () => {
    for (;;) {
      const detail = String(sent++)
      const { error } = await events().insert({ detail })
      if (error) return
      acknowledged.push(detail)
    }
  })
  while (acknowledged.length < 400) await new Promise((done) => setTimeout(done, 10))
  killed.process.kill('SIGKILL')
  await Promise.all(writers)

  const again = await eventsOf(await start({ WRENFOLD_DATA: data }), data)
  const lost: string[] = []
  for (let from = 0; from < acknowledged.length; from += 500) {
    const asked = acknowledged.slice(from, from + 500)
    const { data: rows } = await again().select('detail').in('detail', asked).throwOnError()
    const kept = new Set(rows.map(({ detail }) => detail))
    lost.push(...asked.filter((detail) => !kept.has(detail)))
  }
  expect(lost).toEqual([])
})

test('what keeps it from starting is said in a sentence', async () => {
  const data = await dataFolder()
  const { address } = await start({ WRENFOLD_DATA: data })
  const { port } = new URL(address)
  const faults: [Record<string, string>, string][] = [
    [{ WRENFOLD_DATA: data }, `Another Wrenfold is running on the data in ${data}/database.\n`],
    [{ PORT: port }, `Port ${port} is taken by another program. `],
    [{ PORT: 'http' }, 'The setting PORT is a number up to 65535, not "http".\n'],
    ...['WRENFOLD_ORIGIN', 'CLIENT_BASE', 'SITE_URL'].map((name): [Record<string, string>, string] => [
      { [name]: 'firm.example' },
      `The setting ${name} is the address that people type, like `,
    ]),
    [{ WRENFOLD_DEMO: 'false' }, 'The setting WRENFOLD_DEMO is 0 or 1, not "false".\n'],
    ...['sb_secret_x', makeToken({ role: 'service_role' }, randomBytes(32))].map(
      (key): [Record<string, string>, string] => [
        { SUPABASE_URL: 'https://hosted.test', SUPABASE_ANON_KEY: key },
        'The setting SUPABASE_ANON_KEY holds a secret key, ',
      ],
    ),
    // Without the password that stands in it.
    [{ SMTP_URL: 'smtps://me:pa#ss@mail.test' }, 'The setting SMTP_URL is no address of a mail server. '],
    [
      { DATABASE_URL: 'mysql://me:pass@localhost/none' },
      'The setting DATABASE_URL is no address of a Postgres server. ',
    ],
    [
      { DATABASE_URL: 'postgres:///none?host=/nowhere' },
      'The Postgres server named in DATABASE_URL doesn’t let Wrenfold in: ',
    ],
    [
      { DATABASE_URL: 'postgres://localhost:1/none' },
      'The Postgres server named in DATABASE_URL doesn’t let Wrenfold in: ',
    ],
    [
      { DATABASE_URL: 'postgres://me:pa#ss@localhost/none' },
      'The Postgres server named in DATABASE_URL doesn’t let Wrenfold in: Invalid URL',
    ],
  ]
  const said = faults.map(async ([settings]) => {
    const { output, process } = run({ WRENFOLD_DATA: join(data, 'other'), ...settings })
    await once(process, 'close')
    return output.text
  })
  for (const [at, text] of (await Promise.all(said)).entries()) {
    expect(text.slice(0, faults[at]![1].length)).toBe(faults[at]![1])
    expect(text).not.toContain('    at ')
  }
})

async function dataFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'wrenfold-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  cpSync(inject('prepared'), join(folder, 'database'), { recursive: true })
  return folder
}

function run(settings: Record<string, string>) {
  const output = { text: '' }
  const server = spawn('node', ['scripts/run.mjs', 'backend/main.ts'], {
    env: { ...process.env, PORT: '0', WRENFOLD_DEMO: '0', DATABASE_URL: '', ...settings },
  })
  for (const stream of [server.stdout, server.stderr]) stream.on('data', (text) => (output.text += text))
  onTestFinished(async () => {
    if (server.exitCode !== null || server.signalCode !== null) return
    server.kill('SIGKILL')
    await once(server, 'exit')
  })
  return { process: server, output }
}

async function start(settings: Record<string, string>) {
  const running = run(settings)
  for (;;) {
    const [, address] = /is ready: (\S+)\/app\//.exec(running.output.text) ?? []
    if (address) return { ...running, address }
    if (running.process.exitCode !== null) throw new Error(running.output.text)
    await new Promise((done) => setTimeout(done, 20))
  }
}

async function eventsOf({ address }: { address: string }, data: string) {
  const key = makeToken({ role: 'service_role' }, await readFile(join(data, 'secret')))
  const client = createClient(address, key, {
    auth: { persistSession: false },
    realtime: { transport: WebSocket as any },
  })
  return () => client.from('webhook_events')
}
