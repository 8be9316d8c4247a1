/*
 * Starts a throwaway database server in a temporary folder and hands back its address with a
 * function that stops it. Unless the caller names a port, it comes from the process id: 12345
 * gives 54345.
 */
import { spawnSync } from 'node:child_process'
import { chownSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findPostgres } from './tools.mjs'

/** A Postgres server for this run only. It refuses to run as root, so root lends it another user. */
export function startPostgres(port = 54_000 + (process.pid % 1000)) {
  const user = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {}
  const folder = mkdtempSync(join(tmpdir(), 'wrenfold-postgres-'))
  // The temporary folder is open to its owner alone, so initdb, running as the other user,
  // couldn't write there otherwise.
  if (user.uid) chownSync(folder, user.uid, user.gid)
  const call = (program, args) => {
    const options = { ...user, cwd: folder, encoding: 'utf8', stdio: ['ignore', 'ignore', 'pipe'] }
    const { status, stderr } = spawnSync(join(findPostgres() ?? '', program), args, options)
    if (status !== 0) throw new Error(`${program}: ${stderr}`)
  }
  const data = join(folder, 'data')
  call('initdb', ['-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C.UTF-8', '--no-sync'])
  const options = `-p ${port} -k ${folder} -c listen_addresses=127.0.0.1 -c fsync=off -c max_connections=300`
  call('pg_ctl', ['-D', data, '-o', options, '-l', join(folder, 'log'), '-w', 'start'])
  return {
    url: `postgres://postgres@127.0.0.1:${port}/postgres`,
    stop() {
      // Stopping at once skips the orderly shutdown, which data about to be deleted doesn't need.
      call('pg_ctl', ['-D', data, '-m', 'immediate', '-w', 'stop'])
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
