import { fdatasyncSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { sharing, type TimeLimit } from './time-limit'

/**
 * The folder of an embedded database. The engine comes with its waiting for the disk switched off and no way to do it:
 * with this, what was answered is still there after a power cut. A write takes the disk's 1 to 3 ms longer.
 */
class DurableFolder extends NodeFS {
  private fail!: (reason: unknown) => void
  /** The engine never says that it couldn't start. */
  readonly failed = new Promise<never>((_, fail) => {
    this.fail = fail
  })

  constructor(
    folder: string,
    private readonly limit?: TimeLimit,
  ) {
    super(folder)
  }

  override async init(...given: Parameters<NodeFS['init']>) {
    const options = await super.init(...given)
    options.emscriptenOpts.preRun!.push(({ NODEFS }: any) => {
      NODEFS.stream_ops.fsync = ({ nfd }: { nfd: number }) =>
        NODEFS.tryFSOperation(() => {
          fdatasyncSync(nfd)
          return 0
        })
    })
    const { limit } = this
    if (limit) {
      const { emscriptenOpts: engine } = options
      engine.wasmMemory = limit.memory
      engine.instantiateWasm = (imports: WebAssembly.Imports, done: (...started: unknown[]) => void) => {
        limit.start(imports).then((instance) => done(instance, limit.module), this.fail)
        return {}
      }
    }
    return options
  }
}

/** The statements of a new database, which is being made, have no limit. */
export async function openFolder(folder: string, limit?: TimeLimit): Promise<PGlite> {
  const fs = new DurableFolder(folder, limit)
  const opening = PGlite.create({
    fs,
    pgliteWasmModule: limit?.module,
    startParams: [...PGlite.defaultStartParams.filter((part) => part !== '-F'), '-c', 'wal_sync_method=fsync'],
  })
  const lite = await Promise.race([opening, fs.failed])
  const { FS } = lite.Module
  for (const { name, data } of await unpack('pg_trgm')) FS.writeFile(`/pglite/${name}`, data)
  if (limit) {
    for (const name of FS.readdir(LIBRARIES).filter((name: string) => name.endsWith('.so'))) {
      FS.writeFile(`${LIBRARIES}/${name}`, sharing(FS.readFile(`${LIBRARIES}/${name}`)))
    }
  }
  return lite
}

/** Where the engine looks for those that it loads while it works. */
const LIBRARIES = '/pglite/lib/postgresql'

const BLOCK = 512

/**
 * The files of an extension, which come as a tar archive. The engine would load its library before there is a chance to make it
 * share the memory.
 */
async function unpack(extension: string): Promise<{ name: string; data: Uint8Array }[]> {
  const folder = dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite'))
  const archive = gunzipSync(await readFile(join(folder, `${extension}.tar.gz`)))
  const files = []
  for (let at = 0; archive[at]; ) {
    const field = (from: number, to: number) => archive.toString('latin1', at + from, at + to).replace(/\0.*/s, '')
    const size = Number.parseInt(field(124, 136), 8)
    const data = archive.subarray(at + BLOCK, at + BLOCK + size)
    if (size) files.push({ name: field(0, 100), data })
    at += BLOCK + Math.ceil(size / BLOCK) * BLOCK
  }
  return files
}
