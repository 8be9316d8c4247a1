import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Chromium without its windows: a page costs a third of the work there. */
const SHELL = 'chromium-headless-shell'

/** Chromium as installed: CHROMIUM names it, else it is found on the PATH. */
export function findChromium() {
  const names = [SHELL, 'chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']
  return process.env.CHROMIUM ?? names.map(onPath).find(Boolean) ?? null
}

function onPath(name) {
  const places = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name))
  return places.find((file) => existsSync(file))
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
  const hasShell = process.env.CHROMIUM || onPath(SHELL)
  if (hasShell && findPostgres()) return
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    aptGet('update')
    if (!hasShell) aptGet('install', '-y', SHELL)
    if (!findChromium()) aptGet('install', '-y', 'chromium')
    if (!findPostgres()) aptGet('install', '-y', 'postgresql')
  }
  if (findChromium() && findPostgres()) return
  console.error("The tests need Chromium and Postgres: install them with your system's package manager and try again.")
  process.exit(1)
}

function aptGet(...what) {
  spawnSync('apt-get', ['-qq', ...what], {
    stdio: 'inherit',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
}
