import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'
import { readBody, send, toRequest } from '../backend/http'
import { backendForTest, type TestBackend } from './backend'
import { BENCH } from './modules'

export interface Line {
  backend: TestBackend
  /** Rows that pages wrote to a table, in the order in which they arrived. */
  written(table: string): any[]
  /** From now on nothing gets through, as with a stopped server. */
  cut(): void
  mend(): void
  /** Called with each row that arrives, before the backend sees it. What it waits for holds the answer back; true loses it. */
  onWrite?: (row: any) => Promise<boolean> | boolean
}

/** A backend whose pages reach it over a line that tests can listen to, cut and mend. The pages themselves always arrive. */
export async function lineForTest(environment?: Record<string, string>): Promise<Line> {
  const writes: { table: string; row: any }[] = []
  let isCut = false
  let direct = ''
  const server = createServer(async (message, to) => {
    try {
      const request = toRequest(message, direct)
      const { pathname } = new URL(request.url)
      const isPage = pathname.startsWith('/app/') || pathname.startsWith(BENCH)
      if (isCut && !isPage) return message.socket.destroy()
      const body = request.body ? await readBody(request, 50_000_000) : undefined
      let lost = false
      if (request.method === 'POST' && /^\/rest\/v1\/\w+$/.test(pathname)) {
        const row = JSON.parse(String(body))
        writes.push({ table: pathname.slice(9), row })
        lost = (await line.onWrite?.(row)) ?? false
      }
      const headers = new Headers(request.headers)
      for (const name of ['host', 'connection', 'content-length', 'transfer-encoding']) headers.delete(name)
      const answer = await fetch(request.url, {
        method: request.method,
        headers,
        body: body as BodyInit,
        redirect: 'manual',
      })
      if (lost || (isCut && !isPage)) return message.socket.destroy()
      const content = await answer.arrayBuffer()
      const kept = new Headers(answer.headers)
      for (const name of ['connection', 'content-encoding', 'content-length', 'transfer-encoding']) kept.delete(name)
      await send(new Response(content.byteLength ? content : null, { status: answer.status, headers: kept }), to)
    } catch {
      message.socket.destroy()
    }
  })
  await new Promise<void>((done) => server.listen(0, done))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const origin = `http://localhost:${(server.address() as AddressInfo).port}`
  const backend = await backendForTest({ ...environment, WRENFOLD_ORIGIN: origin })
  direct = backend.url
  const line: Line = {
    backend: { ...backend, url: origin },
    written: (table) => writes.filter((write) => write.table === table).map(({ row }) => row),
    cut() {
      isCut = true
      server.closeAllConnections()
    },
    mend() {
      isCut = false
    },
  }
  return line
}
