import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo, Server } from 'node:net'
import { onTestFinished } from 'vitest'

export interface Asked {
  method: string
  path: string
  headers: IncomingHttpHeaders
  body: string
}

/** What a service answers: a status with a body, or "lost" when the line breaks before the answer. */
type Answer = [status: number, body?: unknown] | 'lost'

/** A service of somebody else's, on this machine: answers as the test says and remembers what it was asked. */
export async function outside(answer: (asked: Asked) => Answer | Promise<Answer>) {
  const asked: Asked[] = []
  const server = createServer(async (message, to) => {
    let body = ''
    for await (const chunk of message.setEncoding('utf8')) body += chunk
    const request = { method: message.method!, path: message.url!, headers: message.headers, body }
    asked.push(request)
    const given = await answer(request)
    if (given === 'lost') return void message.socket.destroy()
    to.writeHead(given[0], { 'content-type': 'application/json' }).end(JSON.stringify(given[1] ?? {}))
  })
  return { url: `http://127.0.0.1:${await open(server)}`, asked }
}

/** Lets a server listen on a free port until the test is over. */
export async function open(server: Server): Promise<number> {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  return (server.address() as AddressInfo).port
}
