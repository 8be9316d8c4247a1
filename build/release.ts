import { spawnSync } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'

const ROOT = resolve(import.meta.dirname, '..')

/** When this release was made, in seconds: the time of its commit. A copy without the history has that of its newest file. */
export function releasedAt(): number {
  const asked = ['-c', 'safe.directory=*', '-C', ROOT, 'log', '-1', '--format=%ct']
  const commit = Number(spawnSync('git', asked, { encoding: 'utf8' }).stdout)
  if (commit) return commit
  const schema = join(ROOT, 'backend/schema')
  return Math.max(...readdirSync(schema).map((name) => Math.floor(statSync(join(schema, name)).mtimeMs / 1000)))
}
