import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'

// The embedded database works in the server's own thread, where no timer goes off before a statement ends. It does look, time
// and again, at two places of its memory which say that it should stop. So that memory is shared with a second thread, which
// watches how long a statement takes, and says so there.

export interface TimeLimit {
  /** What the engine starts with. */
  memory: WebAssembly.Memory
  module: WebAssembly.Module
  /** Starts the engine and watches its statements from then on. */
  start(imports: WebAssembly.Imports): Promise<WebAssembly.Instance>
  /** Does a piece of the database's work, which it breaks off when it takes longer; one piece at a time. */
  within<T>(seconds: number, work: () => Promise<T>): Promise<T>
  end(): Promise<void>
}

/** An engine that isn't built like the one this was written for. It works all the same, without the limit. */
export class Misfit extends Error {}

/** By these names the engine tells where it looks. */
const PLACES = ['QueryCancelPending', 'InterruptPending']

/** Runs in the second thread. An odd number is work that has begun, and the next even one its end. After it stand its milliseconds. */
const WATCHER = `
const { memory, places, turn } = require('node:worker_threads').workerData
let seen = 0
let since = 0
setInterval(() => {
  const now = Atomics.load(turn, 0)
  since = now === seen ? since + 100 : 0
  seen = now
  // While it is marked, the turn can't end: the next statement has nothing to fear.
  if (now % 2 === 0 || since < Atomics.load(turn, 1) || Atomics.compareExchange(turn, 0, now, -1) !== now) return
  const heap = new Uint8Array(memory.buffer)
  for (const place of places) heap[place] = 1
  since = 0
  Atomics.store(turn, 0, now)
}, 100)`

export async function limitTime(): Promise<TimeLimit> {
  const memory = new WebAssembly.Memory({ initial: 2048, maximum: 32768, shared: true })
  const turn = new Int32Array(new SharedArrayBuffer(8))
  let places: number[] = []
  let watcher: Worker | undefined
  const endTurn = () => {
    let now: number
    // It is held for a moment while the other thread marks it.
    do now = Atomics.load(turn, 0)
    while (now < 0 || Atomics.compareExchange(turn, 0, now, (now + 1) % 2 ** 30) !== now)
    const heap = new Uint8Array(memory.buffer)
    for (const place of places) heap[place] = 0
  }
  const module = await sharingEngine().catch(misfit)
  return {
    memory,
    module,
    async start(imports) {
      const engine = await WebAssembly.instantiate(module, imports).catch(misfit)
      places = PLACES.map((name) => (engine.exports[name] as WebAssembly.Global | undefined)?.value)
      if (!places.every(Number.isInteger)) misfit(new Error(`it has no ${PLACES.join(' and ')}`))
      watcher = new Worker(WATCHER, { eval: true, workerData: { memory, places, turn } })
      watcher.unref()
      return engine
    },
    async within(seconds, work) {
      Atomics.store(turn, 1, seconds * 1000)
      Atomics.add(turn, 0, 1)
      try {
        return await work()
      } finally {
        endTurn()
      }
    },
    // The thread holds on to the memory.
    end: async () => void (await watcher?.terminate()),
  }
}

function misfit({ message }: Error): never {
  throw new Misfit(message)
}

let made: Promise<WebAssembly.Module> | undefined

function sharingEngine(): Promise<WebAssembly.Module> {
  made ??= (async () => {
    const folder = dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite'))
    return WebAssembly.compile(new Uint8Array(sharing(await readFile(join(folder, 'pglite.wasm')))))
  })()
  return made
}

const MEMORY = '\x03env\x06memory\x02'
const IMPORTS = 2
/** 2 GB, the most that the engine ever takes, as its code writes numbers. */
const MOST = [0x80, 0x80, 0x02]

/** The engine and its libraries, as they come, ask for memory of their own. This asks for memory that is shared. */
export function sharing(code: Uint8Array): Uint8Array {
  for (let at = 8; at < code.length; ) {
    const size = readNumber(code, at + 1)
    const end = size.next + size.value
    if (code[at] !== IMPORTS) {
      at = end
      continue
    }
    const imports = Buffer.from(code.subarray(size.next, end))
    const name = imports.indexOf(MEMORY, 0, 'latin1')
    if (name < 0) return code
    const flag = name + MEMORY.length
    const least = readNumber(imports, flag + 1)
    const rest = imports.subarray(imports[flag]! & 1 ? readNumber(imports, least.next).next : least.next)
    const asked = Buffer.concat([
      imports.subarray(0, flag),
      Buffer.of(3),
      imports.subarray(flag + 1, least.next),
      Buffer.from(MOST),
      rest,
    ])
    return Buffer.concat([code.subarray(0, at + 1), writeNumber(asked.length), asked, code.subarray(end)])
  }
  return code
}

function readNumber(code: Uint8Array, at: number): { value: number; next: number } {
  let value = 0
  for (let shift = 0; ; shift += 7) {
    const part = code[at++]!
    value += (part & 127) * 2 ** shift
    if (part < 128) return { value, next: at }
  }
}

function writeNumber(value: number): Buffer {
  const parts: number[] = []
  for (let rest = value; ; rest >>= 7) {
    if (rest < 128) return Buffer.from([...parts, rest])
    parts.push((rest & 127) | 128)
  }
}
