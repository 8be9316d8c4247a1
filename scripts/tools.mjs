import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Chromium as installed: CHROMIUM names it, else it is found on the PATH. */
export function findChromium() {
  const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']
  const places = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)))
  return process.env.CHROMIUM ?? places.find((file) => existsSync(file)) ?? null
}

/** The folder of a Postgres server's programs, the newest one installed. */
export function findPostgres() {
  const installed = '/usr/lib/postgresql'
  const versions = existsSync(installed) ? readdirSync(installed).sort((one, other) => Number(other) - Number(one)) : []
  return (
    versions.map((version) => join(installed, version, 'bin')).find((folder) => existsSync(join(folder, 'initdb'))) ??
    null
  )
}

/** Installs what is missing on Debian as root; elsewhere it says what to install. */
export function installTools() {
  const missing = [
    [findChromium, 'chromium'],
    [findPostgres, 'postgresql'],
  ].flatMap(([find, name]) => (find() ? [] : [name]))
  if (missing.length === 0) return
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    spawnSync('apt-get', ['update', '-qq'], options)
    spawnSync('apt-get', ['install', '-y', '-qq', ...missing], options)
    if (findChromium() && findPostgres()) return
  }
  console.error(`The tests need ${missing.join(' and ')}: install it with your system's package manager and try again.`)
  process.exit(1)
}
