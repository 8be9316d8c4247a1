import { fdatasyncSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { sharing, type TimeLimit } from './time-limit'

/**
 * The folder of an embedded database. The engine comes with its waiting for the disk switched off and no way to do it:
 * with this, what was answered is still there after a power cut. A write takes the disk's 1 to 3 ms longer.
 */
class DurableFolder extends NodeFS {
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
      const make = engine.instantiateWasm!
      engine.wasmMemory = limit.memory
      engine.instantiateWasm = (imports: object, done: (engine: WebAssembly.Instance, module: unknown) => void) =>
        make(imports, (instance: WebAssembly.Instance, module: unknown) => {
          limit.watch(instance)
          done(instance, module)
        })
    }
    return options
  }
}

/** The statements of a new database, which is being made, have no limit. */
export async function openFolder(folder: string, limit?: TimeLimit): Promise<PGlite> {
  const lite = await PGlite.create({
    fs: new DurableFolder(folder, limit),
    pgliteWasmModule: limit?.module,
    startParams: [...PGlite.defaultStartParams.filter((part) => part !== '-F'), '-c', 'wal_sync_method=fsync'],
  })
  if (limit) {
    const { FS } = lite.Module
    for (const name of FS.readdir(LIBRARIES).filter((name: string) => name.endsWith('.so'))) {
      FS.writeFile(`${LIBRARIES}/${name}`, sharing(FS.readFile(`${LIBRARIES}/${name}`)))
    }
  }
  return lite
}

/** Where the engine looks for those that it loads while it works. */
const LIBRARIES = '/pglite/lib/postgresql'
