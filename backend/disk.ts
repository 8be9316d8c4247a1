import { fdatasyncSync, statfsSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'

/** What one statement may write at most, and some more. Once the disk is full in the middle of one, the database is stuck. */
const SPARE = 128 * 1024 * 1024

/** Whether the disk has no room left for another write. */
export function isFull(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize < SPARE
}

/**
 * The folder of an embedded database. The engine comes with its waiting for the disk switched off and no way to do it:
 * with this, what was answered is still there after a power cut. A write takes the disk's 1 to 3 ms longer.
 */
class DurableFolder extends NodeFS {
  override async init(...given: Parameters<NodeFS['init']>) {
    const options = await super.init(...given)
    options.emscriptenOpts.preRun!.push(({ NODEFS }: any) => {
      NODEFS.stream_ops.fsync = ({ nfd }: { nfd: number }) =>
        NODEFS.tryFSOperation(() => {
          fdatasyncSync(nfd)
          return 0
        })
    })
    return options
  }
}

export function openFolder(folder: string): Promise<PGlite> {
  return PGlite.create({
    fs: new DurableFolder(folder),
    startParams: [...PGlite.defaultStartParams.filter((part) => part !== '-F'), '-c', 'wal_sync_method=fsync'],
  })
}
